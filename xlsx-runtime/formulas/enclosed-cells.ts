import { rewriteCode } from "./segments.ts";
import { cornersOf, cornersText } from "./tokens.ts";

const CELL = String.raw`\$?[A-Z]{1,3}\$?\d{1,7}`;
const SEVERAL = new RegExp(String.raw`(?<![\p{L}\p{N}_.$:])${CELL}(?::${CELL}){2,}(?![\p{L}\p{N}_.(!:\[])`, "giu");

/**
 * Replaces references with more than two cells, such as A2:A5:A9, by the smallest range that contains all of them.
 * Engines only support two.
 */
export function encloseCells(formula: string): string {
  return rewriteCode(formula, (code) =>
    code.replace(SEVERAL, (cells) => {
      const corners = cornersOf(cells);
      const rows = corners.map(({ row = 0 }) => row);
      const columns = corners.map(({ column = 0 }) => column);
      const at = (row: number, column: number) => ({ row, column, fixedRow: true, fixedColumn: true });
      return cornersText([at(Math.min(...rows), Math.min(...columns)), at(Math.max(...rows), Math.max(...columns))]);
    }),
  );
}
