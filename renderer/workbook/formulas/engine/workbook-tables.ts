/** The tables to which formulas may refer, in their present places. */
import { claimName, type FormulaTable, type TableShape } from "../../../../xlsx-runtime/formulas/index.ts";
import { cellKey, type EditJournal, shapeOfAdded, shiftsOf, tableAfter } from "../../journal/index.ts";
import { knownSheetIds, type LazyWorkbook, storedTables } from "../../view/index.ts";

export interface GridTable extends FormulaTable {
  readonly sheetId: string;
  /** The names that the columns had before their headings were edited. */
  readonly formerNames: readonly string[];
}

/** The column names after edits of headings. A name that another column has already gets a number. */
function headedColumns(
  { cells }: EditJournal,
  sheetId: string,
  { area, headerRows, columns }: TableShape,
): readonly string[] {
  const edits = headerRows > 0 ? cells.get(sheetId) : undefined;
  if (!edits) return columns;
  const typed = columns.map((name, at) => {
    const value = edits.get(cellKey(area.startRow, area.startColumn + at))?.value;
    return typeof value === "string" && value !== "" ? value.slice(0, 255) : name;
  });
  const taken = new Set(columns.filter((name, at) => name === typed[at]).map((name) => name.toLowerCase()));
  return columns.map((name, at) => (name === typed[at] ? name : claimName(typed[at] ?? name, taken)));
}

export function tablesOf(lazy: Pick<LazyWorkbook, "file" | "editJournal">): GridTable[] {
  const { file, editJournal } = lazy;
  const headed = <Table extends FormulaTable>(sheetId: string, table: Table) => ({
    ...table,
    sheetId,
    columns: headedColumns(editJournal, sheetId, table),
    formerNames: table.columns,
  });
  const { sheets, structuralOps, tableAdds } = editJournal;
  const ofFile = knownSheetIds(lazy).flatMap((sheetId) => {
    const sheetName = nameOfSheet(sheetId, file.sheets, sheets);
    if (sheetName === undefined) return [];
    const shifts = shiftsOf(structuralOps.get(sheetId) ?? []);
    return storedTables(lazy, sheetId).flatMap((table) => {
      const [{ name }, now] = [table, tableAfter(shifts, table)];
      return name && now ? [headed(sheetId, { ...now, name, sheetName })] : [];
    });
  });
  const added = tableAdds.flatMap((added) => {
    const { sheetId, name } = added;
    const sheetName = nameOfSheet(sheetId, file.sheets, sheets);
    return sheetName ? [headed(sheetId, { ...shapeOfAdded(added), name, sheetName })] : [];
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
