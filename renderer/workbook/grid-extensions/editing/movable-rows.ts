import type { IRange } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { type ISortRangeCommandParams, SheetsSortService, SortRangeCommand } from "@univerjs/sheets-sort";
import { areasTouch } from "../../../../shared/workbook/index.ts";
import { defineMessages } from "../../../ui-kit/index.ts";
import { isUnlikeRecords, totalsAmong } from "../../formulas/index.ts";
import { type Disposer, type GridRuntime, mergedHeadOf, wrapMethod } from "../../grid/index.ts";
import { setMessage } from "../../view/index.ts";

const t = defineMessages({
  mergedRecords: [
    "这些行中有合并单元格，不能改变顺序。请先取消合并，或只选择没有合并单元格的行。",
    "These rows can't change places, since some of their cells are merged. Unmerge them first, or select rows without any.",
  ],
  totalsAmong: [
    "这些行中有各组的汇总，不能改变顺序。请先删除汇总行，或只选择其中一组。",
    "These rows can't change places, since totals stand among them. Remove the totals first, or select a single group.",
  ],
});

/** Whether all rows have the same merged cells. Such rows can change places. */
function areMergedAlike(sheet: FWorksheet, records: IRange): boolean {
  const rowsOfColumns = new Map<string, number>();
  for (const merged of sheet.getSheet().getMergeData()) {
    if (!areasTouch(merged, records)) continue;
    if (merged.endRow > merged.startRow) return false;
    const columns = `${merged.startColumn}:${merged.endColumn}`;
    rowsOfColumns.set(columns, (rowsOfColumns.get(columns) ?? 0) + 1);
  }
  return [...rowsOfColumns.values()].every((rows) => rows === records.endRow - records.startRow + 1);
}

/**
 * Whether merged cells reach beyond the rows on one side. Moving the rows would then separate them from their content.
 */
const isCut = (merged: IRange, { startRow, endRow }: IRange) =>
  merged.startRow < startRow ? merged.endRow < endRow : merged.endRow > endRow;

function areMergesMovable({ univer }: GridRuntime, sheet: FWorksheet, rows: IRange): boolean {
  const merges = sheet.getSheet().getMergeData();
  if (merges.some((merged) => areasTouch(merged, rows) && isCut(merged, rows))) return false;
  const location = { unitId: sheet.getSheet().getUnitId(), subUnitId: sheet.getSheetId(), range: rows };
  return areMergedAlike(sheet, rows) || univer.__getInjector().get(SheetsSortService).mergeCheck(location);
}

/** Why rows can't change places. Undefined if they can. */
export function whyRowsCannotMove(runtime: GridRuntime, sheet: FWorksheet, rows: IRange): string | undefined {
  if (!areMergesMovable(runtime, sheet, rows)) return t.mergedRecords();
  return totalsAmong(runtime, sheet, rows).length > 0 ? t.totalsAmong() : undefined;
}

/**
 * Sorts whole lists below their headings, which may take several rows. If some records are merged, the grid would sort
 * only these, or nothing at all.
 */
export function sortWholeLists(runtime: GridRuntime): Disposer {
  return wrapMethod(SortRangeCommand, "handler", (own) => (accessor, params) => {
    const { unitId, subUnitId, range, hasTitle, ...rest } = params as ISortRangeCommandParams;
    const sheet = runtime.api.getWorkbook(unitId)?.getSheetBySheetId(subUnitId);
    if (!sheet) return own(accessor, params);
    const head = mergedHeadOf(sheet, range);
    let startRow = range.startRow + head.rows + (hasTitle && !head.namesColumns ? 1 : 0);
    while (hasTitle && isUnlikeRecords(sheet, range, startRow)) startRow++;
    const records = { ...range, startRow };
    const objection = whyRowsCannotMove(runtime, sheet, records);
    if (objection) {
      setMessage(objection);
      return false;
    }
    return own(accessor, { ...rest, unitId, subUnitId, range: records, hasTitle: false });
  });
}
