import { BooleanNumber, extractPureTextFromCell } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import type { ICustomFilter, IFilterColumn } from "@univerjs/sheets-filter";
import { columnOfLabel } from "../../../../shared/workbook/index.ts";

/** The condition for visible rows: the cell has one of some texts, or meets one or two comparisons. */
type FilterCriteria =
  | { readonly values: readonly string[] }
  | { readonly and: boolean; readonly filters: readonly [ICustomFilter, ICustomFilter?] };

export function gridCriteria(criteria: FilterCriteria): Omit<IFilterColumn, "colId"> {
  if ("values" in criteria) return { filters: { filters: [...criteria.values] } };
  const [first, second] = criteria.filters;
  return {
    customFilters: {
      ...(criteria.and && { and: BooleanNumber.TRUE }),
      customFilters: second ? [first, second] : [first],
    },
  };
}

/** Sets the criteria of a column, given by its letters. Without criteria, the column isn't filtered any more. */
export function setFilterCriteria(sheet: FWorksheet, column: string, criteria: FilterCriteria | null): void {
  const filter = sheet.getFilter();
  if (!filter) throw new Error("This sheet has no auto-filter — set_filter first.");
  const { startColumn, endColumn } = filter.getRange().getRange();
  const index = columnOfLabel(column);
  if (index < startColumn || index > endColumn) throw new Error(`Column ${column} is outside the auto-filter range.`);
  if (criteria) filter.setColumnFilterCriteria(index, { colId: index - startColumn, ...gridCriteria(criteria) });
  else filter.removeColumnFilterCriteria(index);
}

/** The texts that a filtered column shows below its heading, by which it is filtered. */
export function filteredTexts(sheet: FWorksheet, column: string): ReadonlySet<string> {
  const { startRow = 0, endRow = -1 } = sheet.getFilter()?.getRange().getRange() ?? {};
  const index = columnOfLabel(column);
  const cells = sheet.getSheet();
  const texts = new Set<string>();
  for (let row = startRow + 1; row <= endRow; row++) texts.add(extractPureTextFromCell(cells.getCell(row, index)));
  return texts;
}
