/** The grid's instance, functions for changing it, and basic functions for cells. */
export {
  availableItem,
  CELLS_TYPE,
  carryAlong,
  isLongList,
  linesOf,
  MANY_CELLS,
  MANY_FILLED,
  tableOf,
  textOnlyBlob,
} from "./bridge-clipboard.ts";
export { fitCanvases } from "./canvas-size.ts";
export { cellAt } from "./cell-at.ts";
export { type CellHint, showCellHints } from "./cell-hints.ts";
export { formatAt, gridValue, hasContent, plainTextOf } from "./cell-value.ts";
export { onCommandedSheet } from "./commanded-sheets.ts";
export { MAX_SHEET_NAME, nameOfCopy } from "./copy-name.ts";
export { columnPixels, measureMaxDigitWidth, pointsToPixels } from "./digit-width.ts";
export { redrawTexts } from "./draw-texts.ts";
export { isFitted, withFittedWidth } from "./fitted-columns.ts";
export { formAround, hasOpenPopup, isInPopup, panelAround } from "./forms.ts";
export { showHeadings, showsHeadings } from "./headings.ts";
export { emptyStep, GridHistory, historyOf, MAX_HISTORY_STEPS } from "./history.ts";
export { htmlReaderOf } from "./html-reader.ts";
export { interruptTyping, keepCellOpen, typedCell, typedFormula, UNASKED, writeTypedText } from "./interrupt-typing.ts";
export { endEditingInPlace, keepOpenTexts, keepTyping, openText, refuseEntry, untilTyped } from "./keep-typing.ts";
export { layOutOnce } from "./lay-out-once.ts";
export { createLeaseRecord, type InstallPermit, type LeaseRecord, type ResidencyClaim } from "./lease-record.ts";
export { blockMove, columnsShift, LINE_MOVES, lineShiftOf } from "./line-moves.ts";
export { type LineOutline, outlineOf, withOutline } from "./line-outline.ts";
export { isInLongStep, runLongStep } from "./long-steps.ts";
export { mergedHeadOf } from "./merged-head.ts";
export { applyMutation, targetOf } from "./mutations.ts";
export { namedSheets } from "./named-sheets.ts";
export { parseCsv } from "./parse-csv.ts";
export { type Disposer, inReverse, whenSheetsStart, wrapMethod } from "./patches.ts";
export { listenFirst, refuseCommand } from "./refuse-command.ts";
export { makeRoom, roomFor, showUpTo } from "./room.ts";
export {
  deleteRowsAt,
  heightBelow,
  insertionOfRows,
  insertRowsAt,
  type NewRows,
  placesOf,
  type RowsChange,
  removalOfRows,
  rowsOf,
  rowsShift,
  shiftRows,
} from "./rows-in-pieces.ts";
export { createGridRuntime, type GridPreset, type GridRuntime } from "./runtime.ts";
export { isCellInSight, keepScreenFilled, scrollCellIntoView } from "./scroll-into-view.ts";
export { paintOverSheet, paintOverSheets } from "./sheet-overlay.ts";
export { SHEETS_OPTIONS } from "./sheets-options.ts";
export { contentsOf, endOf, spilledResults } from "./spilled-cells.ts";
export { visibleRange } from "./visible-range.ts";
export {
  installWholeCells,
  reorderedRows,
  replacesCells,
  runMutation,
  sortedAreaOf,
  type WholeCells,
  wholeCellsChange,
} from "./whole-cells.ts";
export { isWritingFile, whileWritingFile } from "./write-flags.ts";
