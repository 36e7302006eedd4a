/** Reads the contents of cells from the grid, or through the host from the file. */
export {
  type AreaCells,
  areaCells,
  type CellRecord,
  EMPTY_CELL,
  holdsNumbers,
  isSheetInGrid,
  type PlacedRecord,
  readFileCells,
  readGridCell,
} from "./area-cells.ts";
export { currentFormulas } from "./file-formulas.ts";
export { runOnWholeSheets } from "./on-whole-sheets.ts";
export { readNumericRange, readRangeValues } from "./range-values.ts";
export { readScreen, readScreens, type ScreenRead } from "./screen-read.ts";
export { settleFormulas, settleLastEntry } from "./settled-formulas.ts";
export { readingTexts } from "./texts.ts";
export { isSheetLoading, isSheetWhole, untilSheetIsWhole } from "./whole-sheet.ts";
