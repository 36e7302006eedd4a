import { IUndoRedoService } from "@univerjs/core";
import type { GridTarget } from "../../view/index.ts";

const historyOf = ({ runtime }: Pick<GridTarget, "runtime">) => runtime.univer.__getInjector().get(IUndoRedoService);

let batching = false;

/** Everything that `act` does before it first waits is taken back by one undo. */
export function inOneStep<Result>(target: Pick<GridTarget, "runtime" | "workbook">, act: () => Result): Result {
  // The grid can gather for one caller at a time, and an outer one's step holds the inner one's.
  if (batching) return act();
  const batch = historyOf(target).__tempBatchingUndoRedo(target.workbook.getId());
  batching = true;
  try {
    return act();
  } finally {
    batching = false;
    batch.dispose();
  }
}
