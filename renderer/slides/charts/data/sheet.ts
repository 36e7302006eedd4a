/** A chart's data as texts in a grid: the series' names in the first row, the categories in the first column. */
import type { ChartData } from "../sample-data.ts";

/** All rows are equally long. */
export type Sheet = readonly (readonly string[])[];

export interface Spot {
  readonly row: number;
  readonly col: number;
}

export const widthOf = (sheet: Sheet) => sheet[0]?.length ?? 0;

export function sheetOf({ categories, series }: ChartData): Sheet {
  const length = Math.max(categories.length, ...series.map(({ values }) => values.length));
  const columns = series.map(({ values, gaps }) => {
    const missing = new Set(gaps);
    return values.map((value, at) => (missing.has(at) ? "" : String(value)));
  });
  const rows = Array.from({ length }, (_, at) => [categories[at] ?? "", ...columns.map((texts) => texts[at] ?? "")]);
  return [["", ...series.map(({ name }) => name)], ...rows];
}

const isPercentage = (text: string) => /[%％]\s*$/.test(text);

/**
 * Reads a number as spreadsheets copy it or input methods type it. A blank text gives undefined, and one that is no
 * number NaN.
 */
export function parseValue(text: string, isWholePercent = false): number | undefined {
  const plain = text
    .normalize("NFKC")
    .replace("。", ".")
    .replace("−", "-")
    .replace(/[\s¥$€£]/g, "");
  if (plain === "") return undefined;
  const [, digits, percent] = plain.match(/^([+-]?(?:\d{1,3}(?:,\d{3})+|\d*)(?:\.\d*)?(?:e[+-]?\d+)?)(%?)$/i) ?? [];
  const value = digits ? Number(digits.replaceAll(",", "")) : Number.NaN;
  if (!Number.isFinite(value)) return Number.NaN;
  return percent && !isWholePercent ? Number((value / 100).toPrecision(15)) : value;
}

export const isFaulty = (text: string, { row, col }: Spot) => row > 0 && col > 0 && Number.isNaN(parseValue(text));

export function firstFault(sheet: Sheet): Spot | undefined {
  for (const [row, texts] of sheet.entries()) {
    const col = texts.findIndex((text, col) => isFaulty(text, { row, col }));
    if (col >= 0) return { row, col };
  }
  return undefined;
}

/** Tells whether the texts write 45 % as 45, as numbers beyond 1 show. Undefined without a number to tell by. */
function countsWholePercents(texts: readonly string[]): boolean | undefined {
  const numbers = texts.flatMap((text) => (isPercentage(text) ? [] : (parseValue(text) ?? [])));
  return numbers.length > 0 ? numbers.some((number) => Math.abs(number) > 1) : undefined;
}

/**
 * Reads a chart's data from a sheet. Blank rows and columns are left out. "12%" becomes 12 or 0.12, like the other
 * numbers of its series, or else like those of the other series. In a chart that `showsShares` as percentages, it is
 * always 0.12.
 */
export function dataOf([names = [], ...body]: Sheet, showsShares = false): ChartData {
  const isWritten = (text = "") => text.trim() !== "";
  const rows = body.filter((texts) => texts.some((text) => isWritten(text)));
  const elsewhere = countsWholePercents(rows.flatMap((texts) => texts.slice(1)));
  const series = names.flatMap((name, col) => {
    const texts = rows.map((row) => row[col] ?? "");
    if (col === 0 || !(isWritten(name) || texts.some(isWritten))) return [];
    const isWholePercent = !showsShares && (countsWholePercents(texts) ?? elsewhere);
    const values = texts.map((text) => parseValue(text, isWholePercent));
    const gaps = [...values.keys()].filter((at) => values[at] === undefined);
    return [{ name, values: values.map((value) => value ?? 0), gaps }];
  });
  return { categories: rows.map(([category = ""]) => category), series };
}

/** Whether a number format shows 0.12 as 12%. A quoted sign is only a character. */
export const isShareFormat = (format = "") => format.replace(/"[^"]*"|\\./g, "").includes("%");

/** Writes a block of texts into a sheet, which grows to hold it. */
export function written(sheet: Sheet, at: Spot, block: Sheet): Sheet {
  const width = block.reduce((widest, texts) => Math.max(widest, at.col + texts.length), widthOf(sheet));
  return Array.from({ length: Math.max(sheet.length, at.row + block.length) }, (_, row) =>
    Array.from({ length: width }, (_, col) => block[row - at.row]?.[col - at.col] ?? sheet[row]?.[col] ?? ""),
  );
}

export function withBlank(sheet: Sheet, axis: keyof Spot, index: number): Sheet {
  if (axis === "col") return sheet.map((texts) => texts.toSpliced(index, 0, ""));
  return sheet.toSpliced(index, 0, Array<string>(widthOf(sheet)).fill(""));
}

export function without(sheet: Sheet, axis: keyof Spot, index: number): Sheet {
  return axis === "col" ? sheet.map((texts) => texts.toSpliced(index, 1)) : sheet.toSpliced(index, 1);
}
