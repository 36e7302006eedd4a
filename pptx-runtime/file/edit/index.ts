/** Edits an opened deck. Each edit changes both the model and its XML. */
export { addChart } from "./charts/add-chart.ts";
export { chartFrame, chartPart, chartPartIsShared } from "./charts/chart-frame.ts";
export type { ChartEditPatch, ChartElementData, ChartSeriesData } from "./charts/chart-options.ts";
export { editChartText, readChartText } from "./charts/chart-text.ts";
export { describeChart, editChartElement, getChartElementData, markChartEditable } from "./charts/edit-chart.ts";
export { editChartInPlace } from "./charts/edit-in-place.ts";
export { type CopiedElement, type CopiedRelationship, copyElementData } from "./clipboard/copy.ts";
export { type PasteShift, pasteElements } from "./clipboard/paste.ts";
export { editChildAsElement, editGroupChildStroke, editGroupChildTransform } from "./groups/child-edits.ts";
export {
  findGroupChild,
  type GroupChild,
  groupChildSlices,
  patchGroupChildText,
  patchGroupChildXml,
} from "./groups/children.ts";
export { groupChildSpace, groupElements, ungroupElement } from "./groups/grouping.ts";
export type { ImageSource } from "./image-source.ts";
export { builtinLayoutInfos, inBuiltinOrder, shouldOfferBuiltinLayouts } from "./layouts/builtin-layouts.ts";
export { ensureLayoutPart } from "./layouts/install-layout.ts";
export { resetSlideLayout, setSlideLayout } from "./layouts/slide-layout.ts";
export { setSlideSize } from "./layouts/slide-size.ts";
export { withResourceCleanup } from "./resource-cleanup.ts";
export {
  type ConnectionPatch,
  connectorTransform,
  followSides,
  setElementConnection,
  updateConnectorsForMoved,
} from "./shapes/connectors.ts";
export { type EffectsPatch, setElementEffects } from "./shapes/effects.ts";
export { setElementFill, setElementImageFill } from "./shapes/fill.ts";
export {
  setGroupChildShapeAdjustValues,
  setGroupChildShapePresetGeometry,
  setShapeAdjustValues,
  setShapeCustomGeometry,
  setShapePresetGeometry,
} from "./shapes/geometry.ts";
export { editPictureSrcRect, replacePictureBytes, setPictureOpacity } from "./shapes/picture.ts";
export { findShapeTarget, type ShapeTarget } from "./shapes/shape-target.ts";
export {
  type Shrinkage,
  setElementTextAnchor,
  setElementTextBodyProps,
  type TextBodyPatch,
} from "./shapes/text-frame.ts";
export {
  type BackgroundGradient,
  resetSlideBackground,
  setSlideBackground,
  setSlideBackgroundImage,
  setSlideBgGraphicsHidden,
} from "./slide/background.ts";
export { type HeaderFooterEdits, headerFooterEdits } from "./slide/header-footer.ts";
export { promoteSlideBackground } from "./slide/promote-background.ts";
export {
  getSlideAdvanceTime,
  getSlideHidden,
  getSlideTransition,
  setSlideAdvanceTime,
  setSlideHidden,
  setSlideTransition,
} from "./slide/show-settings.ts";
export { deleteSlide } from "./slide-list/delete.ts";
export { duplicateSlide, insertBlankSlide, insertSlideWithLayout, pasteSlide } from "./slide-list/insert.ts";
export { extractMergeSlideSource, type MergeSlideSource, mergeSlideFromSource } from "./slide-list/merge.ts";
export { addTable } from "./tables/add-table.ts";
export { editTableCellText, setTableCellAnchor } from "./tables/cell-content.ts";
export { dressTableColumn } from "./tables/column-looks.ts";
export { mergeTableCells, type TableMergeEdit } from "./tables/merging.ts";
export { resizeTable, setTableColWidth, setTableRowHeight } from "./tables/sizing.ts";
export { editTableStructure, type TableStructureEdit } from "./tables/structure.ts";
export { editTableStyle } from "./tables/style.ts";
export { applyFontPatch, type ElementFontPatch, setElementFont, setGroupChildFont } from "./text/font.ts";
export {
  applyParagraphFormat,
  DEEPEST_LEVEL,
  moveToLevel,
  type ParagraphFormatPatch,
} from "./text/paragraph-format.ts";
export { setElementParagraphFormat, setGroupChildParagraphFormat } from "./text/paragraphs.ts";
export { type ReplaceOptions, replaceAllInDeck } from "./text/replace-all.ts";
