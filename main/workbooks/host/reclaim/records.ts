import type { DesktopPage } from "@quorvel/desktop";
import type {
  ResidentClosePhase,
  ResidentCloseReply,
  ResidentCloseRequest,
  ResidentCloseState,
} from "../../../../shared/workbook/index.ts";
import type { HostedCloseResult, HostedEditorIdentity } from "../../../editor-surface/index.ts";

/** What the page last said of its workbook. Anything that happens to it makes that worthless. */
export interface ResidentState {
  state: ResidentCloseState;
  busy: boolean;
  /** Rises with everything that happens, so that a late answer can tell. */
  activityRevision: number;
  /** Of a user, an agent or the program. */
  lastActivityAt: number;
  /** The question that is on its way to the page. */
  attemptId?: string | undefined;
}

/** One try to take a workbook out of memory unasked. From its beginning the workbook takes no input and no writes. */
export interface ResidentCloseExecution {
  readonly request: ResidentCloseRequest & { readonly phase: "prepare" };
  readonly identity: HostedEditorIdentity;
  readonly page: DesktopPage;
  readonly frameId: string | undefined;
  readonly rendererEpoch: number;
  readonly sidecarEpoch: number;
  readonly resyncGeneration: number;
  readonly externalRevision: number;
  /** The last word before the close, which must not be given after a user has come back. */
  readonly canCommit: () => boolean;
  /** It is being given up, or done: no close can follow. */
  revoked: boolean;
  saveStarted: boolean;
  readonly phases: Map<ResidentClosePhase, Promise<ResidentCloseReply>>;
  prepared?: ResidentCloseReply | undefined;
  closeHandle?: string | undefined;
  finishing?: Promise<HostedCloseResult> | undefined;
  releasing?: Promise<void> | undefined;
}
