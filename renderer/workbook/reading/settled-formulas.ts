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
