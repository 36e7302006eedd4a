import type { IRange } from "@univerjs/core";
import { SheetsFilterService } from "@univerjs/sheets-filter";
import { ISheetClipboardService } from "@univerjs/sheets-ui";
import type { Disposer, GridRuntime } from "../../grid/index.ts";
import { worksheetAt } from "../worksheet-at.ts";

/** Files only say that a row is hidden, and not that a filter hid it. Within a filter's range that is why. */
export function filteredOutRows(
  runtime: GridRuntime,
  unitId: string,
  sheetId: string,
  { startRow, endRow }: Pick<IRange, "startRow" | "endRow">,
): number[] {
  const filter = runtime.univer.__getInjector().get(SheetsFilterService).getFilterModel(unitId, sheetId)?.getRange();
  const sheet = worksheetAt(runtime, unitId, sheetId);
  if (!filter || !sheet) return [];
  const rows: number[] = [];
  const last = Math.min(endRow, filter.endRow);
  for (let row = Math.max(startRow, filter.startRow); row <= last; row++)
    if (sheet.getRowFiltered(row) || !sheet.getRowRawVisible(row)) rows.push(row);
  return rows;
}

/** They are left out of a copy. */
export function installFilteredCopyHook(runtime: GridRuntime): Disposer {
  const injector = runtime.univer.__getInjector();
  const hook = injector.get(ISheetClipboardService).addClipboardHook({
    id: "quorvel-filtered-copy",
    getFilteredOutRows: (unitId: string, sheetId: string, range: IRange) =>
      filteredOutRows(runtime, unitId, sheetId, range),
  });
  return () => hook.dispose();
}
