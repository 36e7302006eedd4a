/**
 * The interface between the surface manager and the hosts that run editors. An editor keeps its handle for life. Its
 * generation rises with each new view or document, and operations for an older one are refused.
 */
import type {
  CloseDecision,
  DocumentSaved,
  HostedEditorSnapshot,
  RecoveryAction,
  SurfaceBounds,
  SurfaceCloseResult,
  SurfaceCutout,
  SurfaceRecoveryResult,
} from "../../shared/surfaces/index.ts";

export type HostedEditorIdentity = HostedEditorSnapshot["identity"];
export type HostedEditorDisplay = HostedEditorSnapshot["display"];

export type HostedEditorOpenRequest =
  | { readonly source: "open-grant"; readonly grantId: string }
  | { readonly source: "artifact-attestation"; readonly attestation: string }
  | { readonly source: "untitled" };

export interface HostedEditorActivity {
  /** When the person or an agent was last active; 0 before the first time. */
  readonly lastActivityAt: number;
  readonly busy: boolean;
  /** The editor has a file to save to, and a page that is ready. */
  readonly canAutoClose: boolean;
  /** The person is working in the editor. */
  readonly isInUse: boolean;
}

export type HostedEditorEvent =
  | {
      readonly kind:
        | "binding-will-change"
        | "binding-change-cancelled"
        | "renderer-ready"
        | "renderer-initialization-failed"
        /** The editor has crashed and can't be recovered. */
        | "renderer-recovery-unavailable"
        /** The editor was closed, by its user or because its task was cancelled. */
        | "editor-closed";
    }
  /** The person has opened the same file elsewhere, and is to see it here. */
  | { readonly kind: "opened-again" }
  /** The person has pressed the key that closes a tab. */
  | { readonly kind: "close-pressed" }
  | {
      readonly kind: "binding-changed";
      readonly oldGeneration: number;
      readonly newGeneration: number;
      readonly display: HostedEditorDisplay;
    }
  | { readonly kind: "renderer-crash-contained"; readonly reason: CrashReason; readonly recovery: string }
  | { readonly kind: "display-changed"; readonly display: HostedEditorDisplay }
  | DocumentSaved;

export type CrashReason = "oom" | "killed" | "crashed" | "unknown";

export interface HostedEditorEventEnvelope {
  readonly identity: HostedEditorIdentity;
  /** The event's number, which goes on rising across generations. */
  readonly sequence: number;
  readonly event: HostedEditorEvent;
}

export type HostedEditorDelivery =
  | { readonly kind: "event"; readonly envelope: HostedEditorEventEnvelope }
  | {
      readonly kind: "resync-required";
      readonly handle: string;
      readonly currentGeneration: number;
      readonly reason: "cursor-gap";
    };

export interface HostedSubscribeRequest {
  readonly handle: string;
  readonly expectedGeneration: number;
  /**
   * The number of the last event that the subscriber knows. Earlier events aren't repeated: the snapshot contains their
   * results.
   */
  readonly after: number | null;
}

export type HostedSubscribeResult =
  | { readonly kind: "subscribed"; readonly snapshot: HostedEditorSnapshot; readonly unsubscribe: () => void }
  | { readonly kind: "stale-binding"; readonly current: HostedEditorSnapshot }
  | { readonly kind: "resync-required"; readonly currentIdentity: HostedEditorIdentity; readonly reason: "cursor-gap" };

export type HostedFlushResult =
  | { readonly kind: "flushed" }
  | { readonly kind: "crash-contained"; readonly recovery: string }
  | { readonly kind: "blocked"; readonly reason: string };

export type HostedCloseReason = "tab-close" | "window-close";
export type HostedCloseResult = Exclude<SurfaceCloseResult, { kind: "processing" | "close-failed" }>;

/** Whether an editor can go to another thread, which opens its file. One that is visible or in use stays. */
export type CanMove = (editor: HostedEditorIdentity) => boolean;

export interface HostedEditorHost {
  /**
   * Creates a hidden editor in the window that is registered under that key. A view never moves to another window. A
   * host whose documents serve one thread each returns the editor that has the file already, if that can move.
   */
  createHostedEditor(request: HostedEditorOpenRequest, host: string, canMove: CanMove): Promise<HostedEditorSnapshot>;
  setHostedBounds(identity: HostedEditorIdentity, bounds: SurfaceBounds): void;
  /** Shows or hides an editor. The shell's page is visible and takes input through the cutouts. */
  setHostedVisible(identity: HostedEditorIdentity, visible: boolean, cutouts: readonly SurfaceCutout[]): void;
  focusHostedEditor(identity: HostedEditorIdentity): void;
  /**
   * Prepares an editor to be reclaimed, or gives it back. Meanwhile the view is hidden and takes no input. A host that
   * closes in steps calls `canClose` once more at the end, and may take time to give the editor back.
   */
  setHostedReclaiming(
    identity: HostedEditorIdentity,
    reclaiming: boolean,
    canClose?: () => boolean,
  ): void | Promise<void>;
  getHostedActivity(identity: HostedEditorIdentity): HostedEditorActivity;
  /**
   * Waits a few seconds at most until an editor that was used a moment ago is no longer busy. Only a host that has to
   * ask its pages for changes needs it.
   */
  settleHostedEditor?(identity: HostedEditorIdentity): Promise<void>;
  flushHostedEditor(identity: HostedEditorIdentity, reason: "close" | "quit"): Promise<HostedFlushResult>;
  beginClose(identity: HostedEditorIdentity, reason: HostedCloseReason): Promise<HostedCloseResult>;
  resolveClose(handle: string, decision: CloseDecision | "cancel"): Promise<HostedCloseResult>;
  continueClose(handle: string, action: "wait" | "cancel-operation"): Promise<HostedCloseResult>;
  cancelClose(handle: string): Promise<HostedEditorSnapshot>;
  /** Destroys an editor. One that has gone already is no error. */
  destroyHostedEditor(identity: HostedEditorIdentity, disposition: "closed" | "recovery-retained"): Promise<void>;
  recover(recovery: string, action: RecoveryAction): Promise<SurfaceRecoveryResult>;
  snapshotAndSubscribe(
    request: HostedSubscribeRequest,
    handler: (delivery: HostedEditorDelivery) => void,
  ): HostedSubscribeResult;
}
