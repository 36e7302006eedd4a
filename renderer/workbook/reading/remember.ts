import { getOrCreate } from "../../../shared/index.ts";
import type { WorkbookCellRecord } from "../../../shared/workbook/index.ts";
import { cellKey } from "../journal/index.ts";
import type { LazyWorkbook } from "../view/index.ts";

/** Remembers the formulas of cells that were read, and their results in the file. */
export function rememberFormulas(
  { formulaText, cachedFormulaValues, formulasOfFile }: LazyWorkbook,
  sheetId: string,
  cells: readonly WorkbookCellRecord[],
): void {
  if (!cells.some(({ formula }) => formula)) return;
  const texts = getOrCreate(formulaText, sheetId, () => new Map());
  const values = getOrCreate(cachedFormulaValues, sheetId, () => new Map());
  // Until a save, both have the same cells. In a long list, each further map would take as long as reading the cells.
  const ofFile = getOrCreate(formulasOfFile, sheetId, () => texts);
  for (const { row, column, formula, value } of cells) {
    if (!formula) continue;
    const key = cellKey(row, column);
    texts.set(key, formula);
    values.set(key, value);
    if (ofFile !== texts) ofFile.set(key, formula);
  }
}
