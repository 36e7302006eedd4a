import type { FWorksheet } from "@univerjs/sheets/facade";
import { defineName, isHiddenName, withAbsoluteReferences } from "../../features/index.ts";
import { nameOfCopy } from "../../grid/index.ts";
import { untilWritten } from "../../view/index.ts";
import { type Executors, inPlace, type PlanTarget, setJournalEntry, sheetOf } from "./target.ts";

function assertFreeName({ workbook }: PlanTarget, name: string, own?: FWorksheet): void {
  const wanted = name.toLowerCase();
  const taken = workbook
    .getSheets()
    .find((sheet) => sheet.getSheetName().toLowerCase() === wanted && sheet.getSheetId() !== own?.getSheetId());
  if (taken) throw new Error(`There already is a sheet named "${taken.getSheetName()}".`);
}

function assertAnotherVisible({ workbook }: PlanTarget, sheet: FWorksheet): void {
  const others = workbook.getSheets().filter((other) => other.getSheetId() !== sheet.getSheetId());
  if (!others.some((other) => !other.isSheetHidden()))
    throw new Error(`"${sheet.getSheetName()}" is the only visible sheet, and a workbook needs one.`);
}

export const SHEET_EXECUTORS = {
  add_sheet(target, { name }) {
    assertFreeName(target, name);
    inPlace(target, () => {
      const sheet = target.workbook.insertSheet(name);
      target.created.push({ op: "add_sheet", id: sheet.getSheetId(), name });
    });
  },

  delete_sheet(target, { sheetId }) {
    const sheet = sheetOf(target, sheetId);
    assertAnotherVisible(target, sheet);
    if (!target.workbook.deleteSheet(sheet)) throw new Error(`Sheet ${sheetId} could not be deleted.`);
  },

  async duplicate_sheet(target, { sheetId, name }) {
    // The sheet exists in the grid only after the pending writes.
    await untilWritten(target.state);
    target.assertCurrent();
    const sheet = sheetOf(target, sheetId);
    if (name !== undefined) assertFreeName(target, name);
    const names = target.workbook.getSheets().map((other) => other.getSheetName());
    const newName = name ?? nameOfCopy(sheet.getSheetName(), names);
    inPlace(target, () => {
      const copy = target.workbook.duplicateSheet(sheet);
      copy.setName(newName);
      target.created.push({ op: "duplicate_sheet", id: copy.getSheetId(), name: newName });
    });
  },

  rename_sheet(target, { sheetId, name }) {
    const sheet = sheetOf(target, sheetId);
    assertFreeName(target, name, sheet);
    sheet.setName(name);
  },

  set_sheet_hidden(target, { sheetId, hidden }) {
    const sheet = sheetOf(target, sheetId);
    if (hidden === sheet.isSheetHidden()) return;
    if (hidden) assertAnotherVisible(target, sheet);
    if (hidden) sheet.hideSheet();
    else inPlace(target, () => sheet.showSheet());
  },

  move_sheet(target, { sheetId, position }) {
    const last = target.workbook.getNumSheets() - 1;
    inPlace(target, () => target.workbook.moveSheet(sheetOf(target, sheetId), Math.min(position - 1, last)));
  },

  protect_sheet(target, { sheetId, protected: isProtected }) {
    sheetOf(target, sheetId);
    if (!isProtected && target.state.sheetProtections.get(sheetId)?.hasPassword)
      throw new Error("This sheet is protected by a password — only its owner can take the protection away.");
    setJournalEntry(target, target.state.editJournal.sheetProtection, sheetId, { protected: isProtected });
  },

  add_defined_name({ runtime, workbook }, { name, ref }) {
    const reference = ref.replace(/^=/, "");
    const known = workbook.getDefinedName(name);
    if (known && !isHiddenName(runtime, workbook.getId(), name)) known.setRef(withAbsoluteReferences(reference));
    else defineName(runtime, workbook, name, reference);
  },

  delete_defined_name({ runtime, workbook, state }, { name }) {
    if (workbook.getDefinedName(name) && !isHiddenName(runtime, workbook.getId(), name))
      workbook.deleteDefinedName(name);
    else if (state.uninstalledDefinedNames.has(name))
      throw new Error(`The name ${name} belongs to the file in a form that can't be changed here.`);
    else throw new Error(`There is no name ${name} in this workbook.`);
  },
} satisfies Partial<Executors>;
