import { historyOf } from "../../grid/index.ts";
import type { GridTarget } from "../../view/index.ts";

/** Combines all changes that `act` makes synchronously into a single undo step. */
export function inOneStep<Result>(
  { runtime, workbook }: Pick<GridTarget, "runtime" | "workbook">,
  act: () => Result,
): Result {
  const join = historyOf(runtime).joinSteps(workbook.getId());
  try {
    return act();
  } finally {
    join();
  }
}
