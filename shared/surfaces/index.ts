/** The requests and events with which the conversation page controls the editors that the main process lays over it. */
export {
  allowsPptxCloseDialogAction,
  CLOSE_DIALOG_CHANNELS,
  type CloseDecision,
  closeDialogChoice,
  isPptxCloseDialogRequest,
  isPptxCloseFailure,
  type PptxCloseDialogAction,
  type PptxCloseDialogBridge,
  type PptxCloseDialogRequest,
  type PptxCloseDialogState,
  type PptxCloseFailure,
  processingState,
} from "./close-dialog.ts";
export {
  isControlEvent,
  isControlRequest,
  isControlResponseFor,
  type PptxSurfaceControl,
  type SurfaceControl,
  type SurfaceControlData,
  type SurfaceControlKind,
  type SurfaceControlReply,
  type SurfaceControlRequest,
  type XlsxSurfaceControl,
} from "./control.ts";
export { MAX_REASON_LENGTH } from "./fields.ts";
export { NO_CONVERSATION } from "./no-conversation.ts";
export {
  type DocumentSaved,
  type HostedEditorSnapshot,
  type LayoutAck,
  MAX_SURFACES_IN_SNAPSHOT,
  type OverlayAck,
  RECOVERY_COPY_CANCELLED,
  type RecoveryAction,
  type SelectionPicture,
  type SurfaceBounds,
  type SurfaceCloseResult,
  type SurfaceControlEvent,
  type SurfaceCutout,
  type SurfaceHandle,
  type SurfaceHostSnapshot,
  type SurfaceLifecycle,
  type SurfaceRecoveryResult,
  type SurfaceSnapshot,
  type SurfaceVisibility,
  surfaceBounds,
  surfaceHandle,
  type TranslationSelection,
  translationSelection,
} from "./records.ts";
export {
  type AiPresetRequest,
  aiPresetRequestSchema,
  type DeckSelection,
  editInstruction,
  PPTX_RELAY_EVENTS,
  type SelectionEdit,
  XLSX_RELAY_EVENTS,
} from "./relays.ts";
export { type TaskUsageSnapshot, taskUsageSnapshot } from "./task-usage.ts";
