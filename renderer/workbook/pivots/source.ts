import type { CellArea, CellPosition } from "../../../shared/workbook/index.ts";
import { DAYS_FROM_1900 } from "../../../xlsx-runtime/formulas/index.ts";
import { readPlainNumber, readTypedNumber, shownNumber, storedDigits } from "../../../xlsx-runtime/numbers/index.ts";
import { type PlanTarget, sheetOf, sizeOf } from "../plans/index.ts";
import type { AreaCells } from "../reading/index.ts";
import type { SourceCell } from "./compute.ts";

/** The key for comparing names. Case and surrounding spaces don't matter. */
export const keyOf = (name: string) => name.trim().toLowerCase();

/**
 * Whether a field's name means a date: programs write the same heading as "2027年1月", "2027/1/1" or the plain number
 * of the day.
 */
function isNameOf(name: string, value: number, date1904: boolean): boolean {
  const read = readTypedNumber(name, new Date().getFullYear()) ?? readPlainNumber(name);
  return read !== undefined && read.value === (date1904 && read.isDate ? value + DAYS_FROM_1900 : value);
}

/**
 * The field name for a column heading: the cell's displayed text, regardless of the column's width. Existing fields of
 * a pivot table keep their names.
 */
export function headingAt(
  cells: AreaCells,
  { row, column }: CellPosition,
  date1904 = false,
  known: readonly string[] = [],
): string {
  const { value } = cells.at(row, column);
  if (typeof value === "boolean") return String(value).toUpperCase();
  if (typeof value !== "number") return value ?? "";
  const format = cells.formatAt(row, column) ?? "General";
  const shown = (format !== "General" && shownNumber(format, value, date1904)) || storedDigits(value);
  if (known.some((name) => keyOf(name) === keyOf(shown))) return shown;
  return known.find((name) => isNameOf(name, value, date1904)) ?? shown;
}

/** Reads the source of a pivot table. The first row has the headers. Fields in `known` keep their names. */
export async function readPivotSource(
  target: PlanTarget,
  sheetId: string,
  area: CellArea,
  known?: readonly string[],
): Promise<SourceCell[][]> {
  await target.settle();
  // The cells are loaded with their formats, since numbers in labels are displayed with these.
  await target.load(sheetId, area);
  const cells = await target.readCells(sheetId, area);
  target.assertCurrent();
  const sheet = sheetOf(target, sheetId);
  const { date1904 } = target.state.file;
  const { rows, columns } = sizeOf(area);
  return Array.from({ length: rows }, (_, down) =>
    Array.from({ length: columns }, (__, right): SourceCell => {
      const [row, column] = [area.startRow + down, area.startColumn + right];
      const { value } = cells.at(row, column);
      if (down === 0) return { value, text: headingAt(cells, { row, column }, date1904, known) };
      if (typeof value === "boolean") return { value, text: String(value).toUpperCase() };
      if (typeof value !== "number") return { value, text: value ?? "" };
      let text: string | undefined;
      return {
        value,
        // The text is computed on demand, since that is slow and only a few columns need it.
        get text() {
          text ??= sheet.getRange(row, column).getDisplayValue() || String(value);
          return text;
        },
        ...(date1904 && { serial: value + DAYS_FROM_1900 }),
      };
    }),
  );
}
