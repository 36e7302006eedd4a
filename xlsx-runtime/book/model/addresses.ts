/** The model counts rows and columns from 1, unlike the rest of the program. */
import { areaAddress, cellAddress, parseArea } from "../../../shared/workbook/index.ts";
import type { CellRange } from "./cell.ts";

export const addressOf = (row: number, col: number): string => cellAddress(row - 1, col - 1);

export function refOf({ startRow, startCol, endRow, endCol }: CellRange): string {
  return areaAddress({ startRow: startRow - 1, startColumn: startCol - 1, endRow: endRow - 1, endColumn: endCol - 1 });
}

export function rangeOf(ref: string): CellRange | undefined {
  const area = parseArea(ref);
  return (
    area && {
      startRow: area.startRow + 1,
      startCol: area.startColumn + 1,
      endRow: area.endRow + 1,
      endCol: area.endColumn + 1,
    }
  );
}
