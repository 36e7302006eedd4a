/**
 * The API that the bridge script provides for a workbook's page. If an argument is invalid, nothing is sent, and the
 * call is rejected. Methods without a result throw instead.
 */
import type { WorkbookFile } from "../file.ts";
import type { WorkbookPivotDefinition, WorkbookPivotRequest } from "../pivots.ts";
import type { WorkbookFormulaCellsRequest, WorkbookRangeRequest, WorkbookRecalcRequest } from "../read-requests.ts";
import type { WorkbookFormulaCellsResult, WorkbookRangeResult, WorkbookRecalcResult } from "../read-results.ts";
import type {
  WorkbookSaveEditsAbort,
  WorkbookSaveEditsBegin,
  WorkbookSaveEditsChunk,
  WorkbookSaveRequest,
  WorkbookSaveResult,
} from "../save.ts";
import type {
  SaveDecisionAck,
  SaveDecisionRequest,
  SaveHandoffSource,
  SaveResult,
  SaveStatusRequest,
  SaveStatusResult,
  WorkbookSaveHandoffRequest,
} from "../save-handoff.ts";
import type {
  ResyncedWorkbook,
  ResyncFailure,
  XlsxAgentHandshake,
  XlsxAgentReplyEnvelope,
  XlsxAgentRequestEnvelope,
} from "./agents.ts";
import type { Packed } from "./packed.ts";
import type {
  AddedWorkbookAttachments,
  LocalImageRequest,
  LocalImageResult,
  ScreenCaptureRequest,
  ScreenCaptureResult,
  ScreenSourcesResult,
  WorkbookAttachmentImage,
  WorkbookAttachmentText,
  WorkbookExportPdfRequest,
  WorkbookExportPdfResult,
  WorkbookMediaRequest,
  WorkbookMediaResult,
} from "./pictures-and-pdf.ts";
import type { RecoveryPrompt } from "./recovery-prompt.ts";
import type {
  ResidentCloseReply,
  ResidentCloseRequest,
  ResidentSaveRequest,
  ResidentTransferRequest,
} from "./resident-close.ts";

type Unsubscribe = () => void;
type Subscribe<Args extends readonly unknown[]> = (handler: (...args: Args) => void) => Unsubscribe;

interface WorkbookReads {
  /**
   * Opens the workbook that waits for this view, or lets the person choose one. Null if they cancel. With the id of a
   * save that asked for it, the saved file is opened.
   */
  selectWorkbook(reloadAfterSaveId?: string): Promise<WorkbookFile | null>;
  /** The paths of recent workbooks, the latest first. */
  listRecentWorkbooks(): Promise<readonly string[]>;
  /**
   * Prepares a recent workbook, or a new one for null, for the next `selectWorkbook`. Returns false if the person keeps
   * the current one.
   */
  queueWorkbook(path: string | null): Promise<boolean>;
  readWorkbookRange(request: WorkbookRangeRequest): Promise<WorkbookRangeResult>;
  /**
   * Reads several ranges as bytes that the page unpacks itself. For a long sheet, most of the time would otherwise be
   * spent on the transfer.
   */
  readWorkbookRanges(requests: readonly WorkbookRangeRequest[]): Promise<readonly Packed<WorkbookRangeResult>[]>;
  readWorkbookFormulas(request: WorkbookFormulaCellsRequest): Promise<WorkbookFormulaCellsResult>;
  recalcWorkbook(request: WorkbookRecalcRequest): Promise<WorkbookRecalcResult>;
  readWorkbookMedia(request: WorkbookMediaRequest): Promise<WorkbookMediaResult>;
  readPivotDefinition(request: WorkbookPivotRequest): Promise<WorkbookPivotDefinition>;
  closeWorkbook(sessionId: string): Promise<void>;
}

/** Except for the rename, these operations run one after another, in the order of their calls. */
interface WorkbookSaves {
  saveWorkbookEdits(request: WorkbookSaveRequest): Promise<WorkbookSaveResult>;
  beginSaveEditsTransfer(request: WorkbookSaveEditsBegin): Promise<void>;
  sendSaveEditsChunk(request: WorkbookSaveEditsChunk): Promise<void>;
  /**
   * Sends several chunks as bytes. Otherwise the transfer of thousands of edits would take longer than everything else.
   */
  sendPackedSaveEdits(sessionId: string, chunks: readonly Packed<WorkbookSaveEditsChunk>[]): Promise<void>;
  abortSaveEditsTransfer(request: WorkbookSaveEditsAbort): Promise<void>;
  /** Writes a copy for the recovery after a crash. The file itself isn't changed. */
  writeRecoveryCopy(request: WorkbookSaveRequest): Promise<void>;
  /** Whether the workbook's file was moved or deleted, so that the open workbook is the only copy. */
  hasLostFile(): Promise<boolean>;
  /**
   * Renames a workbook that still has its initial name. Returns the new file name, or null if the name was not changed.
   */
  autoRenameWorkbook(sessionId: string, baseName: string): Promise<string | null>;
}

interface WorkbookClosing {
  /** The action is a command of the ribbon. */
  readonly onMenuAction: Subscribe<[action: string]>;
  readonly onWorkbookRenamed: Subscribe<[name: string]>;
  notifyPendingEdits(count: number): void;
  /**
   * The host needs the current number of changes for a decision. The page finishes the input in progress, reports the
   * number, and confirms that with `reportChangesTold`.
   */
  readonly onChangesRequest: Subscribe<[]>;
  reportChangesTold(): void;
  /**
   * The page has to save and to report whether that succeeded, because the window is about to close. If `staysOpen` is
   * set, an agent has finished its work instead.
   */
  readonly onCloseSaveRequest: Subscribe<[staysOpen: boolean]>;
  reportCloseSaveResult(saved: boolean): void;
  readonly onRecoveryPrompt: Subscribe<[prompt: RecoveryPrompt]>;
  /** `restore` is null if the person chose neither. */
  replyRecoveryPrompt(restore: boolean | null, promptId: string): void;
}

interface WorkbookSurroundings {
  exportPdf(request: WorkbookExportPdfRequest): Promise<WorkbookExportPdfResult>;
  /** Opens the file with the system's program for it. Returns false if there is none or the file no longer exists. */
  openExportedPdf(path: string): Promise<boolean>;
  openExternalLink(url: string): Promise<void>;
  readLocalImage(request: LocalImageRequest): Promise<LocalImageResult>;
  fetchImage(url: string): Promise<LocalImageResult>;
  /** The path of a file that was dropped or picked. Empty for other objects. */
  pathForFile(file: File): Promise<string>;
}

interface WorkbookAttachments {
  pickAttachments(): Promise<AddedWorkbookAttachments>;
  addAttachmentPaths(paths: readonly string[]): Promise<AddedWorkbookAttachments>;
  addPastedImage(bytes: ArrayBuffer, extension: string): Promise<AddedWorkbookAttachments>;
  readAttachment(path: string, offset: number, maxCharacters: number): Promise<WorkbookAttachmentText>;
  readAttachmentImage(path: string): Promise<WorkbookAttachmentImage>;
  listCaptureSources(): Promise<ScreenSourcesResult>;
  captureSource(request: ScreenCaptureRequest): Promise<ScreenCaptureResult>;
  /** Whether a new, blank workbook was requested. The request is removed by this call. */
  consumeNewBlankWorkbook(): Promise<boolean>;
  hasQueuedWorkbook(): Promise<boolean>;
}

/** A workbook's view has no AI of its own. Every call is rejected with `XLSX_AI_UNSUPPORTED`, and nothing is sent. */
type Refused = (...args: unknown[]) => Promise<never>;
interface RefusedAi {
  readonly getAiSettings: Refused;
  readonly setAiSettings: Refused;
  readonly aiChat: Refused;
  readonly aiStream: Refused;
  readonly cancelAiStream: Refused;
  readonly getAiToolStatus: Refused;
  readonly loginAiTool: Refused;
  readonly webSearch: Refused;
  readonly imageSearch: Refused;
  readonly generateImage: Refused;
  /** The handler is never called. */
  readonly onAiStream: Subscribe<never>;
}

export type WorkbookTheme = "system" | "light" | "warm" | "dark";

interface WorkbookEnvironment {
  getLanguage(): Promise<string>;
  readonly onLanguageChanged: Subscribe<[language: string]>;
  getTheme(): Promise<WorkbookTheme>;
  readonly onThemeChanged: Subscribe<[theme: WorkbookTheme]>;
  /** The person has pressed the window's frame, or the window has lost the focus. Open menus are closed. */
  readonly onChromePressed: Subscribe<[]>;
}

interface InterfaceScale {
  /** The scale of the page's own controls, which is independent of the sheet's zoom. */
  getUiScale(): Promise<number>;
  readonly onUiScaleChanged: Subscribe<[scale: number]>;
}

/** Saves that are identified by the state that they contain, so that a lost answer can be requested again. */
interface SaveHandoff {
  getSaveHandoffSource(): Promise<SaveHandoffSource>;
  saveWorkbookHandoff(request: WorkbookSaveHandoffRequest): Promise<SaveResult>;
  acceptSavedBaseline(request: SaveDecisionRequest): Promise<SaveDecisionAck>;
  discardSavedCandidate(request: SaveDecisionRequest): Promise<SaveDecisionAck>;
  getSaveStatus(request: SaveStatusRequest): Promise<SaveStatusResult>;
}

interface ResidentClose {
  readonly onResidentCloseRequest: Subscribe<[request: ResidentCloseRequest]>;
  reportResidentCloseReply(reply: ResidentCloseReply): void;
  saveWorkbookForResidentClose(request: ResidentSaveRequest): Promise<SaveResult>;
  transferResidentSaveEdits(request: ResidentTransferRequest): Promise<void>;
}

export interface WorkbookClipboardContent {
  readonly text?: string;
  readonly html?: string;
  /** The contents of copied cells, for another workbook. The text only has what they display. */
  readonly cells?: Uint8Array;
  readonly png?: Uint8Array;
  /** Replaces all other fields: the clipboard still has the long list that the page itself wrote last. */
  readonly isAsWritten?: true;
}

/** The clipboard. The host only answers shortly after the person has pressed something. */
export interface WorkbookClipboard {
  read(): Promise<WorkbookClipboardContent>;
  write(content: { readonly text: string; readonly html?: string; readonly cells?: Uint8Array }): Promise<void>;
}

export interface FactCheckAnswer {
  readonly ok: boolean;
  readonly error?: string;
}

interface HostRelays {
  requestFactCheck(): Promise<FactCheckAnswer>;
  readonly clipboard: WorkbookClipboard;
  /** The number of copies that the page is currently preparing. Pastes in all workbooks wait for them. */
  notifyCopies(count: number): void;
  readonly onAgentRequest: Subscribe<[request: XlsxAgentRequestEnvelope]>;
  replyAgentRequest(reply: XlsxAgentReplyEnvelope): Promise<void>;
  readonly onAgentInvalidated: Subscribe<[reason: string]>;
  readonly onWorkbookResynced: Subscribe<[workbook: ResyncedWorkbook]>;
  readonly onAgentResyncFailed: Subscribe<[failure: ResyncFailure]>;
  /** This event has a single handler. The latest earlier handshake is kept for it. */
  readonly onAgentHandshake: Subscribe<[handshake: XlsxAgentHandshake]>;
  notifyAgentReady(handshake: XlsxAgentHandshake): Promise<void>;
  notifyWorkbookOpened(sessionId: string): Promise<void>;
}

export interface WorkbookBridge
  extends WorkbookReads,
    WorkbookSaves,
    WorkbookClosing,
    WorkbookSurroundings,
    WorkbookAttachments,
    RefusedAi,
    WorkbookEnvironment,
    InterfaceScale,
    SaveHandoff,
    ResidentClose,
    HostRelays {}

declare global {
  interface Window {
    readonly workbookHost: WorkbookBridge;
  }
}
