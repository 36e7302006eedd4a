import type { CellArea, WorksheetMetadata } from "../../shared/workbook/index.ts";

/** The areas whose rows can be hidden by a filter. In the file, these rows look like those that a person has hidden. */
export function filteredAreas(
  { tables, filterColumns }: Pick<WorksheetMetadata, "tables" | "filterColumns">,
  autoFilter: CellArea | null,
): CellArea[] {
  const ofTables = tables.flatMap((table) => (table.filterColumns ? [table.range] : []));
  return autoFilter && filterColumns ? [...ofTables, autoFilter] : ofTables;
}

/** Whether a row is below the headings, which a filter never hides. */
export function liesBelowHeadings({ startRow, endRow }: CellArea, row: number): boolean {
  return row > startRow && row <= endRow;
}
