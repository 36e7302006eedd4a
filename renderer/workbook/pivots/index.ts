/** Pivot tables: worked out from the cells that they sum up. */
export { buildPivot } from "./build-pivot.ts";
export { CalcFormulaError, evalCalcFormula, parseCalcFormula, tokenizeCalcFormula } from "./calculated-fields.ts";
export { aggregateGroup, type ComputedPivot, computePivot, type PivotPlan, type SourceCell } from "./compute.ts";
export { applyValueFilter, matchesLabel } from "./filters.ts";
export { exactBucketIndex, type Grouping, groupKeyOfValue, monthOfValue } from "./groupings.ts";
