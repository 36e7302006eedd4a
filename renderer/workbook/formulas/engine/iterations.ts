/** Iterative calculation: if the workbook allows circular references, their formulas are computed until they settle. */
import type { FunctionVariantType } from "@univerjs/engine-formula";
import type { WorkbookFile } from "../../../../shared/workbook/index.ts";
import { firstValue } from "../../../../xlsx-runtime/functions/index.ts";

type Iteration = NonNullable<WorkbookFile["iteration"]>;

/**
 * Repeats the formulas from `first` to `last` until their results hardly change any more, or the allowed number of
 * rounds is over. The engine takes formulas from the end of the list, so each round is appended there. The returned
 * function must be called with each result.
 */
export function repeated<Formula>(
  list: Formula[],
  { first, last }: { readonly first: number; readonly last: number },
  { maxRounds, minChange }: Iteration,
): (cell: string, result: FunctionVariantType) => void {
  const round = list.slice(first, last + 1);
  const results = new Map<string, unknown>();
  let rounds = 1;
  let isSettled = true;
  return (cell, result) => {
    const value = firstValue(result).getValue();
    const before = results.get(cell);
    results.set(cell, value);
    const areNumbers = typeof value === "number" && typeof before === "number";
    isSettled &&= areNumbers ? Math.abs(value - before) < minChange : value === before;
    if (list.length !== first) return;
    if (!isSettled && rounds < maxRounds) for (const formula of round) list.push(formula);
    rounds++;
    isSettled = true;
  };
}
