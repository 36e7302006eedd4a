/** The words of formulas that say nothing by themselves: what a table means, and the names that belong to a sheet. */
import { escapeRegExp } from "../../../../shared/index.ts";
import { qualifyNames, resolveTableReferences } from "../../../../xlsx-runtime/formulas/index.ts";
import { ownNamesOfSheets } from "../../journal/index.ts";
import { type LazyWorkbook, unitIdOf } from "../../view/index.ts";
import type { SheetKey } from "./formula-runs.ts";
import { tablesOf } from "./workbook-tables.ts";

export interface Words {
  /** The same as long as they mean the same. */
  readonly key: string;
  /** With the cells of tables spelled out, and with the sheet before its own names. */
  spellOut(formula: string, row: number): string;
}

/** Absent for a sheet that has none. */
export function wordsOf(workbook: LazyWorkbook): (sheet: SheetKey) => Words | undefined {
  const { file, editJournal } = workbook;
  const own = ownNamesOfSheets({ file, editJournal });
  const tables = tablesOf({ file, editJournal });
  const { added, renamed } = editJournal.sheets;
  const tableWords = JSON.stringify(tables);
  const readsTable = new RegExp([String.raw`\[`, ...tables.map(({ name }) => escapeRegExp(name))].join("|"), "i");
  return ({ unitId, sheetId }) => {
    const sheet =
      renamed.get(sheetId) ?? added.get(sheetId)?.name ?? file.sheets.find(({ id }) => id === sheetId)?.name;
    const names = new Map(
      own.flatMap((one) => (one.sheetName === sheet ? [[one.name.toLowerCase(), one.formula] as const] : [])),
    );
    if (unitId !== unitIdOf(file) || sheet === undefined || (names.size === 0 && tables.length === 0)) return undefined;
    const ofSheet = tables.filter(({ sheetName }) => sheetName === sheet);
    const isInTable = (row: number) =>
      ofSheet.some(({ area, headerRows }) => row >= area.startRow + headerRows && row <= area.endRow);
    return {
      key: [sheet, ...names.keys(), tableWords].join(" "),
      spellOut(formula, row) {
        const named = names.size > 0 ? qualifyNames(formula, sheet, (one) => names.get(one.toLowerCase())) : formula;
        if (tables.length === 0 || !readsTable.test(named)) return named;
        return resolveTableReferences(named, tables, { sheetName: sheet, ...(isInTable(row) && { row }) });
      },
    };
  };
}
