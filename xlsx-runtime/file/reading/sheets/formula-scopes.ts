/** Finds out what defined names and tables mean in the formulas of a file. */
import { getOrCreate } from "../../../../shared/index.ts";
import type { DefinedName, SheetTable } from "../../../../shared/workbook/index.ts";
import { type FormulaScope, type FormulaTable, qualifierOf } from "../../../formulas/index.ts";

interface DescribedSheet {
  readonly name: string;
  readonly tables: readonly SheetTable[];
}

export const formulaTables = (sheets: readonly DescribedSheet[]): FormulaTable[] =>
  sheets.flatMap(({ name: sheetName, tables }) =>
    tables.flatMap(({ name, range: area, headerRowCount: headerRows, totalsRowCount: totalsRows = 0, columns = [] }) =>
      name ? { name, sheetName, area, headerRows, totalsRows, columns } : [],
    ),
  );

/**
 * Returns a function that gives the scope of a sheet's formulas. `sheets` may still be filled afterwards, since it is
 * only read for the first formula.
 */
export function formulaScopes(names: readonly DefinedName[], sheets: readonly DescribedSheet[]): ScopeOfSheet {
  const known = new Map<string, FormulaScope>();
  let tables: readonly FormulaTable[] | undefined;
  let meanings: ReadonlyMap<string, string> | undefined;
  const keyOf = (name: string, sheet = "") => `${sheet}!${name}`.toLowerCase();
  const find = (name: string, sheet?: string) => {
    meanings ??= new Map(
      names.map((one) => [
        keyOf(one.name, one.sheetIndex === undefined ? undefined : sheets[one.sheetIndex]?.name),
        one.formula,
      ]),
    );
    return meanings.get(keyOf(name, sheet));
  };
  return (sheetName) =>
    getOrCreate(known, sheetName, () => ({
      sheetName,
      get tables() {
        tables ??= formulaTables(sheets);
        return tables;
      },
      meaningOf(word) {
        if (names.length === 0) return undefined;
        const [, prefix, name = word] = /^(.*!)(.*)$/s.exec(word) ?? [];
        return find(name, prefix ? qualifierOf(prefix) : sheetName) ?? find(name);
      },
    }));
}

type ScopeOfSheet = (sheetName: string) => FormulaScope;
