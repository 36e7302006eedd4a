import { moveSheetInSpans, renameSheets, type SheetRenaming } from "../../../xlsx-runtime/formulas/index.ts";
import { followedVisual, visualOfCopy } from "../journal/index.ts";
import { type Draft, type DraftSheet, draftSheet, emptySheet, type SessionOperations } from "./draft.ts";

function assertFreeName({ sheets }: Draft, name: string, own?: DraftSheet): void {
  const taken = sheets.find((sheet) => sheet !== own && sheet.name.toLowerCase() === name.toLowerCase());
  if (taken) throw new Error(`There already is a sheet named "${taken.name}".`);
}

function assertAnotherVisible({ sheets }: Draft, sheet: DraftSheet): void {
  if (!sheets.some((other) => other !== sheet && !other.isHidden))
    throw new Error(`"${sheet.name}" is the only visible sheet, and a workbook needs one.`);
}

function rewriteCells({ sheets }: Draft, rewrite: (formula: string) => string): void {
  for (const { cells } of sheets)
    for (const [address, { formula }] of cells) {
      const rewritten = formula && rewrite(formula);
      if (rewritten && rewritten !== formula) cells.set(address, { value: null, formula: rewritten });
    }
}

/** Updates sheet names in formulas and charts. */
function renameInSheets(draft: Draft, renaming: readonly SheetRenaming[]): void {
  rewriteCells(draft, (formula) => renameSheets(formula, renaming));
  for (const sheet of draft.sheets)
    sheet.visuals = sheet.visuals.map((visual) =>
      followedVisual(visual, (reference) => renameSheets(reference, renaming)),
    );
}

const newSheetId = () => `sheet-${crypto.randomUUID()}`;

export const SHEET_CHANGES = {
  add_sheet(draft, { name }) {
    assertFreeName(draft, name);
    draft.sheets.push(emptySheet(newSheetId(), name));
  },
  delete_sheet(draft, { sheetId }) {
    const sheet = draftSheet(draft, sheetId);
    assertAnotherVisible(draft, sheet);
    const renaming = draft.sheets.map((one) => ({ from: one.name, to: one === sheet ? undefined : one.name }));
    draft.sheets.splice(draft.sheets.indexOf(sheet), 1);
    renameInSheets(draft, renaming);
  },
  duplicate_sheet(draft, { sheetId, name }) {
    const source = draftSheet(draft, sheetId);
    let newName = name;
    for (let number = 2; newName === undefined; number++) {
      const candidate = `${source.name.slice(0, 26)} (${number})`;
      if (!draft.sheets.some((sheet) => sheet.name.toLowerCase() === candidate.toLowerCase())) newName = candidate;
    }
    assertFreeName(draft, newName);
    const id = newSheetId();
    const copy = { id, name: newName };
    draft.sheets.splice(draft.sheets.indexOf(source) + 1, 0, {
      ...source,
      ...copy,
      isHidden: false,
      cells: new Map(source.cells),
      visuals: source.visuals.map((visual, at) =>
        visualOfCopy(visual, `${visual.id}-${id.slice(-4)}-${at}`, source, copy),
      ),
      styles: [...source.styles],
      merges: [...source.merges],
      rowHeights: new Map(source.rowHeights),
      colWidths: new Map(source.colWidths),
    });
  },
  rename_sheet(draft, { sheetId, name }) {
    const sheet = draftSheet(draft, sheetId);
    assertFreeName(draft, name, sheet);
    renameInSheets(
      draft,
      draft.sheets.map((one) => ({ from: one.name, to: one === sheet ? name : one.name })),
    );
    sheet.name = name;
  },
  set_sheet_hidden(draft, { sheetId, hidden }) {
    const sheet = draftSheet(draft, sheetId);
    if (hidden) assertAnotherVisible(draft, sheet);
    sheet.isHidden = hidden;
  },
  move_sheet(draft, { sheetId, position }) {
    const { sheets } = draft;
    const sheet = draftSheet(draft, sheetId);
    const sheetNames = sheets.map(({ name }) => name);
    const from = sheets.indexOf(sheet);
    sheets.splice(from, 1);
    sheets.splice(position - 1, 0, sheet);
    rewriteCells(draft, (formula) => moveSheetInSpans(formula, { sheetNames, from, to: sheets.indexOf(sheet) }));
  },
} satisfies Partial<SessionOperations>;
