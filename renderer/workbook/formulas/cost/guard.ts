/** Refuses formulas of agents that would block the page, in which the engine runs. */
import { offsetFormula } from "../../../../xlsx-runtime/formulas/index.ts";
import { elementComparisons, largestReferenceSize, type SheetSize } from "./estimate.ts";

/** The most operations for a formula, which block the page for about four seconds. */
const MAX_OPERATIONS = 30_000_000;

const inEnglish = (count: number) => count.toLocaleString("en-US");

/** The reason for refusing a formula, for the agent. Undefined if it is accepted. */
export function checkFormulaCost(
  formula: string,
  currentSheet: string,
  sheets: readonly SheetSize[],
): string | undefined {
  const comparisons = elementComparisons(formula, currentSheet, sheets);
  return comparisons <= MAX_OPERATIONS
    ? undefined
    : `This formula would perform about ${inEnglish(comparisons)} element comparisons (a criteria/lookup function receives a large range as its per-element argument) and would freeze the app. Do not write distinct-count/array-criteria formulas over large ranges. For statistics questions (distinct counts, frequencies, sums), use the aggregate_range tool and answer in text instead.`;
}

/**
 * Like `checkFormulaCost`, for a formula that is filled into `cellCount` cells. The offset is that of the farthest one.
 */
export function checkFillCost(
  formula: string,
  cellCount: number,
  rowOffset: number,
  columnOffset: number,
  currentSheet: string,
  sheets: readonly SheetSize[],
): string | undefined {
  const costs = [formula, offsetFormula(formula, rowOffset, columnOffset)].map(
    (copy) =>
      Math.max(1, largestReferenceSize(copy, currentSheet, sheets)) + elementComparisons(copy, currentSheet, sheets),
  );
  const operations = Math.max(...costs) * cellCount;
  return operations <= MAX_OPERATIONS
    ? undefined
    : `Filling this formula across ${inEnglish(cellCount)} cells would perform about ${inEnglish(operations)} element operations and freeze the app (each copy re-scans the large range it references). Rewrite it with relative references so each row only touches its own cells, or narrow the referenced range before filling.`;
}
