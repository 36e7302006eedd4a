/**
 * Plans of operations: checking, previewing and applying them. `changeFile` does the same for commands that people
 * give.
 */
export { CELL_EXECUTORS, cellAt } from "./applying/cells.ts";
export { changeFile, type FileChangeContext } from "./applying/change-file.ts";
export { FORMAT_EXECUTORS, styleEditOf } from "./applying/formats.ts";
export { gridContent, makeRoomForFilled, ownStyles, writeGridCells } from "./applying/grid-cells.ts";
export { firstRowsOfList } from "./applying/insert-rows.ts";
export { LINE_EXECUTORS } from "./applying/lines.ts";
export { PAGE_EXECUTORS } from "./applying/page-setup.ts";
export { RULE_EXECUTORS } from "./applying/rules.ts";
export { SHEET_EXECUTORS } from "./applying/sheets.ts";
export { assertNoTable, TABLE_EXECUTORS } from "./applying/tables.ts";
export {
  assertAccepted,
  type CreatedObject,
  changeJournal,
  type Executors,
  noRecords,
  type OperationsByName,
  type PlanTarget,
  sheetOf,
} from "./applying/target.ts";
export { describeReplaced, formulasAsValues, repeatBlock, replaceText } from "./cell-changes.ts";
export { assertExpected, cellText } from "./cell-text.ts";
export { checkPlan } from "./check-plan.ts";
export { type CellPlace, MOVES_CELLS, placesAfter } from "./places-after.ts";
export { enteredCell, isDigits, plannedCell } from "./planned-cell.ts";
export { buildPlanPreview, summarisePlanPreview } from "./preview.ts";
export {
  areaFrom,
  areaOf,
  checkCopyRange,
  checkFillRange,
  checkSetRange,
  copyDestination,
  layOutValues,
  sizeOf,
} from "./range-checks.ts";
export { chartSheetObjection } from "./readiness.ts";
export { sheetIdOf, sheetsDuring, withSheetIds } from "./sheet-names.ts";
export { compareSortKeys, sortedRows, sortSpecOf } from "./sorting.ts";
export type { PlanPreview, WorkbookPlan } from "./workbook-plan.ts";
