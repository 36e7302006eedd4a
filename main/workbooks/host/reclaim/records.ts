import type { DesktopPage } from "@quorvel/desktop";
import type {
  ResidentClosePhase,
  ResidentCloseReply,
  ResidentCloseRequest,
  ResidentCloseState,
} from "../../../../shared/workbook/index.ts";
import type { HostedCloseResult, HostedEditorIdentity } from "../../../editor-surface/index.ts";

/** The page's last report on its workbook. Any activity makes it outdated. */
export interface ResidentState {
  state: ResidentCloseState;
  busy: boolean;
  /** Counts the workbook's activity, by which late answers are recognised. */
  activityRevision: number;
  /** When a person, an agent or the program was last active. */
  lastActivityAt: number;
  /** The id of the question that the page hasn't answered yet. */
  attemptId?: string | undefined;
}

/** One attempt to reclaim a workbook without a question. From its beginning the workbook takes no input and no writes. */
export interface ResidentCloseExecution {
  readonly request: ResidentCloseRequest & { readonly phase: "prepare" };
  readonly identity: HostedEditorIdentity;
  readonly page: DesktopPage;
  readonly frameId: string | undefined;
  readonly rendererEpoch: number;
  readonly sidecarEpoch: number;
  readonly resyncGeneration: number;
  readonly externalRevision: number;
  /** The last check before the close. It must fail if a person has come back. */
  readonly canCommit: () => boolean;
  /** The attempt is finished or being given up, and no close can follow. */
  revoked: boolean;
  saveStarted: boolean;
  readonly phases: Map<ResidentClosePhase, Promise<ResidentCloseReply>>;
  prepared?: ResidentCloseReply | undefined;
  closeHandle?: string | undefined;
  finishing?: Promise<HostedCloseResult> | undefined;
  releasing?: Promise<void> | undefined;
}
