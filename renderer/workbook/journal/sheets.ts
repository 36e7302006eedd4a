/** Sheets that were added, removed, renamed, hidden or moved. */
import type { WorkbookSheetOp } from "../../../shared/workbook/index.ts";
import { CellEdits } from "./cell-edits.ts";
import type { EditJournal, SheetId } from "./edit-journal.ts";

/** Also undoes the removal of a sheet. A duplicate takes the edits of its source with it. */
export function recordSheetAdded(journal: EditJournal, sheetId: SheetId, name: string, sourceSheetId?: SheetId): void {
  const { sheets, cells, hyperlinks, structuralOps } = journal;
  if (sheets.removed.delete(sheetId)) return;
  if (sourceSheetId === undefined) {
    sheets.added.set(sheetId, { name });
    return;
  }
  sheets.added.set(sheetId, { name, sourceSheetId });
  const [sourceCells, sourceLinks] = [cells.get(sourceSheetId), hyperlinks.get(sourceSheetId)];
  const sourceOps = structuralOps.get(sourceSheetId);
  if (sourceCells?.size) cells.set(sheetId, new CellEdits(sourceCells));
  if (sourceLinks) hyperlinks.set(sheetId, new Map(sourceLinks));
  if (sourceOps) structuralOps.set(sheetId, [...sourceOps]);
}

/** The file's sheet that a copy begins as: a copy of a copy begins as the first one's. Sheets of the file are their own. */
export function sourceInFile({ sheets }: EditJournal, sheetId: SheetId | undefined): SheetId | undefined {
  let source = sheetId;
  while (source !== undefined && sheets.added.has(source)) source = sheets.added.get(source)?.sourceSheetId;
  return source;
}

/** In the order in which a save applies them. */
export function buildSheetOps(journal: EditJournal): WorkbookSheetOp[] {
  const { added, removed, renamed, hidden, tabColors, orderDirty } = journal.sheets;
  const ops: WorkbookSheetOp[] = [];
  for (const [sheetId, { name, sourceSheetId, formerId }] of added) {
    if (removed.has(sheetId)) continue;
    if (formerId !== undefined) {
      ops.push({ kind: "restore-sheet", sheetId, name, sourceSheetId: formerId });
      continue;
    }
    const source = sourceInFile(journal, sourceSheetId);
    ops.push(
      source === undefined
        ? { kind: "add-sheet", sheetId, name }
        : { kind: "duplicate-sheet", sheetId, name, sourceSheetId: source },
    );
  }
  for (const sheetId of removed) if (!added.has(sheetId)) ops.push({ kind: "remove-sheet", sheetId });
  for (const [sheetId, newName] of renamed)
    if (!removed.has(sheetId)) ops.push({ kind: "rename-sheet", sheetId, newName });
  for (const [sheetId, isHidden] of hidden)
    if (!removed.has(sheetId)) ops.push({ kind: "set-sheet-hidden", sheetId, hidden: isHidden });
  for (const [sheetId, color] of tabColors)
    if (!removed.has(sheetId)) ops.push({ kind: "set-tab-color", sheetId, color });
  if (orderDirty) ops.push({ kind: "reorder-sheets" });
  return ops;
}
