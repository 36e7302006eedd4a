/** The contract between the main window's pages and the main process: requests, their results, and events. */
export {
  DESKTOP_EVENT_CHANNEL,
  DESKTOP_GLOBAL,
  DESKTOP_REQUEST_CHANNEL,
  DESKTOP_WINDOW_EVENT,
  type DesktopAccess,
  type DesktopGlobals,
  PPTX_SURFACE_CHANNELS,
  PPTX_SURFACE_MODE_SWITCH,
  type PptxSurfaceMode,
  XLSX_SURFACE_CHANNELS,
  XLSX_SURFACE_MODE_SWITCH,
  type XlsxSurfaceMode,
} from "./access.ts";
export { normalizeBrowserUrl } from "./browser-url.ts";
export type { DesktopEvent, DesktopEventType } from "./events.ts";
export {
  type DesktopPetActionResult,
  type DesktopPetBridge,
  type DesktopPetFile,
  type DesktopPetInteraction,
  type DesktopPetInteractionAction,
  type DesktopPetInteractionItem,
  type DesktopPetProgress,
  type DesktopPetTaskItem,
  desktopPetInteractionActionSchema,
  PET_CHANNELS,
  type PetNotice,
  type PetStateMessage,
  petNoticeSchema,
} from "./pet.ts";
export {
  type DocumentCover,
  type HandshakeSnapshot,
  type PageDiagnostic,
  type RecoveryAction,
  type RecoveryPhase,
  type RecoverySnapshot,
  type StartupStateSnapshot,
  type SystemInfo,
  WEB_RESUME_OUTCOMES,
  type WebResumeOutcome,
  type WindowState,
} from "./records.ts";
export {
  DESKTOP_REQUESTS,
  type DesktopData,
  type DesktopMethod,
  type DesktopPayload,
  type RequestRow,
} from "./requests.ts";
export {
  type BridgeRequest,
  type BridgeResult,
  type DesktopHandlers,
  failure,
  IpcError,
  ok,
} from "./results.ts";
export { STORE_NOTICE_FILE, type StoreNotice, storeNoticeSchema } from "./store-notice.ts";
export { TESSARY_CHANNEL, type TessaryAnswer } from "./tessary.ts";
