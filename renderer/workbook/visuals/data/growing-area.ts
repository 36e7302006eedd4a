/**
 * Finds areas that grow with their list. People define them by names for charts, as in
 * OFFSET(Data!$A$2,0,0,COUNTA(Data!$A:$A)-1,1).
 */
import { CellValueType } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { type CellArea, FORMULA_MAX_COLUMN, FORMULA_MAX_ROW } from "../../../../shared/workbook/index.ts";
import { argumentsIn } from "../../../../xlsx-runtime/formulas/index.ts";
import { contentsOf, endOf, hasContent } from "../../grid/index.ts";

const GROWING = /^=?\s*OFFSET\((.*)\)\s*$/is;
const COUNTED = /\b(COUNTA?)\(([^()]+)\)/gi;
const WHOLE_NUMBERS = /^[+-]?\d+(?:[+-]\d+)*$/;

interface Place {
  readonly sheetId: string;
  readonly area: CellArea;
}

interface Cells {
  /** The area that a reference names. */
  locate(reference: string): Place | undefined;
  count(place: Place, onlyNumbers: boolean): number | undefined;
}

/** The present area of such a formula. Undefined for any other formula. */
export function growingArea(formula: string, { locate, count }: Cells): Place | undefined {
  const [from = "", ...given] = argumentsIn(GROWING.exec(formula)?.[1] ?? "");
  const base = locate(from);
  if (!base) return undefined;
  const { startRow, startColumn, endRow, endColumn } = base.area;
  const numbers = given.map((argument) => {
    const counted = argument.replace(COUNTED, (_, name: string, reference: string) => {
      const place = locate(reference);
      return String(place && count(place, name.toUpperCase() === "COUNT"));
    });
    const sum = counted.replace(/\s/g, "");
    if (sum === "") return undefined;
    return WHOLE_NUMBERS.test(sum) ? (sum.match(/[+-]?\d+/g) ?? []).reduce((a, b) => a + Number(b), 0) : Number.NaN;
  });
  const [down = 0, across = 0, height = endRow - startRow + 1, width = endColumn - startColumn + 1] = numbers;
  const [row, column] = [startRow + down, startColumn + across];
  const area = { startRow: row, startColumn: column, endRow: row + height - 1, endColumn: column + width - 1 };
  const isInside = row >= 0 && column >= 0 && area.endRow <= FORMULA_MAX_ROW && area.endColumn <= FORMULA_MAX_COLUMN;
  return height > 0 && width > 0 && isInside ? { sheetId: base.sheetId, area } : undefined;
}

export function countFilled(sheet: FWorksheet, area: CellArea, onlyNumbers: boolean): number {
  const [contentAt, end] = [contentsOf(sheet), endOf(sheet)];
  let count = 0;
  for (let row = area.startRow; row <= Math.min(area.endRow, end.row); row++)
    for (let column = area.startColumn; column <= Math.min(area.endColumn, end.column); column++) {
      const cell = contentAt(row, column);
      const isNumber = typeof cell?.v === "number" && cell.t !== CellValueType.BOOLEAN;
      if (onlyNumbers ? isNumber : hasContent(cell)) count++;
    }
  return count;
}
