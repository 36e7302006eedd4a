/** Brings many cells into a sheet, slice by slice, as one step of the history. */
import { type ICellData, type IMutationInfo, IUndoRedoService, type Nullable } from "@univerjs/core";
import type { IDiscreteRange } from "@univerjs/sheets";
import {
  GridHistory,
  type GridRuntime,
  runMutation,
  takeLongStep,
  type WholeCells,
  wholeCellsChange,
} from "../../grid/index.ts";
import type { LongWork } from "../../view/index.ts";
import { worksheetAt } from "../worksheet-at.ts";

const CELLS_AT_ONCE = 6000;

export interface CellsToPut {
  readonly unitId: string;
  readonly subUnitId: string;
  readonly range: IDiscreteRange;
  /** `at` and `across` count from the range's first cell. `now` is what stands there, and goes away. */
  cellAt(at: number, across: number, row: number, column: number, now: Nullable<ICellData>): Nullable<ICellData>;
}

export function* putCells(runtime: GridRuntime, cells: CellsToPut): LongWork<true> {
  const { unitId, subUnitId, cellAt } = cells;
  const { rows, cols } = cells.range;
  const redos: IMutationInfo[] = [];
  const undos: IMutationInfo[] = [];
  let isWhole = false;
  try {
    const matrix = worksheetAt(runtime, unitId, subUnitId)?.getCellMatrix();
    const rowsAtOnce = Math.max(1, Math.floor(CELLS_AT_ONCE / cols.length));
    for (let first = 0; first < rows.length; first += rowsAtOnce) {
      const slice: WholeCells = {};
      for (const [at, row] of rows.slice(first, first + rowsAtOnce).entries()) {
        const line: WholeCells[number] = {};
        for (const [across, column] of cols.entries())
          line[column] = cellAt(first + at, across, row, column, matrix?.getValue(row, column));
        slice[row] = line;
      }
      const { redo, undo } = wholeCellsChange(runtime, { unitId, subUnitId }, slice);
      runMutation(runtime, redo);
      redos.push(redo);
      undos.unshift(undo);
      yield first / rows.length;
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
