/** The names that belong to single sheets. The grid has only those of the whole workbook. */
import {
  renameSheets,
  type SheetOwnName,
  sheetNameMatches,
  shiftFormula,
} from "../../../../xlsx-runtime/formulas/index.ts";
import { shiftsOf } from "../../journal/index.ts";
import type { LazyWorkbook } from "../../view/index.ts";

/** With their cells where they are now. */
export function ownNamesOfSheets({ file, editJournal }: Pick<LazyWorkbook, "file" | "editJournal">): SheetOwnName[] {
  const { sheets: changed, structuralOps } = editJournal;
  const renamed = file.sheets.map(({ id, name }) => ({
    id,
    from: name,
    to: changed.removed.has(id) ? undefined : (changed.renamed.get(id) ?? name),
  }));
  return file.definedNames.flatMap(({ name, formula, sheetIndex }) => {
    const sheet = sheetIndex === undefined ? undefined : renamed[sheetIndex];
    if (!sheet?.to || /^_xlnm/i.test(name)) return [];
    const moved = shiftFormula(formula, (qualifier = sheet.from) => {
      const meant = renamed.find(({ from }) => sheetNameMatches(qualifier, from));
      return shiftsOf(structuralOps.get(meant?.id ?? "") ?? []);
    });
    return [{ sheetName: sheet.to, name, formula: renameSheets(moved, renamed) }];
  });
}
