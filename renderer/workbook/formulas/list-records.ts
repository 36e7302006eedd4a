/** Finds what the last records of a list have in common: their formulas, formats and kinds of values. */
import { CellValueType, type ICellData, type IStyleData, type Nullable } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { getFormatInfo } from "numfmt";
import { wholeNumbers } from "../../../shared/index.ts";
import type { CellArea } from "../../../shared/workbook/index.ts";
import { offsetFormula } from "../../../xlsx-runtime/formulas/index.ts";
import { formatAt, hasContent } from "../grid/index.ts";

/** The number of rows above that are examined. */
const LAST_RECORDS = 5;
/** How many of these must agree for a new record to take something over. */
export const MIN_ALIKE = 3;

export const rowsAbove = (row: number) =>
  Array.from({ length: Math.min(LAST_RECORDS, row) }, (_, distance) => row - 1 - distance);

export function formulaAt(sheet: FWorksheet, row: number, column: number): string {
  const cell = sheet.getSheet().getCellRaw(row, column);
  return cell?.f || cell?.si ? sheet.getRange(row, column).getFormula() : "";
}

/** The formula of a cell. Empty if it is an array formula. */
export const ownFormulaAt = (sheet: FWorksheet, row: number, column: number) =>
  sheet.getSheet().getCellRaw(row, column)?.ref ? "" : formulaAt(sheet, row, column);

export const cellsInRow = (sheet: FWorksheet, row: number): Readonly<Record<number, Nullable<ICellData>>> =>
  sheet.getSheet().getCellMatrix().getRow(row) ?? {};

export const columnsFilledIn = (sheet: FWorksheet, row: number): number[] =>
  Object.entries(cellsInRow(sheet, row)).flatMap(([column, cell]) => (hasContent(cell) ? Number(column) : []));

/** The value that enough of the last records have in common. In a shorter list, all of them must agree. */
function mostShared<Value>(records: readonly number[], of: (row: number) => Value): Value | undefined {
  const minAlike = Math.min(MIN_ALIKE, records.length);
  const counts = new Map<string | undefined, number>();
  for (const row of records) {
    const value = of(row);
    const key = JSON.stringify(value);
    const count = (counts.get(key) ?? 0) + 1;
    if (count === minAlike) return value;
    counts.set(key, count);
  }
  return undefined;
}

/** The formulas that the last records of a list share, by column, adjusted to the row of a new record. */
export function sharedFormulas(
  sheet: FWorksheet,
  records: readonly number[],
  row: number,
): ReadonlyMap<number, string> {
  const shared = new Map<number, string>();
  for (const column of new Set(records.flatMap((at) => columnsFilledIn(sheet, at)))) {
    const formula = mostShared(records, (at) => {
      const own = ownFormulaAt(sheet, at, column);
      return own && offsetFormula(own, row - at, 0);
    });
    if (formula) shared.set(column, formula);
  }
  return shared;
}

/** The format properties that the last records of a list share in a column. */
export function sharedFormat(sheet: FWorksheet, records: readonly number[], column: number): IStyleData {
  const model = sheet.getSheet();
  const formatOf = (row: number) => model.getComposedCellStyleByCellData(row, column, model.getCellRaw(row, column));
  const formats = new Map(records.map((row) => [row, formatOf(row)]));
  const properties = new Set([...formats.values()].flatMap((format) => Object.keys(format) as (keyof IStyleData)[]));
  const shared = [...properties].map((property) => {
    const value = mostShared(records, (row) => formats.get(row)?.[property]);
    return [property, value] as const;
  });
  return Object.fromEntries(shared.filter(([, value]) => value !== undefined && value !== null));
}

type RecordKind = "text" | "day" | "share" | "amount";

/** The kind of value that a number with this format is. */
export function kindOfFormat(format = "General"): Exclude<RecordKind, "text"> {
  if (format === "General") return "amount";
  const { isDate, isPercent } = getFormatInfo(format);
  return isDate ? "day" : isPercent ? "share" : "amount";
}

export function kindAt(sheet: FWorksheet, row: number, column: number): RecordKind {
  const cell = sheet.getSheet().getCellRaw(row, column);
  if (!cell?.f && !cell?.si && cell?.t !== CellValueType.NUMBER && typeof cell?.v !== "number") return "text";
  return kindOfFormat(formatAt(sheet.getSheet(), row, column));
}

/**
 * Whether a row at the top of a list is another heading, such as days or units. Most of its cells then differ in kind
 * from those below.
 */
export function isUnlikeRecords(sheet: FWorksheet, { startColumn, endColumn, endRow }: CellArea, row: number): boolean {
  const last = rowsAbove(endRow + 1).filter((at) => at > row);
  let [filled, unlike] = [0, 0];
  for (let column = startColumn; column <= endColumn; column++) {
    const isFilled = (at: number) => hasContent(sheet.getSheet().getCellRaw(at, column));
    if (!isFilled(row)) continue;
    filled++;
    const below = last.filter(isFilled);
    const kind = kindAt(sheet, row, column);
    // Most rows below are enough, since in a short list, another heading may be among them.
    if (below.filter((at) => kindAt(sheet, at, column) !== kind).length > below.length / 2) unlike++;
  }
  return unlike >= MIN_ALIKE && unlike > filled / 2;
}

/** Whether a column has codes. In exported files these are texts, but people type them as numbers. */
function areCodes(sheet: FWorksheet, rows: readonly number[], column: number): boolean {
  const kinds = new Set(rows.map((row) => kindAt(sheet, row, column)));
  const isOfDigits = (row: number) => /^\d+$/.test(String(sheet.getSheet().getCellRaw(row, column)?.v));
  return kinds.has("text") && kinds.has("amount") && rows.every(isOfDigits);
}

/** Whether most rows have this kind of value. A single amount may be a text, as exported files have them. */
function isKindOfMost(sheet: FWorksheet, rows: readonly number[], row: number, column: number): boolean {
  const kind = kindAt(sheet, row, column);
  return rows.filter((at) => kindAt(sheet, at, column) === kind).length > rows.length / 2;
}

/**
 * Whether cells right below a list are similar to its records: amounts below amounts, texts below texts, and the same
 * formulas. Undefined if there are no values to compare.
 */
export function areLikeRecords(
  sheet: FWorksheet,
  { startRow, endRow, startColumn: column }: CellArea,
): boolean | undefined {
  const isFilled = (row: number) => hasContent(sheet.getSheet().getCellRaw(row, column));
  const filled = wholeNumbers(startRow, endRow).filter(isFilled);
  const above = rowsAbove(startRow).filter(isFilled);
  const [last] = above;
  let isKnown = false;
  for (const row of filled) {
    const formula = formulaAt(sheet, row, column);
    const isOwn = /[\p{L}_]/u.test(formula);
    const isLike = isOwn
      ? rowsAbove(row).some((at) => formula === offsetFormula(formulaAt(sheet, at, column), row - at, 0))
      : last === undefined ||
        kindAt(sheet, row, column) === kindAt(sheet, last, column) ||
        isKindOfMost(sheet, above, row, column) ||
        areCodes(sheet, [row, last], column);
    if (!isLike) return false;
    isKnown ||= isOwn || last !== undefined;
  }
  return isKnown || undefined;
}
