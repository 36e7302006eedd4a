import type { IDiscreteRange } from "@univerjs/sheets";
import { PREDEFINED_HOOK_NAME_PASTE } from "@univerjs/sheets-ui";
import type { CellArea } from "../../../../shared/workbook/index.ts";

export const isCut = (copy: { readonly copyType?: string } | undefined): boolean => copy?.copyType === "CUT";

/** The area from the first copied cell to the last, including rows that a filter hides. */
export const areaOf = ({ rows, cols }: IDiscreteRange): CellArea => ({
  startRow: rows[0] ?? 0,
  endRow: rows.at(-1) ?? -1,
  startColumn: cols[0] ?? 0,
  endColumn: cols.at(-1) ?? -1,
});

/** The copied area, or undefined if a filter hides rows within it. */
export function wholeArea(range: IDiscreteRange): CellArea | undefined {
  const area = areaOf(range);
  return area.endRow - area.startRow + 1 === range.rows.length ? area : undefined;
}

/**
 * Whether formulas are pasted as values. This is so if a filter hides rows within the copied area, since the formulas
 * would read other rows then. People can still choose to paste formulas.
 */
export function isPastedAsValues(copied: IDiscreteRange, pasteType: string): boolean {
  return !wholeArea(copied) && pasteType !== PREDEFINED_HOOK_NAME_PASTE.SPECIAL_PASTE_FORMULA;
}
