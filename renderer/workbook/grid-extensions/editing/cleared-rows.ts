import { type IRange, IUniverInstanceService, Rectangle, type Worksheet } from "@univerjs/core";
import {
  ClearSelectionContentCommand,
  getSheetCommandTarget,
  SheetInterceptorService,
  SheetsSelectionsService,
} from "@univerjs/sheets";
import { type Disposer, wrapMethod } from "../../grid/index.ts";

/** The rows of a range in which there is anything to clear. */
function filledRows(sheet: Worksheet, { startRow, endRow, startColumn, endColumn, ...range }: IRange): IRange[] {
  const cells = sheet.getCellMatrix();
  const isFilled = (row: number) =>
    Object.entries(cells.getRow(row) ?? {}).some(([column, cell]) => {
      const isInRange = Number(column) >= startColumn && Number(column) <= endColumn;
      return isInRange && !!cell && ((cell.v ?? "") !== "" || !!cell.f || !!cell.si || !!cell.p);
    });
  const runs: IRange[] = [];
  for (let row = startRow; row <= endRow; row++) {
    if (!isFilled(row)) continue;
    const last = runs.at(-1);
    if (last?.endRow === row - 1) last.endRow = row;
    else runs.push({ ...range, startRow: row, endRow: row, startColumn, endColumn });
  }
  return runs;
}

/**
 * Keeps the heights of empty rows when people press Delete there. The grid would fit each row to its content, so a row
 * that was inserted among higher ones would lose the height that it took from them.
 */
export function keepEmptyRowHeights(): Disposer {
  return wrapMethod(ClearSelectionContentCommand, "handler", (clear) => (accessor, params) => {
    const sheet = getSheetCommandTarget(accessor.get(IUniverInstanceService), params ?? {})?.worksheet;
    const marked = accessor.get(SheetsSelectionsService).getCurrentSelections();
    const ranges: readonly IRange[] = params?.ranges ?? marked.map(({ range }) => range);
    if (!sheet) return clear(accessor, params);
    const filled = ranges.flatMap((range) => filledRows(sheet, range));
    const within = (parts: readonly IRange[] = []) =>
      parts.flatMap((part) => filled.flatMap((run) => Rectangle.getIntersects(part, run) ?? []));
    const restore = wrapMethod(
      accessor.get(SheetInterceptorService),
      "generateMutationsOfAutoHeight",
      (generate) => (info) =>
        generate({
          ...info,
          ranges: within(info.ranges),
          autoHeightRanges: within(info.autoHeightRanges),
          lazyAutoHeightRanges: within(info.lazyAutoHeightRanges),
        }),
    );
    try {
      return clear(accessor, params);
    } finally {
      restore();
    }
  });
}
