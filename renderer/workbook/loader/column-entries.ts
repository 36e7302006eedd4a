import { BooleanNumber, type IColumnData, type IStyleData } from "@univerjs/core";
import type { CellStyle, WorksheetMetadata } from "../../../shared/workbook/index.ts";
import { columnPixels, withOutline } from "../grid/index.ts";

type ColumnEntry = Partial<IColumnData>;

/** A later span wins where two speak of the same column. */
export function buildColumnEntries(
  { columnWidths }: Pick<WorksheetMetadata, "columnWidths">,
  styles: readonly CellStyle[],
  columnCount: number,
  digitWidth: number,
  toStyle: (style: CellStyle, index: number) => IStyleData | string,
): Map<number, ColumnEntry> {
  const entries = new Map<number, ColumnEntry>();
  for (const { startColumn, endColumn, width, hidden, styleIndex, outlineLevel, collapsed } of columnWidths) {
    const style = styleIndex === undefined ? undefined : styles[styleIndex];
    const entry: ColumnEntry = {
      ...(width !== undefined && (width > 0 || !hidden) && { w: columnPixels(width, digitWidth) }),
      ...(hidden && { hd: BooleanNumber.TRUE }),
      ...((outlineLevel || collapsed) && withOutline({ level: outlineLevel ?? 0, collapsed: collapsed ?? false })),
      ...(style && styleIndex !== undefined && { s: toStyle(style, styleIndex) }),
    };
    for (let column = startColumn; column <= Math.min(endColumn, columnCount - 1); column++)
      entries.set(column, { ...entries.get(column), ...entry });
  }
  return entries;
}
