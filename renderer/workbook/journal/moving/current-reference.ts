import type { WorkbookFile } from "../../../../shared/workbook/index.ts";
import { renameSheets, sheetNameMatches, shiftFormula } from "../../../../xlsx-runtime/formulas/index.ts";
import type { EditJournal } from "../edit-journal.ts";
import { shiftsOf } from "./coordinates.ts";

interface ChangedWorkbook {
  readonly file: Pick<WorkbookFile, "sheets">;
  readonly editJournal: EditJournal;
}

/** A reference of the file by today's cells and sheet names. */
export function currentReference({ file, editJournal }: ChangedWorkbook, reference: string): string {
  const { structuralOps, sheets } = editJournal;
  if (structuralOps.size === 0 && sheets.renamed.size === 0) return reference;
  const moved = shiftFormula(reference, (qualifier) => {
    const sheet = file.sheets.find(({ name }) => qualifier !== undefined && sheetNameMatches(qualifier, name));
    return shiftsOf((sheet && structuralOps.get(sheet.id)) ?? []);
  });
  return renameSheets(
    moved,
    file.sheets.map(({ id, name }) => ({ from: name, to: sheets.renamed.get(id) ?? name })),
  );
}
