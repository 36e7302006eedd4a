/** Finds the tables and pivot tables of a sheet in their present places, with the colours of their styles. */
import type { SheetTable, TableLook, WorkbookPivotAdd } from "../../../../shared/workbook/index.ts";
import { builtInLook, withOuterColumns } from "../../../../xlsx-runtime/file/portable.ts";
import { type AddedTable, mapAreaToCurrent, type SheetId } from "../../journal/index.ts";
import { type FilePivot, type LazyWorkbook, pivotsOn, storedTables } from "../../view/index.ts";
import type { PivotLook } from "./looks.ts";

export function tablesOn({ file, editJournal }: LazyWorkbook, sheetId: SheetId): SheetTable[] {
  const ops = editJournal.structuralOps.get(sheetId) ?? [];
  const stored = storedTables({ file, editJournal }, sheetId);
  return [
    ...stored.flatMap((table) => {
      const range = mapAreaToCurrent(ops, table.range);
      return range ? [{ ...table, range }] : [];
    }),
    ...editJournal.tableAdds
      .filter((table) => table.sheetId === sheetId)
      .map((table) => describedTable(table, file.themeColors)),
  ];
}

/** A new table in the form of the file's tables. */
export function describedTable(
  added: Omit<AddedTable, "sheetId" | "name" | "columnNames">,
  themeColors: LazyWorkbook["file"]["themeColors"],
): SheetTable {
  const { area, style = "", bandedRows, hasTotals, lacksHeader, inFile } = added;
  const rows = { headerRowCount: lacksHeader ? 0 : 1, totalsRowCount: Number(hasTotals ?? false) };
  if (inFile) return { ...inFile.table, range: area, ...rows };
  // New tables have no special formats for the first and last column.
  const look = withOuterColumns(builtInLook(style, themeColors));
  return { range: area, ...rows, showRowStripes: bandedRows, showColumnStripes: false, ...look };
}

const newPivotLook = ({ file }: LazyWorkbook): TableLook => builtInLook("PivotStyleLight16", file.themeColors);

/** The rows of a new pivot table's headings. Its last row is a total, which isn't among its lines. */
const headingsOfNew = ({ location, rowLines = [] }: WorkbookPivotAdd): number =>
  location.endRow - location.startRow - rowLines.length;

export function pivotLooksOn(state: LazyWorkbook, sheetId: SheetId): PivotLook[] {
  const parts = new Map(state.file.sheets.flatMap(({ pivotTables }) => pivotTables).map((part) => [part.path, part]));
  const lookOf = (pivot: FilePivot | WorkbookPivotAdd): PivotLook => {
    const range = pivot.location;
    const created = "path" in pivot ? pivot.relayout : pivot;
    if (created) return { range, headerRowCount: headingsOfNew(created), hasGrandTotal: true, ...newPivotLook(state) };
    const { path } = pivot as FilePivot;
    const part = parts.get(path);
    const headerRowCount = state.pivotDefinitions.get(path)?.firstDataRow ?? part?.firstDataRow ?? 1;
    const hasGrandTotal = part?.rowGrandTotals !== false;
    return { range, headerRowCount, hasGrandTotal, ...(part ?? newPivotLook(state)) };
  };
  return pivotsOn(state, sheetId).map(lookOf);
}
