/**
 * Sorts a long list in slices: first the order of its rows is computed, and then the columns are reordered one by one.
 */
import { BooleanNumber, type ICellData, type IRange, type Nullable, type Worksheet } from "@univerjs/core";
import { ReorderRangeMutation, SetWorksheetRowAutoHeightMutation } from "@univerjs/sheets";
import { type ISortRangeCommandParams, SheetsSortService, SortRangeCommand } from "@univerjs/sheets-sort";
import { wholeNumbers } from "../../../../shared/index.ts";
import { areaContains, areasTouch, cellCountOf } from "../../../../shared/workbook/index.ts";
import { cellsWithFormulas } from "../../formulas/index.ts";
import { type Disposer, type GridRuntime, MANY_CELLS, wrapMethod } from "../../grid/index.ts";
import { isSheetProtected } from "../../protection/index.ts";
import { doLongWork, type LongWork, runWorkbookTask, type ViewContext } from "../../view/index.ts";
import { worksheetAt } from "../worksheet-at.ts";
import { changeInSlices, type Slice } from "./slices.ts";
import { FORMULAS_AT_ONCE, formulasInOrder } from "./sorted-formulas.ts";
import { t } from "./texts.ts";

const ROWS_AT_ONCE = 1000;
/** The share of the time for computing the order. */
const ORDER_SHARE = 0.4;
const CELLS_AT_ONCE = 100_000;
/** The share of the time for reordering formulas. */
const FORMULA_SHARE = 0.5;

interface Row {
  readonly row: number;
  readonly keys: readonly Nullable<ICellData>[];
}

/** A stable merge sort in slices. */
export function* mergeSort<Item>(items: readonly Item[], compare: (a: Item, b: Item) => number): LongWork<Item[]> {
  let runs: Item[][] = [];
  for (let at = 0; at < items.length; at += ROWS_AT_ONCE) {
    runs.push(items.slice(at, at + ROWS_AT_ONCE).sort(compare));
    yield 0;
  }
  const rounds = Math.ceil(Math.log2(Math.max(2, runs.length)));
  for (let round = 1; runs.length > 1; round++) {
    const merged: Item[][] = [];
    for (let at = 0; at < runs.length; at += 2) {
      merged.push(yield* merge(runs[at] ?? [], runs[at + 1] ?? [], compare, round / rounds));
    }
    runs = merged;
  }
  return runs[0] ?? [];
}

function* merge<Item>(
  one: readonly Item[],
  other: readonly Item[],
  compare: (a: Item, b: Item) => number,
  done: number,
): LongWork<Item[]> {
  const merged: Item[] = [];
  let [first, second] = [0, 0];
  while (first < one.length && second < other.length) {
    const [a, b] = [one[first] as Item, other[second] as Item];
    if (compare(a, b) <= 0) {
      merged.push(a);
      first++;
    } else {
      merged.push(b);
      second++;
    }
    if (merged.length % ROWS_AT_ONCE === 0) yield done;
  }
  for (; first < one.length; first++) merged.push(one[first] as Item);
  for (; second < other.length; second++) merged.push(other[second] as Item);
  return merged;
}

type Target = Pick<ISortRangeCommandParams, "unitId" | "subUnitId">;

/** A permutation of rows, in arrays, since objects with so many numeric keys are slow. */
interface Order {
  /** For each row, the row whose cells it gets. */
  readonly order: number[];
  /** The inverse: for each row, the row to which its cells go. */
  readonly back: number[];
}

/** The order that moves the rows of `sorted` to the places of `rows`. */
function* orderOf({ endRow }: IRange, rows: readonly number[], sorted: readonly Row[]): LongWork<number[]> {
  const order = new Array<number>(endRow + 1);
  for (const [at, row] of rows.entries()) {
    order[row] = sorted[at]?.row ?? row;
    if (at % ROWS_AT_ONCE === 0) yield ORDER_SHARE;
  }
  return order;
}

/**
 * Splits an order into steps of a limited number of rows, each of which is a permutation itself. A permutation consists
 * of cycles. If a cycle is cut, the cells of its first row are kept in place of the missing ones, and move on in the
 * next step.
 */
export function* stepsOf(order: readonly number[], rowsAtOnce: number): LongWork<readonly Order[]> {
  const steps: Order[] = [];
  const isPlaced = new Uint8Array(order.length);
  let count = rowsAtOnce;
  function put(row: number, before: number): void {
    if (count >= rowsAtOnce) {
      steps.push({ order: new Array<number>(order.length), back: new Array<number>(order.length) });
      count = 0;
    }
    const step = steps.at(-1);
    if (!step) return;
    step.order[row] = before;
    step.back[before] = row;
    count++;
  }
  let visited = 0;
  for (const first of order.keys()) {
    let waiting = first;
    for (let row = first; !isPlaced[row]; ) {
      isPlaced[row] = 1;
      if (++visited % ROWS_AT_ONCE === 0) yield ORDER_SHARE;
      const before = order[row] ?? row;
      if (before === first) {
        if (row !== first) put(row, waiting);
        break;
      }
      if (count === rowsAtOnce - 1) {
        put(row, waiting);
        waiting = row;
      }
      put(row, before);
      row = before;
    }
  }
  return steps;
}

function* columnsInOrder(
  runtime: GridRuntime,
  target: Target,
  sheet: Worksheet,
  range: IRange,
  order: readonly number[],
  steps: readonly Order[],
): Generator<Slice> {
  const columnsOfFormulas = new Set<number>();
  cellsWithFormulas(runtime, sheet).forValue((row, column) => {
    if (areaContains(range, row, column)) columnsOfFormulas.add(column);
  });
  const all = wholeNumbers(range.startColumn, range.endColumn);
  const withFormulas = all.filter((column) => columnsOfFormulas.has(column));
  const slicesOfFormulas = withFormulas.length * Math.ceil((range.endRow - range.startRow + 1) / FORMULAS_AT_ONCE);
  const shareOfFormulas = withFormulas.length > 0 ? FORMULA_SHARE : 0;
  let slices = 0;
  // Formulas are moved first, while their cells still have the results of their rows.
  for (const change of formulasInOrder(runtime, target, sheet, range, withFormulas, order))
    yield { ...change, done: ORDER_SHARE + (slices++ / slicesOfFormulas) * shareOfFormulas };
  const done = ORDER_SHARE + shareOfFormulas;
  const columnsAtOnce = Math.max(1, Math.floor(CELLS_AT_ONCE / (range.endRow - range.startRow + 1)));
  for (let column = range.startColumn; column <= range.endColumn; column++) {
    if (withFormulas.includes(column)) continue;
    const startColumn = column;
    while (column < range.endColumn && column - startColumn + 1 < columnsAtOnce && !withFormulas.includes(column + 1))
      column++;
    const reorder = (by: readonly number[]) => ({
      id: ReorderRangeMutation.id,
      params: { ...target, range: { ...range, startColumn, endColumn: column }, order: by, sorted: range },
    });
    for (const [at, step] of steps.entries()) {
      const share = (startColumn - range.startColumn + at / steps.length) / all.length;
      yield { redo: reorder(step.order), undo: reorder(step.back), done: done + share * (1 - done) };
    }
  }
}

/** Moves the automatic heights of rows along with their cells. */
function* heightsInOrder(target: Target, sheet: Worksheet, order: readonly number[]): Generator<Slice> {
  const [lines, { defaultRowHeight }] = [sheet.getRowManager(), sheet.getConfig()];
  const fittedHeight = (row: number) => lines.getRow(row)?.ah ?? defaultRowHeight;
  const changed = order.flatMap((before, row) =>
    lines.getRow(row)?.ia === BooleanNumber.FALSE || fittedHeight(before) === fittedHeight(row)
      ? []
      : [{ row, before }],
  );
  if (changed.length === 0) return;
  const heights = (from: "row" | "before") => ({
    id: SetWorksheetRowAutoHeightMutation.id,
    params: {
      ...target,
      rowsAutoHeightInfo: changed.map((one) => ({ row: one.row, autoHeight: fittedHeight(one[from]) })),
    },
  });
  yield { redo: heights("before"), undo: heights("row"), done: 1 };
}

export function installLongSort(runtime: GridRuntime, view: ViewContext): Disposer {
  const injector = runtime.univer.__getInjector();

  function* sort(sheet: Worksheet, params: ISortRangeCommandParams): LongWork<boolean> {
    const { unitId, subUnitId, range, orderRules, hasTitle } = params;
    const comparers = injector.get(SheetsSortService).getAllCompareFns();
    function compare(a: Row, b: Row): number {
      for (const [at, { type }] of orderRules.entries()) {
        for (const comparer of comparers) {
          const order = comparer(type, a.keys[at], b.keys[at]);
          if (order) return order;
          if (order === 0) break;
        }
      }
      return 0;
    }
    const rows: number[] = [];
    const list: Row[] = [];
    for (let row = range.startRow + (hasTitle ? 1 : 0); row <= range.endRow; row++) {
      if (row % ROWS_AT_ONCE === 0) yield 0;
      if (sheet.getRowFiltered(row) || !sheet.getRowRawVisible(row)) continue;
      rows.push(row);
      list.push({ row, keys: orderRules.map(({ colIndex }) => sheet.getCellRaw(row, colIndex)) });
    }
    const sorting = mergeSort(list, compare);
    let step = sorting.next();
    for (; !step.done; step = sorting.next()) yield step.value * ORDER_SHARE;
    const order = yield* orderOf(range, rows, step.value);
    const steps = yield* stepsOf(order, CELLS_AT_ONCE);
    const target = { unitId, subUnitId };
    const slices = function* () {
      yield* columnsInOrder(runtime, target, sheet, range, order, steps);
      yield* heightsInOrder(target, sheet, order);
    };
    return yield* changeInSlices(runtime, unitId, slices());
  }

  return wrapMethod(SortRangeCommand, "handler", (own) => (accessor, params) => {
    const { unitId, subUnitId, range } = params as ISortRangeCommandParams;
    const sheet = worksheetAt(runtime, unitId, subUnitId);
    const state = view.lazyWorkbookRef.current;
    if (!sheet || cellCountOf(range) <= MANY_CELLS) return own(accessor, params);
    const hasLinks = [state?.hyperlinkTargets, state?.editJournal.hyperlinks].some(
      (links) => links?.get(subUnitId)?.size,
    );
    const hasMore =
      hasLinks ||
      (state && isSheetProtected(state, subUnitId)) ||
      sheet.getMergeData().some((merged) => areasTouch(merged, range));
    // The grid can move links and merged cells, and checks protection. It does that in one go.
    if (hasMore) return own(accessor, params);
    return runWorkbookTask(view, async () => {
      const work = sort(sheet, params as ISortRangeCommandParams);
      return (await doLongWork(t.sorting(), work)) === true;
    });
  });
}
