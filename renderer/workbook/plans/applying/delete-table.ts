/**
 * Converts a table to plain cells. They keep its colours, and formulas refer to them by address instead of by column
 * name.
 */
import { cellCountOf, type SheetTable } from "../../../../shared/workbook/index.ts";
import { type FormulaTable, resolveTableReferences } from "../../../../xlsx-runtime/formulas/index.ts";
import { formulaCellsOf } from "../../formulas/index.ts";
import { tableLook, withTableLook } from "../../grid-extensions/index.ts";
import { gridContent, type PlacedCell, writeGridCells } from "./grid-cells.ts";
import { type PlanTarget, sheetOf } from "./target.ts";

/** Larger tables lose their colours, since formatting so many cells would block the page. */
const MAX_COLOURED_CELLS = 200_000;

export function namePlainCells(target: PlanTarget, table: FormulaTable): void {
  const { runtime, workbook } = target;
  const isNamed = (formula: string) => formula.toLowerCase().includes(table.name.toLowerCase());
  const cells = new Map<string, PlacedCell[]>();
  for (const { sheetName, row, column, formula } of formulaCellsOf(runtime, workbook)) {
    const isInside =
      sheetName === table.sheetName && row >= table.area.startRow && row <= table.area.endRow && formula.includes("[");
    if (!isInside && !isNamed(formula)) continue;
    const plain = resolveTableReferences(formula, [table], { sheetName, row });
    if (plain === formula) continue;
    const placed = cells.get(sheetName) ?? [];
    placed.push({ row, column, data: gridContent({ value: null, formula: plain }) });
    cells.set(sheetName, placed);
  }
  for (const sheet of workbook.getSheets()) writeGridCells(target, sheet, cells.get(sheet.getSheetName()) ?? []);
  for (const name of workbook.getDefinedNames()) {
    const reference = name.getFormulaOrRefString();
    if (isNamed(reference)) name.setRef(resolveTableReferences(reference, [table]));
  }
}

/** Makes the formats that cells have from their table their own. */
export async function keepTableLook(target: PlanTarget, sheetId: string, table: SheetTable): Promise<void> {
  const { range } = table;
  if (cellCountOf(range) > MAX_COLOURED_CELLS) return;
  await target.load(sheetId, range);
  target.assertCurrent();
  const sheet = sheetOf(target, sheetId);
  const matrix = sheet.getSheet().getCellMatrix();
  const styles = target.workbook.getWorkbook().getStyles();
  const defaultColor = target.state.file.styles[0]?.fontColor;
  const cells: PlacedCell[] = [];
  for (let row = range.startRow; row <= range.endRow; row++)
    for (let column = range.startColumn; column <= range.endColumn; column++) {
      const look = tableLook(table, row, column);
      const shown = withTableLook(look, styles.get(matrix.getValue(row, column)?.s) ?? {}, defaultColor);
      const kept = (["bg", "cl", "bl", "bd"] as const).filter((property) => look[property]);
      if (kept.length > 0)
        cells.push({
          row,
          column,
          data: { s: Object.fromEntries(kept.map((property) => [property, shown[property]])) },
        });
    }
  writeGridCells(target, sheet, cells);
}
