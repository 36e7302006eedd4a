import { cellAddress } from "../../../../shared/workbook/index.ts";
import type { FormulaCell } from "../../formulas/index.ts";

const LISTED = 10;

export const labelOf = ({ sheetName, row, column, formula }: FormulaCell) =>
  `${sheetName}!${cellAddress(row, column)}: ${formula}`;

/** Combines all cases of a problem to a single warning, which names the first one. */
export function told(found: readonly string[], problem: string): string[] {
  if (found.length === 0) return [];
  const more = found.length > LISTED ? [`…${found.length - LISTED} more`] : [];
  return [`${problem}: ${[...found.slice(0, LISTED), ...more].join("; ")}`];
}
