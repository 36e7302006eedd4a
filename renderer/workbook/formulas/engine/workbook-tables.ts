/** The tables that formulas may name, where they are now. */
import { columnsAfter, type FormulaTable } from "../../../../xlsx-runtime/formulas/index.ts";
import { type EditJournal, mapAreaToCurrent, toCurrentIndex } from "../../journal/index.ts";
import type { LazyWorkbook } from "../../view/index.ts";

export function tablesOf({ file, editJournal }: Pick<LazyWorkbook, "file" | "editJournal">): FormulaTable[] {
  const { sheets, structuralOps, tableAdds } = editJournal;
  const ofFile = file.sheets
    .filter(({ id }) => !sheets.removed.has(id))
    .flatMap((sheet) =>
      sheet.tables.flatMap(({ name, range, headerRowCount, totalsRowCount = 0, columns = [] }) => {
        const ops = structuralOps.get(sheet.id) ?? [];
        const area = mapAreaToCurrent(ops, range);
        const sheetName = sheets.renamed.get(sheet.id) ?? sheet.name;
        if (!name || !area) return [];
        const own = columnsAfter(columns, range, area, (column) => toCurrentIndex(ops, "column", column));
        // People may delete the row of the headers, or that of the totals.
        const left = (row: number, rows: number) => (toCurrentIndex(ops, "row", row) === undefined ? 0 : rows);
        const headerRows = left(range.startRow, headerRowCount);
        const totalsRows = left(range.endRow, totalsRowCount);
        return [{ name, sheetName, area, headerRows, totalsRows, columns: own }];
      }),
    );
  const added = tableAdds.flatMap(({ sheetId, name, area, columnNames }) => {
    const sheetName = nameOfSheet(sheetId, file.sheets, sheets);
    return sheetName ? [{ name, sheetName, area, headerRows: 1, totalsRows: 0, columns: columnNames }] : [];
  });
  return [...ofFile, ...added];
}

function nameOfSheet(
  id: string,
  ofFile: LazyWorkbook["file"]["sheets"],
  { added, removed, renamed }: EditJournal["sheets"],
): string | undefined {
  if (removed.has(id)) return undefined;
  return renamed.get(id) ?? added.get(id)?.name ?? ofFile.find((sheet) => sheet.id === id)?.name;
}
