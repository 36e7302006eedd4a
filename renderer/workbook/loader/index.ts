/** Loads the opened file into the grid, one window of cells at a time. */
export { adoptFirstWindow, createSkeletonWorkbook, createUnit, showUnit } from "./adoption.ts";
export type { CellMatrix } from "./cells/cell-matrix.ts";
export { buildRichCell } from "./cells/rich-cell.ts";
export { redrawCells } from "./cells/write-cells.ts";
export { followView } from "./follow-view.ts";
export { fitsIntoGrid } from "./formula-mode.ts";
export { rememberSavedInputs, scheduleFormulaSync } from "./formula-sync.ts";
export { loadRemainingContent } from "./remaining-content.ts";
export { plainSheet, SPARE } from "./skeleton.ts";
export { loadRangeIntoGrid, loadVisibleWindow, runSheetLoadTask } from "./visible-window.ts";
