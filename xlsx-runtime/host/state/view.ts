/** The state of a view: its page, its open files, and its saves. */
import type { DesktopPage, DesktopWindow } from "@quorvel/desktop";
import type { DiskStamp } from "../../../machine/index.ts";
import type { Deferred } from "../../../shared/index.ts";
import type {
  ResidentCloseReply,
  ResidentCloseRequest,
  SaveDecision,
  SaveHandoffSource,
  SaveResult,
  WorkbookFile,
} from "../../../shared/workbook/index.ts";
import type { SidecarClient } from "../sidecar-client/supervisor.ts";

/** The file for saving in place. */
export interface CurrentTarget {
  readonly path: string;
  /** The digest of the file's known content. */
  readonly digest: string;
  /** The version of the file with this content, if it is known. */
  readonly stamp?: DiskStamp | undefined;
  readonly lastSaveId: string | null;
}

/** A workbook that is open in the sidecar, or is opened again with the next request. */
export interface FileSession {
  readonly id: string;
  file: WorkbookFile;
  /** The file from which the workbook is read. Undefined for a new, blank workbook. */
  readonly path?: string | undefined;
  /** Identifies the recovery copy of the workbook. */
  readonly copyKey: string;
  /** Undefined if the first save has to ask for a file. */
  target?: CurrentTarget | undefined;
  /** The workbook was opened from a recovery copy of an earlier run, which is deleted after the next save. */
  readonly isRestored?: boolean | undefined;
  /** The sidecar in which the workbook is open. */
  client: SidecarClient;
  reopening?: Promise<void> | undefined;
  /** Settles when the recovery copy that is being written is complete. */
  copying?: Promise<void> | undefined;
  /** The person has discarded the changes and made no new ones, so no more recovery copies are written. */
  isGivenUp?: boolean | undefined;
}

/** A save that the view identifies by an id, so that it can request a lost answer again. */
export interface RecordedHandoff {
  readonly source: SaveHandoffSource;
  /** The id of the close that has saved, if it was one. */
  readonly attemptId?: string | undefined;
  /** The progress of a running save. */
  phase?: "captured" | "building" | undefined;
  decision: SaveDecision | null;
  result: SaveResult;
  /** Finds out the result of a write that could not be confirmed. */
  reconcile?: (() => Promise<SaveResult>) | undefined;
}

/** A close that controls the view, from its preparation to its release. */
export interface ResidentClose extends Pick<ResidentCloseRequest, "attemptId" | "source"> {
  readonly prepared: Promise<ResidentCloseReply>;
}

export interface SheetsView {
  readonly page: DesktopPage;
  /** The window for the view's dialogs. */
  readonly window: DesktopWindow;
  workbookSessionId?: string | undefined;
  /** What the view opens next: the path of a file, or a new workbook. */
  queued?: { readonly path: string } | "blank" | undefined;
  /** The real path of the file that is being opened, or that the person is asked about. */
  opening?: string | undefined;
  /** Settles when it is known what the view is needed for. */
  readonly purpose: Deferred<void>;
  /** Settles when the view has opened its first workbook, or asks the person about it. */
  readonly firstOpening: Deferred<void>;
  readonly sessions: Map<string, FileSession>;
  readonly exportedPdfs: Set<string>;
  /** The workbook that the view shows. */
  bound?: FileSession | undefined;
  /** The key of the recovery copy that the person is asked about, or that the view opens. */
  offeredKey?: string | undefined;
  /** The program passes the workbook to the next document of the page, so that it isn't opened again. */
  awaitsHandOver?: boolean | undefined;
  /** The number of changes that the view last reported. Undefined until it shows its workbook. */
  pendingEdits?: number | undefined;
  /** The number of running opens, saves and exports. */
  work: number;
  /** The number of requests that are being answered, and the time of the last message from the view. */
  readonly talk: { requests: number; lastAt: number };
  readonly saves: Map<string, RecordedHandoff>;
  /** Set while the view is being closed in the background. */
  backgroundClose?: ResidentClose | undefined;
  /** The view is saving for an agent, so nobody can be asked for a file name. */
  isSavedForAgent?: boolean | undefined;
  /** Whether the workbook can be closed, while that is being decided. */
  closing?: Promise<boolean> | undefined;
  /** Whether the person is being asked about the close. */
  isAskedToClose?: boolean | undefined;
}
