/** Sorting a long list, slice by slice. */
import type { ICellData, Nullable, Worksheet } from "@univerjs/core";
import { type ISortRangeCommandParams, SheetsSortService, SortRangeCommand } from "@univerjs/sheets-sort";
import { areasTouch, cellCountOf } from "../../../../shared/workbook/index.ts";
import { type Disposer, type GridRuntime, MANY_CELLS, wrapMethod } from "../../grid/index.ts";
import { isSheetProtected } from "../../protection/index.ts";
import { doLongWork, type LongWork, runWorkbookTask, type ViewContext } from "../../view/index.ts";
import { worksheetAt } from "../worksheet-at.ts";
import { t } from "./messages.ts";
import { putCells } from "./put-cells.ts";

const ROWS_AT_ONCE = 1000;
/** How much of the time it takes to find the order. */
const SHARE_OF_ORDER = 0.3;

interface Row {
  readonly keys: readonly Nullable<ICellData>[];
  readonly cells: readonly Nullable<ICellData>[];
}

/** Rows that compare as equal stay in their order. */
export function* inOrder<Item>(items: readonly Item[], compare: (a: Item, b: Item) => number): LongWork<Item[]> {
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

const countTo = (first: number, last: number) => Array.from({ length: last - first + 1 }, (_, at) => first + at);

function hasFormulas(sheet: Worksheet, rows: readonly number[], columns: readonly number[]): boolean {
  return rows.some((row) =>
    columns.some((column) => {
      const cell = sheet.getCellRaw(row, column);
      return Boolean(cell?.f || cell?.si);
    }),
  );
}

export function installLongSort(runtime: GridRuntime, view: ViewContext): Disposer {
  const injector = runtime.univer.__getInjector();

  function* sort(sheet: Worksheet, params: ISortRangeCommandParams, rows: number[], cols: number[]): LongWork<true> {
    const { unitId, subUnitId, orderRules } = params;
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
    const list: Row[] = [];
    for (const row of rows) {
      list.push({
        keys: orderRules.map(({ colIndex }) => sheet.getCellRaw(row, colIndex)),
        cells: cols.map((column) => sheet.getCellRaw(row, column)),
      });
      if (list.length % ROWS_AT_ONCE === 0) yield 0;
    }
    const ordering = inOrder(list, compare);
    let step = ordering.next();
    for (; !step.done; step = ordering.next()) yield step.value * SHARE_OF_ORDER;
    const sorted = step.value;
    const putting = putCells(runtime, {
      unitId,
      subUnitId,
      range: { rows, cols },
      cellAt: (at, across) => sorted[at]?.cells[across],
    });
    return yield* putting;
  }

  return wrapMethod(SortRangeCommand, "handler", (own) => (accessor, params) => {
    const { unitId, subUnitId, range, hasTitle } = params as ISortRangeCommandParams;
    const sheet = worksheetAt(runtime, unitId, subUnitId);
    const state = view.lazyWorkbookRef.current;
    if (!sheet || cellCountOf(range) <= MANY_CELLS) return own(accessor, params);
    const rows = countTo(range.startRow + (hasTitle ? 1 : 0), range.endRow).filter(
      (row) => !sheet.getRowFiltered(row) && sheet.getRowRawVisible(row),
    );
    const cols = countTo(range.startColumn, range.endColumn);
    const hasLinks = [state?.hyperlinkTargets, state?.editJournal.hyperlinks].some(
      (links) => links?.get(subUnitId)?.size,
    );
    const hasMore =
      hasLinks ||
      (state && isSheetProtected(state, subUnitId)) ||
      sheet.getMergeData().some((merged) => areasTouch(merged, range)) ||
      hasFormulas(sheet, rows, cols);
    // These know how to move, and the grid moves them at one go.
    if (hasMore) return own(accessor, params);
    return runWorkbookTask(view, async () => {
      const work = sort(sheet, params as ISortRangeCommandParams, rows, cols);
      return (await doLongWork(t.sorting(), work)) === true;
    });
  });
}
