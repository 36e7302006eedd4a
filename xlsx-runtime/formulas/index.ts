/** Parses and rewrites formulas. This is also used by pages, so it doesn't depend on Node.js. */
export { argumentsIn } from "./arguments.ts";
export { byteLength, sliceBytes } from "./byte-lengths.ts";
export { type CarriedFormula, formulaElsewhere, withinItsSheet } from "./carried-formulas.ts";
export { countedLines, namesLinesByNumber } from "./counted-lines.ts";
export { DAYS_FROM_1900, LAST_DAY, showsDays, showsTimes } from "./day-counts.ts";
export { encloseCells } from "./enclosed-cells.ts";
export { correctFormula, type FormulaFault, formulaFault, soundFormula } from "./form.ts";
export { formulaShifter } from "./formula-shifter.ts";
export { type FormulaToken, formulaTokens, OPERATOR_PRIORITIES, Unreadable } from "./formula-tokens.ts";
export { isWholeReference, namesCells } from "./joined-references.ts";
export { claimName, claimTableName, grownTable, shiftSource, shiftTable, type TableShape } from "./moved-tables.ts";
export { qualifyNames, type SheetOwnName, spellOutNames, spellOutSheetNames } from "./names.ts";
export { formulasInOrder, type SheetArea } from "./order.ts";
export { byFunction, from, only, type PlacesOfFunctions, RANGES_OF, RESULTS_OF } from "./range-places.ts";
export {
  copiesBelow,
  followedName,
  isSeenFromCells,
  meaningForCell,
  movedFormula,
  offsetFormula,
  renameSheets,
  type SheetRenaming,
  type ShiftsOf,
  sheetsNamed,
  shiftFormula,
  sortedFormula,
} from "./rewrite.ts";
export { readsOtherWorkbooks, rewriteCode, splitFormulaText } from "./segments.ts";
export {
  type Axis,
  type BlockMove,
  gapAfter,
  type Interval,
  indexAfter,
  invertShift,
  joinShifts,
  LAST_INDEX,
  remapIntervalThroughMove,
  type Shift,
  type Splice,
  shiftArea,
  shiftAreaPieces,
  shiftIndex,
  shiftInterval,
  shiftOfOp,
  spliceOf,
  splitShift,
} from "./shifts.ts";
export { signedFormula } from "./signed-formulas.ts";
export { type FormulaScope, takeOwnCells, withoutSingleSigns, withSingleSigns } from "./single-values.ts";
export { moveSheetInSpans, readsSpan, readsWithinSpan, spellOutSpans } from "./spans.ts";
export { spellOutSpillOperators, takesRanges, worksOnArrays } from "./spills.ts";
export { inCapitals, lacksPrefix, shownFormula, storedFormula } from "./stored-functions.ts";
export { spellOutSumRanges } from "./sum-ranges.ts";
export { type FormulaTable, outOfTable, readsThisRow, resolveTableReferences } from "./table-areas.ts";
export {
  nameOwnTable,
  qualifyTableReferences,
  renameTable,
  renameTableColumns,
  renameTables,
  shortenThisRow,
  spellOutThisRow,
  tableColumnReference,
} from "./table-references.ts";
export {
  BROKEN_REFERENCE,
  cornersOf,
  cornersText,
  qualifierOf,
  readFormulaReferences,
  replaceReferenceTokens,
  rewriteReferences,
  sheetNameMatches,
  sheetPrefix,
} from "./tokens.ts";
export {
  isWhatIfFormula,
  LOST_INPUT,
  readWhatIfTable,
  type WhatIfTable,
  whatIfFormula,
  whatIfSize,
} from "./what-if-tables.ts";
