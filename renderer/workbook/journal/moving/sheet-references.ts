/** Adjusts references of charts and rules to a sheet whose rows and columns have moved. */
import {
  areaAddress,
  type CellArea,
  cellCountOf,
  columnLabel,
  FORMULA_MAX_COLUMN,
  FORMULA_MAX_ROW,
  parseArea,
} from "../../../../shared/workbook/index.ts";
import { readFormulaReferences, type Shift, shiftArea } from "../../../../xlsx-runtime/formulas/index.ts";

/** The adjusted reference. Undefined if all its cells were removed. References to other sheets don't change. */
export function shiftQualifiedReference(reference: string, sheetName: string, shift: Shift): string | undefined {
  const [only, ...others] = readFormulaReferences(reference);
  if (!only || others.length > 0 || only.qualifier !== sheetName) return reference;
  const area = shiftArea(only.area, shift);
  return area && `'${sheetName.replaceAll("'", "''")}'!${fixedAddress(area)}`;
}

function fixedAddress({ startRow, startColumn, endRow, endColumn }: CellArea): string {
  const isWholeColumns = startRow === 0 && endRow === FORMULA_MAX_ROW;
  const isWholeRows = startColumn === 0 && endColumn === FORMULA_MAX_COLUMN;
  const corner = (row: number, column: number) =>
    (isWholeRows ? "" : `$${columnLabel(column)}`) + (isWholeColumns ? "" : `$${row + 1}`);
  const [first, last] = [corner(startRow, startColumn), corner(endRow, endColumn)];
  return first === last && !isWholeColumns && !isWholeRows ? first : `${first}:${last}`;
}

/** The adjusted range of merged cells. Undefined if at most one cell is left. */
export function shiftA1Range(range: string, shift: Shift): string | undefined {
  const before = parseArea(range);
  const after = before && shiftArea(before, shift);
  return after && cellCountOf(after) > 1 ? areaAddress(after) : undefined;
}
