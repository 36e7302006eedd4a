/** The opened file in the grid, a window of cells at a time. */
export { defaultStyleValue, toGridBorderStyle, toGridStyle } from "./cells/grid-style.ts";
export { buildRichCell } from "./cells/rich-cell.ts";
export { buildColumnEntries } from "./column-entries.ts";
export { columnPixels, measureMaxDigitWidth, pointsToPixels } from "./digit-width.ts";
export { installFormulaIds, readFormulaIndex } from "./formula-ids.ts";
export { scheduleFormulaSync } from "./formula-sync.ts";
export {
  type ComputedCell,
  createLazyWorkbook,
  type FilterOrigin,
  type LazyWorkbook,
  type PageBreaks,
  type ProtectedRange,
  type SheetProtection,
  unitIdOf,
} from "./lazy-workbook.ts";
export { followFindMatches } from "./navigation/find-matches.ts";
export { jumpToInternalLink, resolveViewedSheet } from "./navigation/links.ts";
export { scrollCellIntoView } from "./navigation/scroll-into-view.ts";
export { onUnitGone } from "./per-unit.ts";
export { readNumericRange, readRangeValues } from "./range-values.ts";
export { readScreen, type ScreenRead } from "./screen-read.ts";
export { type SheetExtent, sheetExtent } from "./sheet-extent.ts";
export { type LoadTask, loadRangeIntoGrid, loadVisibleWindow, runSheetLoadTask } from "./visible-window.ts";
export { isSheetWhole, untilSheetIsWhole } from "./whole-sheet.ts";
