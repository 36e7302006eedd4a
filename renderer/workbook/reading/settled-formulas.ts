import { FormulaCalculationSessionService } from "@univerjs/sheets-formula";
import type { GridRuntime } from "../grid/index.ts";
import type { LazyWorkbook } from "../view/index.ts";

const PATIENCE_MS = 30_000;

/** Waits for the results of what was just written, so that whoever reads next sees them. */
export async function settleFormulas({ api }: GridRuntime, { formulaMode }: LazyWorkbook): Promise<void> {
  if (!formulaMode) return;
  // A calculation that takes longer goes on by itself.
  await api
    .getFormula()
    .onCalculationResultApplied(PATIENCE_MS)
    .catch(() => {});
}

/** Calculations begin a moment after an entry. */
const BEGINS_WITHIN_MS = 150;
const MOST_MS = 20_000;

/** The same for whoever has just typed and saves at once. False when the engine still computes after all that time. */
export function settleLastEntry({ univer }: GridRuntime): Promise<boolean> {
  const calculations = univer.__getInjector().get(FormulaCalculationSessionService);
  return calculations.waitForLatestApplied(MOST_MS, BEGINS_WITHIN_MS).then(
    () => true,
    () => false,
  );
}
