/**
 * Writes many cells at once. The grid merges changes into each cell, and compares formats by their contents, which
 * takes seconds for a long list. Here, cells are replaced completely, and null empties one.
 */
import {
  type IAccessor,
  type ICellData,
  ICommandService,
  type IMutationInfo,
  type IRange,
  IUniverInstanceService,
  type Nullable,
} from "@univerjs/core";
import {
  type IMoveRangeMutationParams,
  type IReorderRangeMutationParams,
  type ISetRangeValuesMutationParams,
  MoveRangeMutation,
  ReorderRangeMutation,
  SetRangeValuesMutation,
} from "@univerjs/sheets";
import { plainTextOf } from "./cell-value.ts";
import { type Disposer, inReverse, wrapMethod } from "./patches.ts";
import type { GridRuntime } from "./runtime.ts";

/** Cells by row and column. */
export type WholeCells = Record<number, Record<number, Nullable<ICellData>>>;

interface OnSheet {
  readonly unitId: string;
  readonly subUnitId: string;
}

interface WholeCellsParams extends OnSheet, Partial<OfSort> {
  readonly cellValue: WholeCells;
  readonly replaces: true;
}

/** A mark for mutations that belong to a sort, with the sorted area. */
interface OfSort {
  readonly sorted: IRange;
}

export function sortedAreaOf(params: object): IRange | undefined {
  return (params as Partial<OfSort>).sorted;
}

export function replacesCells(params: object): boolean {
  return "replaces" in params && params.replaces === true;
}

/** Copies a cell, since the grid changes its cells in place, and the original may be needed for a redo. */
const copyOf = (cell: ICellData): ICellData => ({ ...cell, ...(cell.p && { p: structuredClone(cell.p) }) });

/**
 * The mutation that writes the cells, and its undo. It must run immediately, since the undo has the grid's present
 * cells, which may change.
 */
export function wholeCellsChange(
  runtime: GridRuntime,
  target: OnSheet,
  cellValue: WholeCells,
  ofSort?: OfSort,
): { readonly redo: IMutationInfo<object>; readonly undo: IMutationInfo<object> } {
  const sheet = runtime.univer
    .__getInjector()
    .get(IUniverInstanceService)
    .getUniverSheetInstance(target.unitId)
    ?.getSheetBySheetId(target.subUnitId);
  const matrix = sheet?.getCellMatrix();
  const before: WholeCells = {};
  for (const [row, cells] of Object.entries(cellValue)) {
    const line: Record<number, Nullable<ICellData>> = {};
    for (const column of Object.keys(cells)) {
      const cell = matrix?.getValue(Number(row), Number(column));
      // The cells are copied, since the engine writes formulas into them just before the change.
      line[Number(column)] = cell ? copyOf(cell) : null;
    }
    before[Number(row)] = line;
  }
  return { redo: writeWholeCells(target, cellValue, ofSort), undo: writeWholeCells(target, before, ofSort) };
}

export function writeWholeCells(target: OnSheet, cellValue: WholeCells, ofSort?: OfSort): IMutationInfo<object> {
  const params: WholeCellsParams = { ...target, cellValue, replaces: true, ...ofSort };
  return { id: SetRangeValuesMutation.id, params };
}

export function runMutation({ univer }: GridRuntime, { id, params }: IMutationInfo): boolean {
  return univer.__getInjector().get(ICommandService).syncExecuteCommand(id, params);
}

function matrixOf(accessor: IAccessor, { unitId, subUnitId }: OnSheet) {
  return accessor
    .get(IUniverInstanceService)
    .getUniverSheetInstance(unitId)
    ?.getSheetBySheetId(subUnitId)
    ?.getCellMatrix();
}

interface ReorderedRows extends Pick<IRange, "startRow" | "endRow"> {
  readonly rows: readonly number[];
}

/** The last results, since a long list is sorted column by column in the same order. */
const latestRows = new WeakMap<object, ReorderedRows>();

/** The rows that get the cells of other rows. */
export function reorderedRows({
  range: { startRow, endRow },
  order,
}: Pick<IReorderRangeMutationParams, "range" | "order">): readonly number[] {
  const known = latestRows.get(order);
  if (known?.startRow === startRow && known.endRow === endRow) return known.rows;
  const rows: number[] = [];
  for (let row = startRow; row <= endRow; row++) {
    const before = order[row];
    if (before !== undefined && before !== row) rows.push(row);
  }
  latestRows.set(order, { startRow, endRow, rows });
  return rows;
}

function copiesOf({ value, ...target }: IMoveRangeMutationParams["from"]): IMoveRangeMutationParams["from"] {
  const copies: WholeCells = {};
  for (const [row, cells] of Object.entries(value)) {
    const line: Record<number, Nullable<ICellData>> = {};
    for (const [column, cell] of Object.entries(cells as Record<number, Nullable<ICellData>>))
      line[Number(column)] = cell ? copyOf(cell) : null;
    copies[Number(row)] = line;
  }
  return { ...target, value: copies };
}

/**
 * Removes the text with several formats from cells that get other contents. The grid would go on showing it, while
 * formulas read the new value. The change itself is completed, so that it is also recorded.
 */
function removeFormerTexts(accessor: IAccessor, params: ISetRangeValuesMutationParams): void {
  const lines = matrixOf(accessor, params)?.getMatrix();
  for (const [row, cells] of Object.entries(params.cellValue ?? {}))
    for (const [column, cell] of Object.entries(cells as Record<number, Nullable<ICellData>>)) {
      const text = cell && (cell.p === undefined ? lines?.[Number(row)]?.[Number(column)]?.p : cell.p);
      if (!text) continue;
      const { f, si, v } = cell;
      const isOther =
        f || si || (v !== undefined && v !== null && String(v).replace(/\r\n?/g, "\n") !== plainTextOf(text));
      if (isOther) cell.p = null;
    }
}

/** Extends the grid's own mutations, so that all listeners are also called for these changes. */
export function installWholeCells(): Disposer {
  return inReverse([
    wrapMethod(SetRangeValuesMutation, "handler", (own) => (accessor, params: ISetRangeValuesMutationParams) => {
      if (!replacesCells(params)) {
        removeFormerTexts(accessor, params);
        return own(accessor, params);
      }
      const matrix = matrixOf(accessor, params);
      if (!matrix) return false;
      for (const [row, cells] of Object.entries(params.cellValue ?? {})) {
        for (const [column, cell] of Object.entries(cells as Record<number, Nullable<ICellData>>)) {
          if (cell) matrix.setValue(Number(row), Number(column), copyOf(cell));
          else matrix.realDeleteValue(Number(row), Number(column));
        }
      }
      return true;
    }),
    // The cells only change places, so they don't have to be copied.
    wrapMethod(ReorderRangeMutation, "handler", () => (accessor, params: IReorderRangeMutationParams) => {
      const matrix = matrixOf(accessor, params);
      if (!matrix) return false;
      const { range, order } = params;
      const rows = reorderedRows(params);
      const lines = matrix.getMatrix();
      for (let column = range.startColumn; column <= range.endColumn; column++) {
        // The cells are read in ascending order first, which is faster than reading the rows of a long list in random
        // order.
        const cells = new Array<Nullable<ICellData>>(range.endRow + 1);
        for (const row of rows) cells[row] = lines[row]?.[column];
        for (const row of rows) {
          const cell = cells[order[row] ?? row];
          // Cells with formulas are copied, since the grid keeps them for the undo, and changes them in place.
          if (cell) matrix.setValue(row, column, cell.f || cell.si ? copyOf(cell) : cell);
          else matrix.realDeleteValue(row, column);
        }
      }
      return true;
    }),
    // Moved cells are copied, or a later change of the cell would also change what undo and redo write.
    wrapMethod(MoveRangeMutation, "handler", (own) => (accessor, params: IMoveRangeMutationParams) => {
      return own(accessor, { ...params, from: copiesOf(params.from), to: copiesOf(params.to) });
    }),
  ]);
}
