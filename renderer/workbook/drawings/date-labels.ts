/** Recognises dates as the categories of a chart, although cells store them as numbers. */
import type { FWorksheet } from "@univerjs/sheets/facade";
import { type CellArea, type CellScalar, type ChartSeries, cellCountOf } from "../../../shared/workbook/index.ts";
import { showsDays } from "../../../xlsx-runtime/formulas/index.ts";
import { shownNumber } from "../../../xlsx-runtime/numbers/index.ts";
import { formatAt } from "../grid/index.ts";

/** Returns the number format of a cell. */
export type FormatAt = (row: number, column: number) => string | undefined;

export function formatsOf(sheet: FWorksheet): FormatAt {
  return (row, column) => formatAt(sheet.getSheet(), row, column);
}

type Values = readonly (readonly CellScalar[])[];

function dateFormat(value: CellScalar | undefined, pattern: string | undefined): string | undefined {
  return typeof value === "number" && pattern !== undefined && showsDays(pattern) ? pattern : undefined;
}

/** The displayed text of a date. Other values are returned as they are. */
export function dateLabel(value: CellScalar, pattern: string | undefined, date1904 = false): CellScalar {
  const format = dateFormat(value, pattern);
  return format === undefined ? value : (shownNumber(format, Number(value), date1904) ?? value);
}

/** The values of an area, with dates in the first row and column as texts, since charts take their names from there. */
export function withDateLabels(
  values: Values,
  { startRow, startColumn }: CellArea,
  formatAt: FormatAt,
  date1904 = false,
): CellScalar[][] {
  const formatOf = (down: number, right: number) =>
    dateFormat(values[down]?.[right], formatAt(startRow + down, startColumn + right));
  // If there are more dates below, the first one is a value, and not a header.
  const isLabel = (down: number, right: number, width: number) =>
    right === 0 ? width > 1 : down === 0 && values.length > 1 && formatOf(1, right) === undefined;
  return values.map((row, down) =>
    row.map((value, right) =>
      isLabel(down, right, row.length)
        ? dateLabel(value, formatAt(startRow + down, startColumn + right), date1904)
        : value,
    ),
  );
}

/** The categories for cells with only dates: their numbers, and the format for displaying them. */
export function dateCategories(
  values: readonly CellScalar[],
  areas: readonly CellArea[],
  formatAt: FormatAt,
): Pick<ChartSeries, "categories" | "categoryFormat"> | undefined {
  const patterns = areas.flatMap((area) =>
    Array.from({ length: cellCountOf(area) }, (_, at) => {
      const { startRow, startColumn, endRow } = area;
      return endRow > startRow ? formatAt(startRow + at, startColumn) : formatAt(startRow, startColumn + at);
    }),
  );
  const formats = values.map((value, at) => dateFormat(value, patterns[at]));
  if (!formats[0] || formats.includes(undefined)) return undefined;
  return { categories: values.map(String), categoryFormat: formats[0] };
}
