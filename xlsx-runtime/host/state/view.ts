/** What is kept for one view: its page, the files that are open for it, and what it has saved. */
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

/** Where a save in place goes. */
export interface CurrentTarget {
  readonly path: string;
  /** Of the bytes that the file is known to have. */
  readonly digest: string;
  /** The version of the file that had them, where it was seen. */
  readonly stamp?: DiskStamp | undefined;
  readonly lastSaveId: string | null;
}

/** A workbook that is open in the sidecar, or will be again when it is next asked for. */
export interface FileSession {
  readonly id: string;
  file: WorkbookFile;
  /** The file that it is read from; none for a new, blank workbook. */
  readonly path?: string | undefined;
  /** Names the workbook's copy for the time after a crash. */
  readonly copyKey: string;
  /** None where the first save must ask. */
  target?: CurrentTarget | undefined;
  /** The workbook was opened from a copy that an earlier run left, which goes with the next save. */
  readonly isRestored?: boolean | undefined;
  /** The sidecar that has it open. */
  client: SidecarClient;
  reopening?: Promise<void> | undefined;
  /** A copy for the time after a crash is being written. */
  copying?: Promise<void> | undefined;
  /** Its user doesn't want what is not saved, and has changed nothing since: no copy is made of it any more. */
  isGivenUp?: boolean | undefined;
}

/** A save that the view knows by its id, so that a lost answer can be asked for again. */
export interface RecordedHandoff {
  readonly source: SaveHandoffSource;
  /** Of the close that made it, if one did. */
  readonly attemptId?: string | undefined;
  /** While the save is under way, how far it is. */
  phase?: "captured" | "building" | undefined;
  decision: SaveDecision | null;
  result: SaveResult;
  /** Finds out what became of a write that could not be confirmed. */
  reconcile?: (() => Promise<SaveResult>) | undefined;
}

/** The close that has a view, from its preparation to its release. */
export interface ResidentClose extends Pick<ResidentCloseRequest, "attemptId" | "source"> {
  readonly prepared: Promise<ResidentCloseReply>;
}

export interface SheetsView {
  readonly page: DesktopPage;
  /** Owns the view's dialogs. */
  readonly window: DesktopWindow;
  workbookSessionId?: string | undefined;
  /** What the view is to open when it next asks: a path, or a new workbook. */
  queued?: { readonly path: string } | "blank" | undefined;
  /** The real path of the file that it is opening, or asks its user about. */
  opening?: string | undefined;
  /** Settles once the view is told what it is for. */
  readonly purpose: Deferred<void>;
  /** Settles once the view has opened its first workbook, or asks its user about it. */
  readonly firstOpening: Deferred<void>;
  readonly sessions: Map<string, FileSession>;
  readonly exportedPdfs: Set<string>;
  /** The workbook that the view shows. */
  bound?: FileSession | undefined;
  /** The copy of unsaved work that its user is asked about, or that it opens. */
  offeredKey?: string | undefined;
  /** What the next document of the page is handed by the program, so that it needn't be opened again. */
  awaitsHandOver?: boolean | undefined;
  /** What the view last told; nothing until it shows its workbook. */
  pendingEdits?: number | undefined;
  /** Opens, saves and exports under way. */
  work: number;
  /** Its requests that are being answered, and when it was last heard of. */
  readonly talk: { requests: number; lastAt: number };
  readonly saves: Map<string, RecordedHandoff>;
  resident?: ResidentClose | undefined;
  /** An agent has the view save, and nobody waits to be asked where to. */
  isSavedForAgent?: boolean | undefined;
  /** Whether a close that is under way goes ahead. */
  closing?: Promise<boolean> | undefined;
  /** Its user is asked about that. */
  isAskedToClose?: boolean | undefined;
}
