/** What a file's filter asks, and the rows that it hides. */
import { BooleanNumber, ColorKit } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { type IFilterColumn, SheetsFilterService } from "@univerjs/sheets-filter";
import type { FilterColumn } from "../../../../shared/workbook/index.ts";
import { type GridRuntime, whileWritingFile } from "../../grid/index.ts";
import { changedFilterColumns } from "../../journal/index.ts";
import { type LazyWorkbook, unitIdOf } from "../../view/index.ts";
import { gridCriteria } from "./filter-criteria.ts";

const BLACK = "rgb(0,0,0)";

function storedColumns(lazy: LazyWorkbook, sheetId: string): readonly FilterColumn[] {
  const sheet = lazy.file.sheets.find(({ id }) => id === sheetId);
  const holder = lazy.filterOrigins.get(sheetId)?.origin === "table" ? sheet?.tables[0] : sheet;
  return holder?.filterColumns ?? [];
}

function criteriaOf({ values, blank, customs, color }: FilterColumn): Omit<IFilterColumn, "colId"> | undefined {
  const [first, second] = customs?.filters ?? [];
  if (first) return gridCriteria({ and: customs?.and === true, filters: second ? [first, second] : [first] });
  if (color) {
    const wanted = color.value && new ColorKit(color.value).toRgbString();
    return {
      colorFilters: color.of === "fill" ? { cellFillColors: [wanted] } : { cellTextColors: [wanted ?? BLACK] },
    };
  }
  return values || blank
    ? { filters: { ...(values && { filters: [...values] }), ...(blank && { blank }) } }
    : undefined;
}

/** Of a criterion that the grid has no word for, such as the ten highest: what it left in sight. */
function shownValues(sheet: FWorksheet, column: number, rows: readonly number[]): IFilterColumn["filters"] {
  const texts = new Set(rows.map((row) => String(sheet.getSheet().getCell(row, column)?.v ?? "")));
  const blank = texts.delete("");
  return { filters: [...texts], ...(blank && { blank }) };
}

/**
 * Called after each read of the sheet's rows. The rows that the file hides under its filter become the filter's own, so that
 * they come back when it is changed or cleared.
 */
export function showFileFilter({ univer }: GridRuntime, lazy: LazyWorkbook, sheet: FWorksheet, isWhole: boolean): void {
  const sheetId = sheet.getSheetId();
  const stored = storedColumns(lazy, sheetId);
  const filter = univer.__getInjector().get(SheetsFilterService).getFilterModel(unitIdOf(lazy.file), sheetId);
  if (!filter || stored.length === 0 || changedFilterColumns(lazy.editJournal, sheetId).size > 0) return;
  const { startRow, endRow, startColumn, endColumn } = filter.getRange();
  const isInside = (row: number) => row > startRow && row <= endRow;
  const hidden = new Set(
    [...(lazy.rowRecords.get(sheetId)?.values() ?? [])].flatMap((row) =>
      row.hidden && isInside(row.row) ? row.row : [],
    ),
  );
  const shownRows = () =>
    Array.from({ length: endRow - startRow }, (_, at) => startRow + 1 + at).filter((row) => !hidden.has(row));
  whileWritingFile(() => {
    for (const column of stored) {
      const at = startColumn + column.colId;
      if (at > endColumn || filter.getFilterColumn(at)) continue;
      const criteria = criteriaOf(column) ?? (isWhole && { filters: shownValues(sheet, at, shownRows()) });
      if (criteria) filter.setCriteria(at, { colId: column.colId, ...criteria }, true);
    }
    if (filter.getAllFilterColumns().length === 0) return;
    const rows = sheet.getSheet().getRowManager();
    for (const row of hidden) {
      const data = rows.getRow(row);
      if (data) data.hd = BooleanNumber.FALSE;
    }
    filter.filteredOutRows = hidden;
  });
}
