/** Records sheets that were added, removed, renamed, hidden or moved. */
import type { SheetTable, VisualObject, WorkbookSheetOp } from "../../../shared/workbook/index.ts";
import { renameTables } from "../../../xlsx-runtime/formulas/index.ts";
import { CellEdits } from "./cell-edits.ts";
import { copyPivots } from "./copied-pivots.ts";
import { copyVisuals } from "./copied-visuals.ts";
import type { AddedSheet, EditJournal, SheetId } from "./edit-journal.ts";
import type { JournaledWorkbook } from "./journal-change.ts";
import { recordTableGrowth } from "./table-growths.ts";

/** The names that tables get in a copy of their sheet, by their names on the original sheet or in its file. */
export type CopiedTableNames = ReadonlyMap<string, string>;

interface CopiedTables {
  /** The tables of the source that are in the file. */
  readonly stored: readonly SheetTable[];
  readonly names: CopiedTableNames;
}

/** The contents besides cells that a copied sheet takes over from its source. */
interface CopiedContent {
  readonly sourceName: string;
  readonly tables: CopiedTables;
  /** The objects of the source that are in the file. */
  readonly visuals: readonly VisualObject[];
  /** The parts of the file from which a save copies pivot tables. */
  readonly pivotPaths: readonly string[];
}

const NOTHING: CopiedContent = {
  sourceName: "",
  tables: { stored: [], names: new Map() },
  visuals: [],
  pivotPaths: [],
};

/** Records a new sheet, or one whose removal is undone. A duplicate takes over the edits of its source. */
export function recordSheetAdded(
  journal: EditJournal,
  sheetId: SheetId,
  name: string,
  sourceSheetId?: SheetId,
  { sourceName, tables, visuals, pivotPaths }: CopiedContent = NOTHING,
): void {
  const { sheets, cells, hyperlinks, pageSetup, structuralOps } = journal;
  if (sheets.removed.delete(sheetId)) return;
  if (sourceSheetId === undefined) {
    sheets.added.set(sheetId, { name });
    return;
  }
  const copied = copyVisuals(journal, { id: sourceSheetId, name: sourceName }, { id: sheetId, name }, visuals);
  const pivotNames = copyPivots(journal, sourceSheetId, sheetId, pivotPaths);
  sheets.added.set(sheetId, {
    name,
    sourceSheetId,
    ...copyTables(journal, sheetId, sourceSheetId, tables),
    visuals: copied.visuals,
    partNames: new Map([...copied.partNames, ...pivotNames]),
  });
  const [sourceCells, sourceLinks] = [cells.get(sourceSheetId), hyperlinks.get(sourceSheetId)];
  const [sourceOps, setup] = [structuralOps.get(sourceSheetId), pageSetup.get(sourceSheetId)];
  if (sourceCells?.size)
    cells.set(sheetId, withTablesNamed(sourceCells, namesInFormulas(journal, sourceSheetId, tables.names)));
  if (sourceLinks) hyperlinks.set(sheetId, new Map(sourceLinks));
  if (sourceOps) structuralOps.set(sheetId, [...sourceOps]);
  if (setup) pageSetup.set(sheetId, { ...setup });
}

/**
 * Records how a copied sheet's tables differ from the file's. A save begins with the sheet as the file has it, whose
 * tables may have been changed or removed since.
 */
function copyTables(
  journal: EditJournal,
  sheetId: SheetId,
  sourceSheetId: SheetId,
  { stored, names }: CopiedTables,
): Pick<AddedSheet, "tables" | "tableNames"> {
  const { sheets, tableAdds, tableRemovals, tableGrowths } = journal;
  const ownName = (table: string) => names.get(table) ?? table;
  const onSource = (table: { readonly sheetId: SheetId }) => table.sheetId === sourceSheetId;
  const [added, removed] = [tableAdds.filter(onSource), tableRemovals.filter(onSource)];
  tableAdds.push(
    ...added.map(({ inFile, ...table }) => {
      const name = ownName(table.name);
      if (!inFile) return { ...table, sheetId, name };
      const listedOn = onSource(inFile) ? sheetId : inFile.sheetId;
      return { ...table, sheetId, name, inFile: { ...inFile, sheetId: listedOn, table: { ...inFile.table, name } } };
    }),
  );
  tableRemovals.push(...removed.map((table) => ({ ...table, sheetId, name: ownName(table.name) })));
  for (const growth of [...tableGrowths.values()].filter(onSource))
    recordTableGrowth(journal, { ...growth, sheetId, name: ownName(growth.name) });
  const inFile =
    sheets.added.get(sourceSheetId)?.tableNames ??
    new Map([...stored, ...removed].flatMap(({ name }) => (name ? [[name, name]] : [])));
  return {
    tables: stored.map((table) => ({ ...table, ...(table.name && { name: ownName(table.name) }) })),
    tableNames: new Map([...inFile].map(([name, ofSource]) => [name, ownName(ofSource)])),
  };
}

/** The tables' names for a copy's formulas. Tables that have moved from the source to other sheets keep theirs. */
export function namesInFormulas(
  { tableAdds, tableRemovals }: EditJournal,
  sourceSheetId: SheetId,
  names: CopiedTableNames,
): CopiedTableNames {
  const isThere = (name: string) => (table: { readonly sheetId: SheetId; readonly name: string }) =>
    table.sheetId === sourceSheetId && table.name === name;
  const movedAway = tableRemovals.filter((table) => table.movedAs && !tableAdds.some(isThere(table.name)));
  return new Map([...names].filter(([name]) => !movedAway.some(isThere(name))));
}

function withTablesNamed(cells: CellEdits, names: CopiedTableNames): CellEdits {
  const copy = new CellEdits(cells);
  if (names.size === 0) return copy;
  for (const [key, cell] of cells) {
    const formula = cell.formula && renameTables(cell.formula, names);
    if (formula && formula !== cell.formula) copy.set(key, { ...cell, formula });
  }
  return copy;
}

/**
 * The file's sheet from which a sheet is made in a save: for a sheet of the file itself, and for a copy, also one of a
 * copy, its original in the file.
 */
export function sourceInFile({ sheets }: EditJournal, sheetId: SheetId | undefined): SheetId | undefined {
  let source = sheetId;
  while (source !== undefined && sheets.added.has(source)) source = sheets.added.get(source)?.sourceSheetId;
  return source;
}

/** The file's metadata of a sheet, or for a copy that of its original. */
export function sheetInFile(
  { file, editJournal }: JournaledWorkbook,
  sheetId: SheetId,
): JournaledWorkbook["file"]["sheets"][number] | undefined {
  const source = sourceInFile(editJournal, sheetId);
  return file.sheets.find(({ id }) => id === sheetId) ?? file.sheets.find(({ id }) => id === source);
}

/** The operations on sheets, in the order in which a save applies them. */
export function buildSheetOps(journal: EditJournal): WorkbookSheetOp[] {
  const { added, removed, renamed, hidden, tabColors, orderDirty } = journal.sheets;
  const ops: WorkbookSheetOp[] = [];
  for (const [sheetId, { name, sourceSheetId, formerId, tableNames, partNames }] of added) {
    if (removed.has(sheetId)) continue;
    if (formerId !== undefined) {
      ops.push({ kind: "restore-sheet", sheetId, name, sourceSheetId: formerId });
      continue;
    }
    const source = sourceInFile(journal, sourceSheetId);
    ops.push(
      source === undefined
        ? { kind: "add-sheet", sheetId, name }
        : {
            kind: "duplicate-sheet",
            sheetId,
            name,
            sourceSheetId: source,
            ...(tableNames?.size && { tableNames: [...tableNames] }),
            ...(partNames?.size && { partNames: [...partNames] }),
          },
    );
  }
  for (const [sheetId, place] of removed) {
    if (added.has(sheetId)) continue;
    // Sheets that were added and removed again don't appear in a save.
    let after = place;
    while (after !== undefined && added.has(after) && removed.has(after)) after = removed.get(after);
    ops.push({ kind: "remove-sheet", sheetId, ...(after !== undefined && { after }) });
  }
  for (const [sheetId, newName] of renamed)
    if (!removed.has(sheetId)) ops.push({ kind: "rename-sheet", sheetId, newName });
  for (const [sheetId, isHidden] of hidden)
    if (!removed.has(sheetId)) ops.push({ kind: "set-sheet-hidden", sheetId, hidden: isHidden });
  for (const [sheetId, color] of tabColors)
    if (!removed.has(sheetId)) ops.push({ kind: "set-tab-color", sheetId, color });
  if (orderDirty) ops.push({ kind: "reorder-sheets" });
  return ops;
}
