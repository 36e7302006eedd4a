/** Text on slides: the in-place editor, the formats of runs and paragraphs, the format painter, find and replace. */
export {
  beginTextEditing,
  type Caret,
  caretPlaced,
  editText,
  endTextEditing,
  selectUpTo,
  type TextTarget,
} from "./begin.ts";
export { type CellTexts, copiedCells, fillCells, putOnClipboard, writeCells } from "./copied-cells.ts";
export { holdCommand, holdTyping, isAnythingHeld, isHoldingTyping } from "./early-typing.tsx";
export { EDITING_GROUP } from "./find/commands.ts";
export { FindBar } from "./find/find-bar.tsx";
export { FONT_GROUP } from "./format/font-group.tsx";
export { ANCHORS } from "./format/frame-menus.ts";
export { copyFormat, formatPainter, hasPainter, paintFormat, pasteFormat } from "./format/painter.ts";
export { ALIGNMENTS, PARAGRAPH_GROUP } from "./format/paragraph-group.tsx";
export { TextEditorLayer } from "./layer.tsx";
export { goToNextText, nextEmptyPlaceholder } from "./next-text.ts";
export { type PasteHandler, setPasteHandler } from "./paste-handler.ts";
export { typing } from "./typing.ts";
export { placeToTypeIn, typeText } from "./typing-in-order.ts";
