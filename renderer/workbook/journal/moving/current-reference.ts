import type { WorkbookFile } from "../../../../shared/workbook/index.ts";
import { renameSheets, sheetNameMatches, shiftFormula } from "../../../../xlsx-runtime/formulas/index.ts";
import type { EditJournal, SheetId } from "../edit-journal.ts";
import { sourceInFile } from "../sheets.ts";
import { shiftsOf } from "./coordinates.ts";

interface ChangedWorkbook {
  readonly file: Pick<WorkbookFile, "sheets">;
  readonly editJournal: EditJournal;
}

/**
 * A reference of the file with the present places and sheet names. On a copied sheet, references to the source mean the
 * copy.
 */
export function currentReference({ file, editJournal }: ChangedWorkbook, reference: string, onSheet?: SheetId): string {
  const { structuralOps, sheets } = editJournal;
  const copy = onSheet === undefined ? undefined : sheets.added.get(onSheet);
  if (structuralOps.size === 0 && sheets.renamed.size === 0 && sheets.removed.size === 0 && !copy) return reference;
  const source = copy && sourceInFile(editJournal, onSheet);
  const idOf = (id: SheetId) => (onSheet !== undefined && id === source ? onSheet : id);
  const moved = shiftFormula(reference, (qualifier) => {
    const sheet = file.sheets.find(({ name }) => qualifier !== undefined && sheetNameMatches(qualifier, name));
    return shiftsOf((sheet && structuralOps.get(idOf(sheet.id))) ?? []);
  });
  return renameSheets(
    moved,
    file.sheets.map(({ id, name }) => {
      const now = idOf(id);
      // References to a removed sheet are lost, since another sheet may have its name by now. Only the removed sheet's
      // own contents keep theirs, because an undo may restore them.
      if (sheets.removed.has(now) && now !== onSheet) return { from: name, to: undefined };
      return { from: name, to: sheets.renamed.get(now) ?? sheets.added.get(now)?.name ?? name };
    }),
  );
}
