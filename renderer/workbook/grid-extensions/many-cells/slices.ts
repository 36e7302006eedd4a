/** Long changes are made slice by slice, as one step of the history. */
import { type IMutationInfo, IUndoRedoService } from "@univerjs/core";
import { GridHistory, type GridRuntime, runMutation, takeLongStep } from "../../grid/index.ts";
import type { LongWork } from "../../view/index.ts";

export interface Slice {
  readonly redo: IMutationInfo;
  readonly undo: IMutationInfo;
  /** How much is done before it, from 0 to 1. */
  readonly done: number;
}

/** Each slice is asked for when those before it are made. False when the grid refuses one, and then nothing is changed. */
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
      // Taken back as an undo does it, the journal forgets them too.
      yield* takeLongStep(runtime, step.undoMutations);
      if (history instanceof GridHistory) history.prune(unitId, (one) => (one === step ? "leave out" : "keep"));
    }
  }
}
