/** The requests to the sidecar. Each request and each answer is one message of the channel. */
import type { DiskStamp, PreparedReplacement } from "../../machine/index.ts";
import type {
  Packed,
  SavedCandidate,
  WorkbookFile,
  WorkbookFormulaCellsRequest,
  WorkbookFormulaCellsResult,
  WorkbookMediaRequest,
  WorkbookMediaResult,
  WorkbookPivotDefinition,
  WorkbookPivotRequest,
  WorkbookRangeRequest,
  WorkbookRangeResult,
  WorkbookRecalcRequest,
  WorkbookRecalcResult,
  WorkbookSaveEditsAbort,
  WorkbookSaveEditsBegin,
} from "../../shared/workbook/index.ts";

export interface OpenRequest {
  /** An id that the caller chooses for the opened workbook. */
  readonly sessionId: string;
  /** Undefined for a new, empty workbook. */
  readonly path?: string;
  /** The expected hash of the file. Another version of it isn't opened. */
  readonly expectedSha256?: string;
}

export interface OpenedSession {
  readonly file: WorkbookFile;
  /** The version of the file that was read. */
  readonly stamp?: DiskStamp;
}

export interface BuildRequest {
  readonly captureId: string;
  /** The id of the written workbook, which is open afterwards. */
  readonly candidateSessionId: string;
  readonly targetPath: string;
  /** The version of the file that the save may replace. Undefined if there must be no file. */
  readonly expectedStamp?: DiskStamp;
}

export interface BuiltSave {
  /** The written file. It is in the same folder as the target, and replaces it when the caller commits the save. */
  readonly replacement: PreparedReplacement;
  readonly file: WorkbookFile;
  readonly sheetIdMap: SavedCandidate["sheetIdMap"];
  readonly touchedEntries: string[];
}

interface Call<Request, Answer> {
  readonly request: Request;
  readonly answer: Answer;
}

interface SidecarCalls {
  openWorkbook: Call<OpenRequest, OpenedSession>;
  closeWorkbook: Call<{ readonly sessionId: string }, void>;
  readRange: Call<WorkbookRangeRequest, Packed<WorkbookRangeResult>>;
  readFormulas: Call<WorkbookFormulaCellsRequest, WorkbookFormulaCellsResult>;
  readMedia: Call<WorkbookMediaRequest, WorkbookMediaResult>;
  readPivotDefinition: Call<WorkbookPivotRequest, WorkbookPivotDefinition>;
  recalculate: Call<WorkbookRecalcRequest, WorkbookRecalcResult>;
  beginTransfer: Call<WorkbookSaveEditsBegin, void>;
  /** The chunk, which hasn't been validated yet. */
  addTransferChunk: Call<{ readonly sessionId: string; readonly chunk: Packed<object> }, void>;
  abortTransfer: Call<WorkbookSaveEditsAbort, void>;
  /** Validates the content of a save, and stores it as `captureId`. */
  captureSave: Call<{ readonly sessionId: string; readonly captureId: string; readonly save: UncheckedSave }, void>;
  buildSave: Call<BuildRequest, BuiltSave>;
  /** Writes the saved workbook to a temporary file. The capture isn't removed. */
  writeCopy: Call<{ readonly captureId: string; readonly path: string }, void>;
  /** Removes a capture that is no longer needed. */
  dropCapture: Call<{ readonly captureId: string }, void>;
}

/** A complete save request, or the payload of a handoff, in which the mode depends on the target. */
export type UncheckedSave =
  | { readonly kind: "request"; readonly request: unknown }
  | { readonly kind: "payload"; readonly payload: unknown; readonly mode: "save" | "save-as" };

export type SidecarMethod = keyof SidecarCalls;
export type SidecarRequest<Method extends SidecarMethod> = SidecarCalls[Method]["request"];
export type SidecarAnswer<Method extends SidecarMethod> = SidecarCalls[Method]["answer"];

export interface RequestMessage {
  readonly id: number;
  readonly method: SidecarMethod;
  readonly request: unknown;
}

export type AnswerMessage = { readonly id: number } & (
  | { readonly answer: unknown }
  | { readonly error: { readonly message: string; readonly code?: string } }
);
