import {
  areaHolds,
  type CellArea,
  grownWithTable,
  movedArea,
  type WorkbookPivotAdd,
} from "../../../shared/workbook/index.ts";
import type { EditJournal, PivotRefreshUpdate, TableGrowth } from "./edit-journal.ts";

/** Adds to what a table of the file has grown by since the last save, or takes some of it back. */
export function recordTableGrowth({ tableGrowths }: EditJournal, growth: TableGrowth): void {
  const key = `${growth.sheetId} ${growth.name}`;
  const before = tableGrowths.get(key);
  const [rows, columns] = [(before?.rows ?? 0) + growth.rows, (before?.columns ?? 0) + growth.columns];
  const down = (before?.down ?? 0) + (growth.down ?? 0);
  if (rows === 0 && columns === 0 && down === 0) tableGrowths.delete(key);
  else tableGrowths.set(key, { ...growth, rows, columns, down });
}

/** The growth that reverses this one. */
export const shrinking = (growth: TableGrowth): TableGrowth => ({
  ...growth,
  rows: -growth.rows,
  columns: -growth.columns,
  down: -(growth.down ?? 0),
});

type PivotCells = NonNullable<PivotRefreshUpdate["source"]>;

function mapPivotSources(
  { pivotAdds, pivotRefreshUpdates }: EditJournal,
  after: (source: PivotCells) => PivotCells,
): void {
  const followed = (pivot: WorkbookPivotAdd): WorkbookPivotAdd => {
    const { sheetId, area } = after({ sheetId: pivot.sourceSheetId, area: pivot.sourceArea });
    return { ...pivot, sourceSheetId: sheetId, sourceArea: area };
  };
  for (const [at, pivot] of pivotAdds.entries()) pivotAdds[at] = followed(pivot);
  for (const [path, update] of pivotRefreshUpdates) {
    const { relayout, source } = update;
    if (relayout) pivotRefreshUpdates.set(path, { ...update, relayout: followed(relayout) });
    else if (source) pivotRefreshUpdates.set(path, { ...update, source: after(source) });
  }
}

/**
 * Extends the sources of pivot tables that are made from a growing table. `table` is its former area, without totals.
 */
export function growPivotSources(journal: EditJournal, table: CellArea, growth: TableGrowth): void {
  mapPivotSources(journal, (source) =>
    source.sheetId === growth.sheetId ? { ...source, area: grownWithTable(source.area, table, growth) } : source,
  );
}

/** Moves the sources of pivot tables that lie in a moved table. */
export function movePivotSources(journal: EditJournal, from: PivotCells, to: PivotCells): void {
  mapPivotSources(journal, (source) =>
    source.sheetId === from.sheetId && areaHolds(from.area, source.area)
      ? { sheetId: to.sheetId, area: movedArea(source.area, from.area, to.area) }
      : source,
  );
}
