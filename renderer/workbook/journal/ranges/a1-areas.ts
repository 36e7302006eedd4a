/** Areas in A1 form, whole columns and rows among them. */
import { columnOfLabel } from "../../../../shared/workbook/index.ts";

/** The rows of whole columns are null, and so are the columns of whole rows. */
export interface OpenArea {
  readonly startRow: number | null;
  readonly endRow: number | null;
  readonly startColumn: number | null;
  readonly endColumn: number | null;
}

const CELL = /^([A-Z]+)(\d+)$/;

/** Also several cells joined by colons: the area around them all. */
export function parseA1Area(text: string): OpenArea | undefined {
  const plain = text.trim().toUpperCase().replaceAll("$", "");
  const [, left, right] = /^([A-Z]+):([A-Z]+)$/.exec(plain) ?? [];
  if (left && right) {
    const columns = [columnOfLabel(left), columnOfLabel(right)];
    return { startRow: null, endRow: null, startColumn: Math.min(...columns), endColumn: Math.max(...columns) };
  }
  const [, top, bottom] = /^(\d+):(\d+)$/.exec(plain) ?? [];
  if (top && bottom) {
    const rows = [Number(top) - 1, Number(bottom) - 1];
    return { startRow: Math.min(...rows), endRow: Math.max(...rows), startColumn: null, endColumn: null };
  }
  const cells = plain.split(":").map((part) => CELL.exec(part));
  const found = cells.flatMap((cell) =>
    cell ? [{ row: Number(cell[2]) - 1, column: columnOfLabel(cell[1] ?? "") }] : [],
  );
  if (found.length < cells.length) return undefined;
  const [rows, columns] = [found.map(({ row }) => row), found.map(({ column }) => column)];
  return {
    startRow: Math.min(...rows),
    endRow: Math.max(...rows),
    startColumn: Math.min(...columns),
    endColumn: Math.max(...columns),
  };
}
