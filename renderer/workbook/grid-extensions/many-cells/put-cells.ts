/** Brings many cells into a sheet. */
import type { ICellData, Nullable } from "@univerjs/core";
import type { IDiscreteRange } from "@univerjs/sheets";
import { type GridRuntime, type WholeCells, wholeCellsChange } from "../../grid/index.ts";
import type { LongWork } from "../../view/index.ts";
import { worksheetAt } from "../worksheet-at.ts";
import { changeInSlices, type Slice } from "./slices.ts";

const CELLS_AT_ONCE = 6000;

export interface CellsToPut {
  readonly unitId: string;
  readonly subUnitId: string;
  readonly range: IDiscreteRange;
  /** `at` and `across` count from the range's first cell. `now` is what stands there, and goes away. */
  cellAt(at: number, across: number, row: number, column: number, now: Nullable<ICellData>): Nullable<ICellData>;
}

function* slicesOf(runtime: GridRuntime, { unitId, subUnitId, range, cellAt }: CellsToPut): Generator<Slice> {
  const { rows, cols } = range;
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
    yield { ...wholeCellsChange(runtime, { unitId, subUnitId }, slice), done: first / rows.length };
  }
}

export function putCells(runtime: GridRuntime, cells: CellsToPut): LongWork<boolean> {
  return changeInSlices(runtime, cells.unitId, slicesOf(runtime, cells));
}
