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
  const rows = Array.from({ length }, (_, at) => [
    categories[at] ?? "",
    ...series.map(({ values }) => String(values[at] ?? "")),
  ]);
  return [["", ...series.map(({ name }) => name)], ...rows];
}

/** Reads numbers as spreadsheets copy them and input methods type them. A blank is 0; NaN for what is no number. */
export function parseValue(text: string): number {
  const plain = text
    .normalize("NFKC")
    .replace("。", ".")
    .replace("−", "-")
    .replace(/[\s¥$€£]/g, "");
  if (plain === "") return 0;
  const [, digits, percent] = plain.match(/^([+-]?(?:\d{1,3}(?:,\d{3})+|\d*)(?:\.\d*)?(?:e[+-]?\d+)?)(%?)$/i) ?? [];
  const value = digits ? Number(digits.replaceAll(",", "")) : Number.NaN;
  if (!Number.isFinite(value)) return Number.NaN;
  return percent ? Number((value / 100).toPrecision(15)) : value;
}

export const isFaulty = (text: string, { row, col }: Spot) => row > 0 && col > 0 && Number.isNaN(parseValue(text));

export function firstFault(sheet: Sheet): Spot | undefined {
  for (const [row, texts] of sheet.entries()) {
    const col = texts.findIndex((text, col) => isFaulty(text, { row, col }));
    if (col >= 0) return { row, col };
  }
  return undefined;
}

/** Rows and columns that are wholly blank are left out. */
export function dataOf([names = [], ...body]: Sheet): ChartData {
  const isWritten = (text = "") => text.trim() !== "";
  const rows = body.filter((texts) => texts.some((text) => isWritten(text)));
  const series = names.flatMap((name, col) =>
    col > 0 && (isWritten(name) || rows.some((texts) => isWritten(texts[col])))
      ? [{ name, values: rows.map((texts) => parseValue(texts[col] ?? "")) }]
      : [],
  );
  return { categories: rows.map(([category = ""]) => category), series };
}

/** The sheet grows to hold the block. */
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
