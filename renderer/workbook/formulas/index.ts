/** The formulas of a workbook: reading, computing and checking them. */
export { type FormulaCell, formulaCellsOf } from "./auditing/formula-cells.ts";
export { clearTraces, traceDependents, tracePrecedents } from "./auditing/trace-commands.ts";
export { addsUpTable, isNameOfTotal, recordsOf } from "./beside-tables.ts";
export { recalculateAfterLoad } from "./calculation/after-load.ts";
export { calculationGate } from "./calculation/gate.ts";
export { recalculateActiveSheet, recalculateWorkbook } from "./calculation/recalculate.ts";
export {
  areResultsPending,
  cancelWaiting,
  holdsResults,
  resultsForChange,
  untilResultsAreThere,
} from "./calculation/results.ts";
export { formulasForOthers } from "./carried-formulas.ts";
export { type FormulaOfCopy, formulasOfCopies } from "./copied-formulas.ts";
export type { SheetSize } from "./cost/estimate.ts";
export { checkFillCost, checkFormulaCost } from "./cost/guard.ts";
export { outdatedFormulas } from "./engine/affected-formulas.ts";
export { adoptFileArrays } from "./engine/file-arrays.ts";
export { FIXED_ARRAY, type FixedArray, fixedArraysOf, fixedSizeOf, isContent } from "./engine/fixed-arrays.ts";
export { cellsWithFormulas, formulasToCompute, sharedFormulasOn } from "./engine/formula-cells.ts";
export { readFormulaTexts } from "./engine/formula-runs.ts";
export { installFormulaEngine } from "./engine/install.ts";
export { followMovedCells } from "./engine/moves/cell-followers.ts";
export { prepareFormulas } from "./engine/moves/formulas.ts";
export { changesOfNames } from "./engine/moves/names.ts";
export { nameResolverOf } from "./engine/name-resolver.ts";
export { computesArrays } from "./engine/results.ts";
export { RewriteFormulasMutation, type RewrittenFormulas, rewrittenCells } from "./engine/rewritten-formulas.ts";
export { installShowFormulasInterceptor } from "./engine/shown-cells.ts";
export { formatFromInputs } from "./engine/taken-formats.ts";
export { numberFinder } from "./engine/what-if.ts";
export { type GridTable, tablesOf } from "./engine/workbook-tables.ts";
export { isErrorText } from "./error-texts.ts";
export {
  areLikeRecords,
  cellsInRow,
  columnsFilledIn,
  isUnlikeRecords,
  kindAt,
  kindOfFormat,
  MIN_ALIKE,
  ownFormulaAt,
  rowsAbove,
  sharedFormat,
  sharedFormulas,
} from "./list-records.ts";
export {
  type LastRecords,
  namesTotals,
  readsAbove,
  recordsRightAbove,
  totalsAmong,
  totalsWith,
  withoutTotals,
  withRecordsBelow,
} from "./list-totals.ts";
export { formulaFaultText, formulaObjection } from "./objection.ts";
export { formulaSpeller } from "./spelled-out.ts";
