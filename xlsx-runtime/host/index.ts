/**
 * The spreadsheet engine. It creates the views for workbooks, keeps their files open in the sidecar, and answers most
 * requests of the views. The program identifies workbooks by their session ids, and views by their pages.
 */

export {
  isXlsxRuntimeIdentity,
  parseXlsxAgentReplyEnvelope,
  parseXlsxAgentRequestEnvelope,
} from "../../shared/workbook/index.ts";
export { type CapabilityBinding, XlsxCapabilityStore } from "./agents/capability-store.ts";
export {
  assertXlsxAgentReplyMatchesRequest,
  XlsxAgentIpcRouter,
} from "./agents/ipc-router.ts";
export {
  type CloseDecision,
  hasReportedSheetsChanges,
  hasSheetsLostFile,
  hasUnsavedSheets,
  requestSheetsClose,
  requestSheetsSave,
} from "./closing/guard.ts";
export {
  beginSheetsResidentClose,
  getSheetsResidentActivity,
  getSheetsResidentSource,
  inspectSheetsResidentSave,
  releaseSheetsResidentClose,
  requestSheetsResidentPhase,
} from "./closing/resident-close.ts";
export { configureSheetsRuntime, XLSX_HOST_VERSION } from "./configure.ts";
export { setUiLang } from "./language.ts";
export {
  hasSheetsCopySince,
  reviewUnsavedSheets,
  type UnsavedSheets,
} from "./recovery/offer.ts";
export {
  getSheetsWorkbookRecoveryFingerprint,
  resyncSheetsWorkbook,
} from "./sessions/resync.ts";
export { type SidecarClient, type SidecarInvalidation, SidecarSupervisor } from "./sidecar-client/supervisor.ts";
export type {
  AttachmentStore,
  SavedWorkbookEvent,
  SaveOwner,
  SheetsRuntimeOptions,
} from "./state/options.ts";
export { markSheetsShuttingDown } from "./state/runtime.ts";
export { registerXlsxFetchImageIpc } from "./surroundings/pictures.ts";
export { setSheetsWorkbookSessionOpenedHook } from "./views/selecting.ts";
export { findSheetsPage, getSheetsWorkbookPath } from "./views/showing.ts";
export {
  createSheetsView,
  createSheetsWindow,
  queueWorkbookForView,
  registerSheetsWorkbookSession,
  untilSheetsViewHasFile,
} from "./views/views.ts";
