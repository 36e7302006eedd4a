/** Defined names with a single sheet as their scope. The grid has only those of the whole workbook. */
import type { WorkbookFile } from "../../../shared/workbook/index.ts";
import {
  followedName,
  renameSheets,
  type SheetOwnName,
  sheetNameMatches,
  shiftFormula,
} from "../../../xlsx-runtime/formulas/index.ts";
import type { EditJournal, SheetId } from "./edit-journal.ts";
import { changeOf, type JournalChange, setEntry } from "./journal-change.ts";
import { shiftsOf } from "./moving/coordinates.ts";
import { acrossSaves } from "./settling.ts";
import { sourceInFile } from "./sheets.ts";

interface NamedWorkbook {
  readonly file: Pick<WorkbookFile, "sheets" | "definedNames">;
  readonly editJournal: EditJournal;
}

interface OwnName extends SheetOwnName {
  readonly sheetId: SheetId;
  readonly hidden?: boolean | undefined;
}

/** The names of all sheets, adjusted to moved cells. A copied sheet has names of its own. */
export function ownNamesOfSheets({ file, editJournal }: NamedWorkbook): OwnName[] {
  const { sheets: changed, structuralOps, definedNames } = editJournal;
  const renamed = file.sheets.map(({ id, name }) => ({
    id,
    from: name,
    to: changed.removed.has(id) ? undefined : (changed.renamed.get(id) ?? name),
  }));
  const copies = [...changed.added].flatMap(([id, { name }]) => {
    const source = changed.removed.has(id)
      ? undefined
      : renamed.find((one) => one.id === sourceInFile(editJournal, id));
    return source ? [{ id, source, to: changed.renamed.get(id) ?? name }] : [];
  });
  // This function runs before every calculation, and old workbooks have thousands of defined names. Without renamed
  // sheets, they needn't be searched.
  const isRenamed = renamed.some(({ from, to }) => from !== to);

  function nameOn(
    home: { readonly id: SheetId; readonly from: string; readonly to: string },
    sheets: typeof renamed,
    { name, formula, hidden }: WorkbookFile["definedNames"][number],
  ): OwnName {
    const own = { sheetId: home.id, sheetName: home.to, name, hidden };
    const known = definedNames.moved.get(sheetNameKey(home.id, name));
    if (known !== undefined) return { ...own, formula: known };
    const moved = followedName(formula, (reference) =>
      shiftFormula(reference, (qualifier = home.from) => {
        const meant = sheets.find(({ from }) => sheetNameMatches(qualifier, from));
        return shiftsOf(structuralOps.get(meant?.id ?? "") ?? []);
      }),
    );
    return { ...own, formula: isRenamed || sheets !== renamed ? renameSheets(moved, sheets) : moved };
  }

  return file.definedNames.flatMap((entry) => {
    const sheet = entry.sheetIndex === undefined ? undefined : renamed[entry.sheetIndex];
    if (!sheet || /^_xlnm/i.test(entry.name)) return [];
    const { to } = sheet;
    return [
      ...(to === undefined ? [] : [nameOn({ ...sheet, to }, renamed, entry)]),
      ...copies.flatMap(({ source, ...copy }) => {
        if (source !== sheet) return [];
        const home = { ...copy, from: sheet.from };
        return [
          nameOn(
            home,
            renamed.map((one) => (one === sheet ? home : one)),
            entry,
          ),
        ];
      }),
    ];
  });
}

export const sheetNameKey = (sheetId: SheetId, name: string): string => `${sheetId}!${name.toLowerCase()}`;

/** Adjusts a name after only its cells were moved. When whole rows or columns move, the journal adjusts all names. */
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
