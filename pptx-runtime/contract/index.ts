/** The contract between the slides page and the main process. Pages load it, so it uses nothing of Node. */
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
export type { CanonicalFill, CanonicalStroke } from "./ops/op-record.ts";
export * from "./ops/transaction.ts";
export {
  PRINT_LAYOUTS,
  PRINT_ORIENTATIONS,
  type PrintLayout,
  type PrintOrientation,
  printPageCount,
} from "./print/layouts.ts";
export { buildPrintDocumentHtml, type PrintDocumentOptions } from "./print/print-html.ts";
export { parsePrintRange } from "./print/range.ts";
export type {
  AgentMessage,
  AgentToolCall,
  AgentToolDef,
  AiProviderConfig,
  AiProviderId,
  AiSettings,
  AiStreamChunk,
} from "./records/ai.ts";
export { CREDENTIAL_SENTINEL_PREFIX } from "./records/ai.ts";
export type { ChartKind, ChartSeries } from "./records/charts.ts";
export type {
  AnimationEffect,
  AnimationInput,
  AnimationItem,
  SectionInfo,
  SlideComment,
  TransitionKind,
} from "./records/deck.ts";
export {
  type EditableParagraph,
  type EditableRun,
  type EditableText,
  editableText,
  type SearchableText,
  type TextAddress,
} from "./records/editable-text.ts";
export { type CropRect, type SizeEmu, shapeAdjust } from "./records/geometry.ts";
export type { Effects, Fill, StrokeStyle } from "./records/paint.ts";
export type { OpenResult, SaveResponse } from "./records/results.ts";
export { type JsonValue, MAX_FAILURE_TEXT_LENGTH } from "./records/scalars.ts";
export { type Language, language, type MenuCommand, type Theme } from "./records/shell.ts";
export type { AudienceDirection, AudienceWish, ShowInkEvent, ShowMedia, ShowSyncState } from "./records/show.ts";
export type { EditParagraph, EditRun, LinkTarget, ParagraphPatch, TextBodyProps } from "./records/text.ts";
export { renderNodeWireSchemaV1, renderSlidesWireSchemaV1, renderSlideWireSchemaV1 } from "./render/slide.ts";
export { renderFillWireSchemaV1 } from "./render/styles.ts";
