/** Makes long changes in slices, as a single undo step. */
import { type IMutationInfo, IUndoRedoService } from "@univerjs/core";
import { GridHistory, type GridRuntime, runLongStep, runMutation } from "../../grid/index.ts";
import type { LongWork } from "../../view/index.ts";

export interface Slice {
  readonly redo: IMutationInfo;
  readonly undo: IMutationInfo;
  /** The progress before this slice, from 0 to 1. */
  readonly done: number;
}

/**
 * Makes the slices one after another; each is computed after the previous one was made. If one fails, all are undone.
 */
export function* changeInSlices(runtime: GridRuntime, unitId: string, slices: Iterable<Slice>): LongWork<boolean> {
  const redos: IMutationInfo[] = [];
  const undos: IMutationInfo[] = [];
  let isWhole = false;
  try {
    for (const { redo, undo, done } of slices) {
      if (!runMutation(runtime, redo)) return false;
      redos.push(redo);
      undos.unshift(undo);
      yield done;
    }
    isWhole = true;
    return true;
  } finally {
    const history = runtime.univer.__getInjector().get(IUndoRedoService);
    const step = { unitID: unitId, undoMutations: undos, redoMutations: redos };
    history.pushUndoRedo(step);
    if (!isWhole) {
      // The changes are reverted like an undo, so that the journal drops them, too.
      yield* runLongStep(runtime, step.undoMutations);
      if (history instanceof GridHistory) history.prune(unitId, (one) => (one === step ? "leave out" : "keep"));
    }
  }
}
