/** The contract between the slides page and the main process. Pages load it, so it uses nothing of Node. */

export type {
  AgentMessage,
  AgentToolCall,
  AgentToolDef,
  AiProviderConfig,
  AiProviderId,
  AiSettings,
  AiStreamChunk,
  AnimationEffect,
  AnimationInput,
  AnimationItem,
  AudienceDirection,
  AudienceWish,
  CanonicalFill,
  CanonicalStroke,
  ChartKind,
  ChartSeries,
  EditParagraph,
  EditRun,
  Effects,
  Fill,
  LinkTarget,
  ParagraphPatch,
  SectionInfo,
  ShowInkEvent,
  ShowMedia,
  ShowSyncState,
  SlideComment,
  StrokeStyle,
  TextBodyProps,
  TransitionKind,
} from "../records/index.ts";
export {
  CREDENTIAL_SENTINEL_PREFIX,
  type CropRect,
  type EditableParagraph,
  type EditableRun,
  type EditableText,
  editableText,
  type JsonValue,
  type Language,
  language,
  MAX_FAILURE_TEXT_LENGTH,
  type MenuCommand,
  type SearchableText,
  type SizeEmu,
  shapeAdjust,
  type TextAddress,
  type Theme,
} from "../records/index.ts";
export type { RenderNode, RenderSlide } from "../render/index.ts";
export { accepts } from "./accepts.ts";
export { COMMENT_AUTHOR } from "./comment-author.ts";
export * from "./event-names.ts";
export * from "./events.ts";
export { PHASE3_INTERNAL_CONTRACT_HASH, PHASE3_PUBLIC_CONTRACT_HASH } from "./fingerprints.ts";
export * from "./ipc/index.ts";
export type { MethodTrait } from "./methods/entry.ts";
export * from "./methods/manifest.ts";
export * from "./methods/table.ts";
export {
  PRINT_LAYOUTS,
  PRINT_ORIENTATIONS,
  type PrintLayout,
  type PrintOrientation,
  printPageCount,
} from "./print/layouts.ts";
export { buildPrintDocumentHtml, type PrintDocumentOptions } from "./print/print-html.ts";
export { parsePrintRange } from "./print/range.ts";
export { renderNodeWireSchemaV1, renderSlidesWireSchemaV1, renderSlideWireSchemaV1 } from "./render/slide.ts";
export { renderFillWireSchemaV1 } from "./render/styles.ts";
export type { OpenResult, SaveResponse } from "./results.ts";
export * from "./transaction.ts";
