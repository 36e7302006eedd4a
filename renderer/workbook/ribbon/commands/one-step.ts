import type { IUndoRedoItem } from "@univerjs/core";
import { IUndoRedoService, type Nullable } from "@univerjs/core";
import type { GridTarget } from "../grid-target.ts";

const historyOf = ({ runtime }: Pick<GridTarget, "runtime">) => runtime.univer.__getInjector().get(IUndoRedoService);

/** What an undo would take back now. */
export function topOfHistory(target: Pick<GridTarget, "runtime">): Nullable<IUndoRedoItem> {
  return historyOf(target).pitchTopUndoElement();
}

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
