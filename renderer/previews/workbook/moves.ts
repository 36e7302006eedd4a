/** Moving the selected cell with the keyboard. */
import { clamp } from "../../../shared/index.ts";
import type { CellPosition } from "../../../shared/workbook/index.ts";
import type { SheetModel } from "./sheet-model.ts";

interface PressedKey {
  readonly key: string;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
}

export function cellAfterKey(
  model: SheetModel,
  from: CellPosition,
  { key, ctrlKey, metaKey }: PressedKey,
  pageHeight: number,
): CellPosition | undefined {
  const { rows, columns } = model;
  const area = model.areaOf(from);
  const toEnd = ctrlKey || metaKey;
  const last = { row: rows.next(rows.count, -1), column: columns.next(columns.count, -1) };
  const first = { row: rows.next(-1, 1), column: columns.next(-1, 1) };
  const page = (direction: 1 | -1) => {
    const row = clamp(rows.at(rows.start(from.row) + direction * pageHeight), 0, rows.count - 1);
    return { ...from, row: rows.size(row) > 0 ? row : rows.next(row, direction) };
  };
  switch (key) {
    case "ArrowDown":
      return { ...from, row: toEnd ? last.row : rows.next(area.endRow, 1) };
    case "ArrowUp":
      return { ...from, row: toEnd ? first.row : rows.next(area.startRow, -1) };
    case "ArrowRight":
      return { ...from, column: toEnd ? last.column : columns.next(area.endColumn, 1) };
    case "ArrowLeft":
      return { ...from, column: toEnd ? first.column : columns.next(area.startColumn, -1) };
    case "PageDown":
      return page(1);
    case "PageUp":
      return page(-1);
    case "Home":
      return toEnd ? first : { ...from, column: first.column };
    case "End":
      return toEnd ? last : { ...from, column: last.column };
    default:
      return undefined;
  }
}
