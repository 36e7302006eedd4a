import { INTERCEPTOR_POINT, SheetInterceptorService } from "@univerjs/sheets";
import { SheetsFilterService } from "@univerjs/sheets-filter";
import type { CellArea } from "../../../../shared/workbook/index.ts";
import type { Disposer, GridRuntime } from "../../grid/index.ts";
import { changedFilterColumns, mapAreaToCurrent, restingFilters } from "../../journal/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";

/** Whether a row belongs to the records below the header, which can be filtered. */
const isRecord = ({ startRow, endRow }: Pick<CellArea, "startRow" | "endRow">, row: number) =>
  row > startRow && row <= endRow;

/**
 * Tells the grid which rows are hidden by any filter, so that fills, pastes, formats and subtotals skip them. The grid
 * has only one filter for each sheet, but a file has one for each table, too.
 */
export function reportFilteredRows({ univer }: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const injector = univer.__getInjector();
  const filters = injector.get(SheetsFilterService);

  function isUnderFilter(unitId: string, sheetId: string, row: number): boolean {
    const state = lazyWorkbookRef.current;
    const stored = state?.file.sheets.find(({ id }) => id === sheetId);
    const shown = filters.getFilterModel(unitId, sheetId);
    // The grid's filter may not know the hidden rows of a long list until all of it is loaded. The file knows them, as
    // long as the filter is still the file's.
    const isAsFiled = state && changedFilterColumns(state.editJournal, sheetId).size === 0;
    const isOn = shown && (shown.getAllFilterColumns().length > 0 || (isAsFiled && stored?.filterColumns?.length));
    if (isOn && isRecord(shown.getRange(), row)) return true;
    if (!state) return false;
    const { structuralOps, tableAdds } = state.editJournal;
    const ops = structuralOps.get(sheetId) ?? [];
    const resting = restingFilters(state.editJournal, sheetId);
    const isAsked = (name = "", inFile = 0) => (resting.get(name)?.size ?? inFile) > 0;
    return (
      (stored?.tables ?? []).some(({ name, range, filterColumns }) => {
        const area = isAsked(name, filterColumns?.length) ? mapAreaToCurrent(ops, range) : undefined;
        return area !== undefined && isRecord(area, row);
      }) || tableAdds.some((table) => table.sheetId === sheetId && isAsked(table.name) && isRecord(table.area, row))
    );
  }

  const interceptor = injector.get(SheetInterceptorService).intercept(INTERCEPTOR_POINT.ROW_FILTERED, {
    // This has to run before the grid's own interceptor, which doesn't call the next one.
    priority: 1,
    handler: (filtered, { unitId, subUnitId, row, worksheet }, next) =>
      next(filtered || (!worksheet.getRowRawVisible(row) && isUnderFilter(unitId, subUnitId, row))),
  });
  return () => interceptor.dispose();
}
