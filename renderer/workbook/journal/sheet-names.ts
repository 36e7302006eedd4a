/** Names that belong to single sheets. The grid has only those of the whole workbook. */
import type { WorkbookFile } from "../../../shared/workbook/index.ts";
import {
  renameSheets,
  type SheetOwnName,
  sheetNameMatches,
  shiftFormula,
} from "../../../xlsx-runtime/formulas/index.ts";
import type { EditJournal, SheetId } from "./edit-journal.ts";
import { changeOf, type JournalChange, setEntry } from "./journal-change.ts";
import { shiftsOf } from "./moving/coordinates.ts";
import { acrossSaves } from "./settling.ts";

interface NamedWorkbook {
  readonly file: Pick<WorkbookFile, "sheets" | "definedNames">;
  readonly editJournal: EditJournal;
}

interface OwnName extends SheetOwnName {
  readonly sheetId: SheetId;
}

/** With their cells where they are now. */
export function ownNamesOfSheets({ file, editJournal }: NamedWorkbook): OwnName[] {
  const { sheets: changed, structuralOps, definedNames } = editJournal;
  const renamed = file.sheets.map(({ id, name }) => ({
    id,
    from: name,
    to: changed.removed.has(id) ? undefined : (changed.renamed.get(id) ?? name),
  }));
  // Asked before every calculation, and old workbooks have thousands of such names.
  const isRenamed = renamed.some(({ from, to }) => from !== to);
  return file.definedNames.flatMap(({ name, formula, sheetIndex }) => {
    const sheet = sheetIndex === undefined ? undefined : renamed[sheetIndex];
    if (!sheet?.to || /^_xlnm/i.test(name)) return [];
    const own = { sheetId: sheet.id, sheetName: sheet.to, name };
    const known = definedNames.moved.get(sheetNameKey(sheet.id, name));
    if (known !== undefined) return [{ ...own, formula: known }];
    const moved = shiftFormula(formula, (qualifier = sheet.from) => {
      const meant = renamed.find(({ from }) => sheetNameMatches(qualifier, from));
      return shiftsOf(structuralOps.get(meant?.id ?? "") ?? []);
    });
    return [{ ...own, formula: isRenamed ? renameSheets(moved, renamed) : moved }];
  });
}

export const sheetNameKey = (sheetId: SheetId, name: string): string => `${sheetId}!${name.toLowerCase()}`;

/** Its cells were moved alone. With whole rows and columns, the journal takes all names along. */
export function moveSheetName(
  journal: EditJournal,
  sheetId: SheetId,
  name: string,
  from: string,
  to: string,
): JournalChange {
  const { definedNames } = journal;
  const key = sheetNameKey(sheetId, name);
  const wasDirty = definedNames.dirty;
  const entry = setEntry(definedNames.moved, key, to);
  const put = (formula: string) => () => {
    definedNames.moved.set(key, formula);
    definedNames.dirty = true;
  };
  const exact = changeOf(
    () => {
      entry.redo();
      definedNames.dirty = true;
    },
    () => {
      entry.undo();
      definedNames.dirty = wasDirty;
    },
  );
  return acrossSaves(journal, exact, { undo: put(from), redo: put(to) });
}
