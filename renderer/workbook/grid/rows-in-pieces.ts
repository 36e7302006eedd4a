/**
 * Removes and inserts rows in several places with one mutation, such as the visible records of a filtered list. The
 * grid can only handle adjacent rows. For a long list, it would need thousands of changes, and adjust everything on the
 * sheet after each.
 */
import {
  BooleanNumber,
  type IAccessor,
  type ICellData,
  type IMutationInfo,
  type IObjectMatrixPrimitiveType,
  type IRange,
  type IRowData,
  IUniverInstanceService,
  type Nullable,
  type Worksheet,
} from "@univerjs/core";
import {
  type IInsertRowMutationParams,
  InsertRowByRangeCommand,
  InsertRowMutation,
  type IRemoveRowsMutationParams,
  RemoveRowByRangeCommand,
  RemoveRowMutation,
} from "@univerjs/sheets";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { type Splice, shiftIndex, spliceOf } from "../../../xlsx-runtime/formulas/index.ts";
import { targetOf } from "./mutations.ts";
import type { GridRuntime } from "./runtime.ts";
import { type WholeCells, writeWholeCells } from "./whole-cells.ts";

/**
 * The range of rows to insert. Additional parameters are part of the range, since the grid only passes on its own
 * ones.
 */
export interface NewRows extends IRange {
  /**
   * Whether the rows begin a list. They then take their formats from the records below, and otherwise from the row
   * above.
   */
  readonly startsList?: boolean;
}

export interface RowsChange {
  /**
   * For several pieces, a range that ends with the last one and has as many rows as all of them together. For
   * everything below, this has the same effect, so most code doesn't need to handle pieces.
   */
  readonly range: IRange;
  /** The pieces in ascending order, with the row numbers when all of them exist. Undefined for adjacent rows. */
  readonly ranges?: readonly IRange[];
}

/** The shift of all other rows by a change. */
export function rowsShift({ range, ranges = [range] }: RowsChange, kind: "insert" | "remove"): Splice {
  return spliceOf(
    "row",
    ranges.map(({ startRow, endRow }) => [startRow, endRow] as const),
    kind,
  );
}

export function* rowsOf({ range, ranges = [range] }: RowsChange): Generator<number> {
  for (const { startRow, endRow } of ranges) for (let row = startRow; row <= endRow; row++) yield row;
}

/** For inserted rows, the row before which each piece is inserted, numbered without any of them. */
export function placesOf({ range, ranges = [range] }: RowsChange): number[] {
  let count = 0;
  return ranges.map(({ startRow, endRow }) => {
    const place = startRow - count;
    count += endRow - startRow + 1;
    return place;
  });
}

/** Moves the entries of a record by row. */
export function shiftRows<Row>(rows: Record<number, Row>, shift: Splice): void {
  const moving = Object.keys(rows)
    .map(Number)
    .filter((row) => row >= shift.start);
  // The rows are moved in this order so that each target is already free.
  if (shift.delta > 0) moving.reverse();
  for (const row of moving) {
    const value = rows[row];
    delete rows[row];
    const to = shiftIndex(row, shift);
    if (to !== undefined && value !== undefined) rows[to] = value;
  }
}

interface OnSheet {
  readonly unitId: string;
  readonly subUnitId: string;
}

function changeOf(ranges: readonly IRange[]): RowsChange | undefined {
  const [first, last] = [ranges[0], ranges.at(-1)];
  if (!first || !last) return undefined;
  const count = ranges.reduce((sum, { startRow, endRow }) => sum + endRow - startRow + 1, 0);
  return ranges.length === 1 ? { range: first } : { range: { ...last, startRow: last.endRow - count + 1 }, ranges };
}

/** The mutation that removes rows, and those that restore them with all their contents. */
export function removalOfRows(target: OnSheet, sheet: Worksheet, ranges: readonly IRange[]) {
  const change = changeOf(ranges);
  if (!change) return undefined;
  // Unless they are listed, the grid takes rows that a filter hides for ones that stay.
  const rows = [...rowsOf(change)].some((row) => sheet.getRowFiltered(row)) ? { ...change, ranges } : change;
  const [lines, formats] = [sheet.getCellMatrix().getMatrix(), sheet.getRowManager().getRowData()];
  const cells: WholeCells = {};
  const rowInfo: Record<number, Partial<IRowData>> = {};
  let at = 0;
  for (const row of rowsOf(rows)) {
    const [line, format] = [lines[row], formats[row]];
    if (line) cells[row] = line as Record<number, Nullable<ICellData>>;
    if (format) rowInfo[at] = format;
    at++;
  }
  const removal: IMutationInfo<object> = { id: RemoveRowMutation.id, params: { ...target, ...rows } };
  const insertion: IMutationInfo<object> = { id: InsertRowMutation.id, params: { ...target, ...rows, rowInfo } };
  return { removal, back: [insertion, writeWholeCells(target, cells)], listed: rows.ranges };
}

/**
 * The height for rows that are inserted below another one. They only take over a height that people have set, since
 * others follow from the contents of their row.
 */
export function heightBelow(sheet: Worksheet, above: number): number {
  const row = sheet.getRowManager().getRow(above);
  return (row?.ia === BooleanNumber.FALSE && row.h) || sheet.getConfig().defaultRowHeight;
}

/** The mutations that insert rows with the formats of the rows above, and the one that removes them again. */
export function insertionOfRows(target: OnSheet, sheet: Worksheet, ranges: readonly IRange[]) {
  const rows = changeOf(ranges);
  if (!rows) return undefined;
  const lines = sheet.getCellMatrix().getMatrix();
  const usualHeight = sheet.getConfig().defaultRowHeight;
  const cells: WholeCells = {};
  const rowInfo: Record<number, Partial<IRowData>> = {};
  const places = placesOf(rows);
  let at = 0;
  for (const [piece, { startRow, endRow }] of ranges.entries()) {
    const above = (places[piece] ?? 0) - 1;
    const looks = Object.entries(lines[above] ?? {}).flatMap(([column, cell]) =>
      cell?.s ? [[Number(column), { s: cell.s }] as const] : [],
    );
    const height = heightBelow(sheet, above);
    for (let row = startRow; row <= endRow; row++) {
      if (looks.length > 0) cells[row] = Object.fromEntries(looks);
      if (height !== usualHeight) rowInfo[at] = { h: height, hd: BooleanNumber.FALSE };
      at++;
    }
  }
  const insertion: IMutationInfo<object> = { id: InsertRowMutation.id, params: { ...target, ...rows, rowInfo } };
  const removal: IMutationInfo<object> = { id: RemoveRowMutation.id, params: { ...target, ...rows } };
  return { insertion: [insertion, writeWholeCells(target, cells)], removal };
}

/** Joins adjacent rows to pieces. */
function piecesOf(sheet: FWorksheet, rows: readonly number[]): IRange[] {
  const pieces: IRange[] = [];
  for (const row of [...rows].sort((a, b) => a - b)) {
    const last = pieces.at(-1);
    if (last?.endRow === row - 1) last.endRow = row;
    else pieces.push({ startRow: row, endRow: row, startColumn: 0, endColumn: sheet.getMaxColumns() - 1 });
  }
  return pieces;
}

function runOnPieces(
  runtime: GridRuntime,
  id: string,
  sheet: FWorksheet,
  rows: readonly number[],
  given?: object,
): void {
  const ranges = piecesOf(sheet, rows);
  const [first, last] = [ranges[0], ranges.at(-1)];
  if (!first || !last) return;
  const range = { ...first, endRow: last.endRow };
  runtime.api.syncExecuteCommand(id, { ...targetOf(sheet), range, ranges, ...given });
}

/** Inserts rows with their contents as one undo step. `rows` are their numbers after the insertion. */
export function insertRowsAt(
  runtime: GridRuntime,
  sheet: FWorksheet,
  rows: readonly number[],
  cellValue?: IObjectMatrixPrimitiveType<ICellData>,
): void {
  runOnPieces(runtime, InsertRowByRangeCommand.id, sheet, rows, { cellValue });
}

export function deleteRowsAt(runtime: GridRuntime, sheet: FWorksheet, rows: readonly number[]): void {
  runOnPieces(runtime, RemoveRowByRangeCommand.id, sheet, rows);
}

const sheetOf = (accessor: IAccessor, { unitId, subUnitId }: OnSheet) =>
  accessor.get(IUniverInstanceService).getUniverSheetInstance(unitId)?.getSheetBySheetId(subUnitId);

function removeRows(accessor: IAccessor, params: IRemoveRowsMutationParams & RowsChange): boolean {
  const sheet = sheetOf(accessor, params);
  if (!sheet) return false;
  const shift = rowsShift(params, "remove");
  for (const rows of [sheet.getRowManager().getRowData(), sheet.getCellMatrix().getMatrix()]) shiftRows(rows, shift);
  sheet.setRowCount(sheet.getRowCount() + shift.delta);
  return true;
}

function insertRows(accessor: IAccessor, params: IInsertRowMutationParams & RowsChange): boolean {
  const sheet = sheetOf(accessor, params);
  if (!sheet) return false;
  const shift = rowsShift(params, "insert");
  const formats = sheet.getRowManager().getRowData();
  for (const rows of [formats, sheet.getCellMatrix().getMatrix()]) shiftRows(rows, shift);
  let at = 0;
  for (const row of rowsOf(params)) {
    const format = params.rowInfo?.[at++];
    if (format && Object.keys(format).length > 0) formats[row] = { ...format };
  }
  sheet.setRowCount(sheet.getRowCount() + shift.delta);
  return true;
}

let isPatched = false;

/** Extends the grid's own mutations by pieces, so that all listeners are also called for these changes. */
export function patchRowChanges(): void {
  // This runs only once, since other patches may already wrap the changed methods.
  if (isPatched) return;
  isPatched = true;
  RemoveRowMutation.handler = removeRows;
  InsertRowMutation.handler = insertRows;
}
