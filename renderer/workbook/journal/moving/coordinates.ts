/**
 * Converts places of cells between the file and the grid, in which rows and columns may have been inserted, removed and
 * moved since.
 */
import { getOrCreate, wholeNumbers } from "../../../../shared/index.ts";
import type { CellArea, SheetTable, WorkbookRangeResult } from "../../../../shared/workbook/index.ts";
import {
  type Axis,
  type Interval,
  indexAfter,
  invertShift,
  joinShifts,
  type Shift,
  shiftArea,
  shiftOfOp,
  shiftTable,
  type TableShape,
} from "../../../../xlsx-runtime/formulas/index.ts";
import type { EditJournal, SheetId, StructuralOp } from "../edit-journal.ts";

interface Shifts {
  readonly toCurrent: readonly Shift[];
  readonly toFile: readonly Shift[];
}

/**
 * The joined shifts of operations. They are remembered, since single cells are converted, and there may be thousands of
 * operations.
 */
const known = new WeakMap<readonly StructuralOp[], Shifts>();

const knownShifts = (ops: readonly StructuralOp[]): Shifts =>
  getOrCreate(known, ops, () => {
    const toCurrent = joinShifts(ops.flatMap((op) => shiftOfOp(op) ?? []));
    return { toCurrent, toFile: toCurrent.toReversed().map(invertShift) };
  });

export function shiftsOf(ops: readonly StructuralOp[]): readonly Shift[] {
  return knownShifts(ops).toCurrent;
}

/** The present index of a row or column of the file. Undefined if it was removed. */
export function toCurrentIndex(ops: readonly StructuralOp[], axis: Axis, index: number): number | undefined {
  return indexAfter(shiftsOf(ops), axis, index);
}

/** The index in the file of a present row or column. Undefined if it was inserted. */
export function toFileIndex(ops: readonly StructuralOp[], axis: Axis, index: number): number | undefined {
  return indexAfter(knownShifts(ops).toFile, axis, index);
}

/** The present place of an area of the file. Areas of whole rows and columns remain so. */
export function mapAreaToCurrent(ops: readonly StructuralOp[], area: CellArea): CellArea | undefined {
  return shiftsOf(ops).reduce<CellArea | undefined>((current, shift) => current && shiftArea(current, shift), area);
}

/** An area of a sheet as it lay at an earlier time, when rows and columns had moved there this often. */
export interface EarlierArea {
  readonly sheetId: SheetId;
  readonly area: CellArea;
  readonly moves: number;
}

type Moves = Pick<EditJournal, "structuralOps">;

/** Keeps the place of an area, to find it with `currentArea` after later moves. */
export const keepArea = ({ structuralOps }: Moves, sheetId: SheetId, area: CellArea): EarlierArea => ({
  sheetId,
  area,
  moves: structuralOps.get(sheetId)?.length ?? 0,
});

/** The present place of an earlier area. Undefined if it was removed. */
export function currentArea({ structuralOps }: Moves, { sheetId, area, moves }: EarlierArea): CellArea | undefined {
  return mapAreaToCurrent((structuralOps.get(sheetId) ?? []).slice(moves), area);
}

/** Returns a function for the rows and columns of a sheet that have moved since this call. */
export function followMoves({ structuralOps }: Moves): (sheetId: SheetId) => readonly StructuralOp[] {
  const before = new Map([...structuralOps].map(([id, { length }]) => [id, length]));
  return (sheetId) => (structuralOps.get(sheetId) ?? []).slice(before.get(sheetId) ?? 0);
}

/** A table after rows and columns have moved. Undefined if nothing is left of it. */
export function tableAfter(
  shifts: readonly Shift[],
  { range: area, headerRowCount: headerRows, totalsRowCount: totalsRows = 0, columns = [] }: SheetTable,
): TableShape | undefined {
  const ofFile: TableShape = { area, headerRows, totalsRows, columns };
  return shifts.reduce<TableShape | undefined>((table, shift) => table && shiftTable(table, shift), ofFile);
}

export type LoadedScreen = Pick<WorkbookRangeResult, "cells" | "rows" | "merges" | "hyperlinks">;

/**
 * Converts the cells that were read from the file to their present places, without those in removed rows and columns.
 */
export function mapScreenToCurrent(ops: readonly StructuralOp[], screen: LoadedScreen): LoadedScreen {
  const shifts = shiftsOf(ops);
  if (shifts.length === 0) return screen;
  const rowOf = remembering((row) => indexAfter(shifts, "row", row));
  const columnOf = remembering((column) => indexAfter(shifts, "column", column));
  const moved = <Item extends { readonly row: number; readonly column: number }>(items: readonly Item[]): Item[] =>
    items.flatMap((item) => {
      const [row, column] = [rowOf(item.row), columnOf(item.column)];
      return row === undefined || column === undefined ? [] : [{ ...item, row, column }];
    });
  return {
    cells: moved(screen.cells),
    rows: screen.rows.flatMap((record) => {
      const row = rowOf(record.row);
      return row === undefined ? [] : [{ ...record, row }];
    }),
    merges: screen.merges.flatMap((merge) => {
      const [startRow, endRow] = [rowOf(merge.startRow), rowOf(merge.endRow)];
      const [startColumn, endColumn] = [columnOf(merge.startColumn), columnOf(merge.endColumn)];
      return startRow === undefined || endRow === undefined || startColumn === undefined || endColumn === undefined
        ? []
        : [{ startRow, startColumn, endRow, endColumn }];
    }),
    hyperlinks: moved(screen.hyperlinks),
  };
}

function remembering(map: (index: number) => number | undefined): (index: number) => number | undefined {
  const known = new Map<number, number | undefined>();
  return (index) => {
    if (!known.has(index)) known.set(index, map(index));
    return known.get(index);
  };
}

/** Longer ranges are converted as a whole, even if moved rows or columns have split them. */
const MAX_ONE_BY_ONE = 20_000;

export function mapRangeToCurrent(range: CellArea, ops: readonly StructuralOp[]): CellArea[] {
  const shifts = shiftsOf(ops);
  const whole = mapAreaToCurrent(ops, range);
  if (!whole) return [];
  const pieces = (axis: Axis, [first, last]: Interval, asOne: Interval): Interval[] => {
    const isTorn = shifts.some((shift) => shift.axis === axis && "before" in shift);
    if (!isTorn || last - first >= MAX_ONE_BY_ONE) return [asOne];
    const found: [number, number][] = [];
    const lines = wholeNumbers(first, last).map((line) => indexAfter(shifts, axis, line));
    for (const line of lines.filter((one) => one !== undefined).sort((a, b) => a - b)) {
      const previous = found.at(-1);
      if (previous?.[1] === line - 1) previous[1] = line;
      else found.push([line, line]);
    }
    return found;
  };
  const columns = pieces("column", [range.startColumn, range.endColumn], [whole.startColumn, whole.endColumn]);
  return pieces("row", [range.startRow, range.endRow], [whole.startRow, whole.endRow]).flatMap(([startRow, endRow]) =>
    columns.map(([startColumn, endColumn]) => ({ startRow, startColumn, endRow, endColumn })),
  );
}
