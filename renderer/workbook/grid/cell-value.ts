import { CellValueType, type ICellData, type IDocumentData, type Nullable, type Worksheet } from "@univerjs/core";
import type { CellScalar } from "../../../shared/workbook/index.ts";

export function gridValue(value: CellScalar): Pick<ICellData, "v" | "t"> {
  if (value === null) return {};
  if (typeof value === "boolean") return { v: value ? 1 : 0, t: CellValueType.BOOLEAN };
  if (typeof value === "number") return { v: value, t: CellValueType.NUMBER };
  // The type is set explicitly, or a number stored as text would become a number.
  return {
    v: value,
    t: value.trim() && Number.isFinite(Number(value)) ? CellValueType.FORCE_STRING : CellValueType.STRING,
  };
}

/** The plain text of a cell with several formats, with "\n" between lines. */
export function plainTextOf(document: Nullable<IDocumentData>): string {
  return (document?.body?.dataStream ?? "").replace(/\r\n$/, "").replaceAll("\r", "\n");
}

/** Whether a cell has contents. A cell record may also exist only for its format. */
export const hasContent = (cell: Nullable<ICellData>): boolean =>
  Boolean(cell && (cell.f || cell.si || cell.p || (cell.v ?? "") !== ""));

/**
 * The number format of a cell. It isn't taken from the displayed cell, for which the grid would measure each number of
 * a long list.
 */
export function formatAt(sheet: Worksheet, row: number, column: number): string | undefined {
  return sheet.getComposedCellStyleByCellData(row, column, sheet.getCellRaw(row, column)).n?.pattern;
}
