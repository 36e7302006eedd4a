import type { IDiscreteRange } from "@univerjs/sheets";
import { PREDEFINED_HOOK_NAME_PASTE } from "@univerjs/sheets-ui";
import type { CellArea } from "../../../../shared/workbook/index.ts";

export const isCut = (copy: { readonly copyType?: string } | undefined): boolean => copy?.copyType === "CUT";

/** From its first cell to its last. */
export const areaOf = ({ rows, cols }: IDiscreteRange): CellArea => ({
  startRow: rows[0] ?? 0,
  endRow: rows.at(-1) ?? -1,
  startColumn: cols[0] ?? 0,
  endColumn: cols.at(-1) ?? -1,
});

/** The same, unless a filter has parted its rows. */
export function wholeArea(range: IDiscreteRange): CellArea | undefined {
  const area = areaOf(range);
  return area.endRow - area.startRow + 1 === range.rows.length ? area : undefined;
}

/**
 * Whether a filter has parted the copied rows: formulas would miss what stood between them. So they come as their values,
 * unless people ask for formulas.
 */
export function comesAsValues(copied: IDiscreteRange, pasteType: string): boolean {
  return !wholeArea(copied) && pasteType !== PREDEFINED_HOOK_NAME_PASTE.SPECIAL_PASTE_FORMULA;
}
