/** Exports for pages, which don't depend on Node.js. */
export { type Calculator, calculate, calculatorOf } from "./recalculation/calculation.ts";
export type { CalculatedWorkbook, FormulaCell } from "./recalculation/cells.ts";
export { Overlay } from "./recalculation/overlay.ts";
