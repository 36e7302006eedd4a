import { sumOf } from "../../../shared/index.ts";
import type { WorkbookFile } from "../../../shared/workbook/index.ts";
import { MAX_GRID_NAMES } from "../features/index.ts";
import type { LazyWorkbook } from "../view/index.ts";

/** About half a gigabyte in the grid. */
const MAX_CELLS = 4_000_000;
/** With more of them the grid's engine holds up the page after every change that reaches them all. */
const MAX_FORMULAS = 300_000;

/** Whether the grid takes the whole workbook. Of a larger one it holds what is in sight. */
export function fitsIntoGrid({ sheets }: Pick<WorkbookFile, "sheets">): boolean {
  return sumOf(sheets.map((sheet) => sheet.storedCellCount ?? sheet.rowCount * sheet.columnCount)) <= MAX_CELLS;
}

/** Known once all of them were read. */
export function canGridCompute({ formulaText, file }: LazyWorkbook): boolean {
  const count = sumOf([...formulaText.values()].map((formulas) => formulas.size));
  return count <= MAX_FORMULAS && file.definedNames.filter(({ hidden }) => !hidden).length <= MAX_GRID_NAMES;
}
