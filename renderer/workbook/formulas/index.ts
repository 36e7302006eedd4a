/** Formulas in the view: what the file holds, what the grid computes, and where both lead. */
export { calculationGate } from "./calculation/gate.ts";
export { recalculateActiveSheet, recalculateWorkbook } from "./calculation/recalculate.ts";
export type { SheetSize } from "./cost/estimate.ts";
export { checkFillCost, checkFormulaCost } from "./cost/guard.ts";
export { adoptFileArrays } from "./engine/file-arrays.ts";
export { installFormulaEngine } from "./engine/install.ts";
export { shiftAnchor } from "./moving/anchors.ts";
export { shiftA1CellMap, shiftCellMap } from "./moving/cell-maps.ts";
export {
  type LoadedScreen,
  mapAreaToCurrent,
  mapRangeToCurrent,
  mapScreenToCurrent,
  shiftsOf,
  toCurrentIndex,
  toFileIndex,
} from "./moving/coordinates.ts";
export { type PlannedShift, planOpShift } from "./moving/plan-shifts.ts";
export { shiftA1Range, shiftQualifiedReference } from "./moving/sheet-references.ts";
export {
  createFormulaProver,
  type FormulaContext,
  type FormulaProver,
  fileFormulaAt,
  formulaIdentity,
  resolveCellFormula,
} from "./reading/cell-formula.ts";
export { collectFormulaDependencies, type FormulaDependency, formulaUsesName } from "./reading/dependencies.ts";
export { createFormulaIndex, type FormulaIdentity, type FormulaIndex } from "./reading/formula-index.ts";
