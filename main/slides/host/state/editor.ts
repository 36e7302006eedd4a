import type { DesktopPage, DesktopWindow } from "@quorvel/desktop";
import type { Actor } from "../../../../pptx-runtime/workspace/index.ts";
import type { AsyncMutex, Deferred } from "../../../../shared/index.ts";
import type { ScreenRecording } from "../../../base/index.ts";
import type { RendererFlushHandshake } from "../flush/handshake.ts";
import type { HostedEditor } from "./hosted.ts";

/** The file of an editor. An untitled deck's file is a draft, which is never the target of a save. */
export interface EditorFile {
  readonly path: string;
  readonly untitled: boolean;
  /** Whether the editor shows recovered work that its user hasn't saved yet. */
  readonly isRecovered?: boolean;
}

export interface PathGrant {
  readonly path: string;
  readonly expiresAt: number;
}

/** A page that shows the slides editor, with everything that the host stores for it. Its binding is in the registry. */
export interface Editor {
  /** The id of the editor's page. */
  readonly id: number;
  readonly page: DesktopPage;
  /** The window that shows the page, and its dialogs. */
  readonly window: DesktopWindow;
  readonly role: "editor" | "audience";
  readonly actor: Actor;
  readonly viewEpoch: string;
  /** Treats the page as crashed, and keeps its document. Returns at once, and may be called repeatedly. */
  readonly containCrash: () => void;

  /** The hosted editor. Set if this is its present page. */
  hosted?: HostedEditor;
  file: EditorFile;
  hasSwitchedDocument: boolean;
  /** Settles when the page shows its present document, or when it is certain that it never will. */
  mounted: Deferred<void>;
  /** Whether the page has ever shown a document. Until then, nobody can have typed into it. */
  hasShownDocument: boolean;
  /** The reason why the page's last attempt to open its document failed. Undefined after a success. */
  openError?: Error;
  /** Whether a crash or a reload is being handled. No second one is handled meanwhile. */
  crashHandling: boolean;
  /** The access whose page has crashed. It isn't in the registry any more. */
  containedAccess?: string | undefined;
  /** The running close of its access. */
  closing?: Promise<boolean> | undefined;

  /** The number of the last event. It starts again with each document. */
  publicApiEventSequence: number;
  internalEventSequence: number;
  /** The number of the last accepted one-way message, by method. */
  readonly clientSequences: Map<string, number>;

  /**
   * The version of the autosave preference that the page has received last, and the last one for which it was skipped.
   */
  autoSaveObservedVersion: number;
  autoSaveSkipLogged?: number;

  readonly flushTurn: AsyncMutex;
  flush?: RendererFlushHandshake | undefined;
  readonly snapshotTurn: AsyncMutex;

  /** The recording of a screen or window that is being made or inserted. */
  recording?: ScreenRecording | undefined;

  readonly recentPathGrants: Map<string, PathGrant>;
  consumedPathAlias?: PathGrant | undefined;
  /** The paths that the person has picked for exports, with the time when each permission expires. */
  readonly exportGrants: Record<"folder" | "pdf", Map<string, number>>;
  /** The files that the page has exported, and so may open. */
  readonly exportedFiles: Set<string>;
}
