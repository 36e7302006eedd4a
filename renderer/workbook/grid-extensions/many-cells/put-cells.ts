/** Writes many cells into a sheet, in slices. */
import type { ICellData, Nullable } from "@univerjs/core";
import { AddWorksheetMergeMutation, type IDiscreteRange, RemoveWorksheetMergeMutation } from "@univerjs/sheets";
import { areasTouch, type CellArea } from "../../../../shared/workbook/index.ts";
import { type GridRuntime, type WholeCells, wholeCellsChange } from "../../grid/index.ts";
import type { LongWork } from "../../view/index.ts";
import { widthsChange } from "../clipboard/column-widths.ts";
import { areaOf } from "../clipboard/copied-area.ts";
import { heightsChange } from "../clipboard/row-heights.ts";
import { worksheetAt } from "../worksheet-at.ts";
import { changeInSlices, type Slice } from "./slices.ts";

const CELLS_AT_ONCE = 15_000;

export interface CellsToPut {
  readonly unitId: string;
  readonly subUnitId: string;
  readonly range: IDiscreteRange;
  /**
   * Returns the new cell. `at` and `across` count from the range's first cell, and `now` is the cell that is replaced.
   */
  cellAt(at: number, across: number, row: number, column: number, now: Nullable<ICellData>): Nullable<ICellData>;
  readonly merged?: readonly CellArea[];
  /** The column widths, if whole columns are written. */
  readonly columnWidths?: readonly number[];
  /** The row heights, if whole rows are written. */
  readonly rowHeights?: readonly number[];
}

type Merging = typeof AddWorksheetMergeMutation | typeof RemoveWorksheetMergeMutation;

function* slicesOf(runtime: GridRuntime, cells: CellsToPut): Generator<Slice> {
  const { unitId, subUnitId, range, cellAt, merged = [], columnWidths, rowHeights } = cells;
  const { rows, cols } = range;
  const sheet = worksheetAt(runtime, unitId, subUnitId);
  const matrix = sheet?.getCellMatrix();
  const merging = (mutation: Merging, areas: readonly CellArea[]) => ({
    id: mutation.id,
    params: { unitId, subUnitId, ranges: areas.map((area) => ({ ...area })) },
  });
  const covered = sheet?.getMergeData().filter((area) => areasTouch(area, areaOf(range))) ?? [];
  if (covered.length > 0)
    yield {
      redo: merging(RemoveWorksheetMergeMutation, covered),
      undo: merging(AddWorksheetMergeMutation, covered),
      done: 0,
    };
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
  if (merged.length > 0)
    yield {
      redo: merging(AddWorksheetMergeMutation, merged),
      undo: merging(RemoveWorksheetMergeMutation, merged),
      done: 1,
    };
  const widths = sheet && columnWidths ? widthsChange(sheet, cols, columnWidths) : undefined;
  if (widths) yield { ...widths, done: 1 };
  for (const change of sheet && rowHeights ? heightsChange(sheet, rows, rowHeights) : []) yield { ...change, done: 1 };
}

export function putCells(runtime: GridRuntime, cells: CellsToPut): LongWork<boolean> {
  return changeInSlices(runtime, cells.unitId, slicesOf(runtime, cells));
}
