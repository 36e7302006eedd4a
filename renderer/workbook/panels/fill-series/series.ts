/** Computes the values that the Series dialog writes, from the contents of the selected cells. */
import { FORMULA_MAX_ROW } from "../../../../shared/workbook/index.ts";
import { addMonthsToSerial, addWorkdaysToSerial } from "../../numbers/index.ts";

export const SERIES_TYPES = ["linear", "growth", "date", "autofill"] as const;
export const DATE_UNITS = ["day", "weekday", "month", "year"] as const;

export interface FillOptions {
  /** Whether a series runs along each row or along each column. */
  readonly direction: "rows" | "columns";
  readonly type: (typeof SERIES_TYPES)[number];
  readonly dateUnit: (typeof DATE_UNITS)[number];
  readonly step: number;
  readonly stop: number | null;
  readonly trend: boolean;
  readonly date1904?: boolean;
}

interface WriteBlock {
  /** The row, counted from the selection's top-left cell. */
  readonly row: number;
  readonly column: number;
  readonly values: readonly (readonly number[])[];
}

const MAX_VALUES = FORMULA_MAX_ROW + 1;

const areValid = ({ step, stop }: FillOptions) => Number.isFinite(step) && (stop === null || Number.isFinite(stop));

export function fillSeriesBlocks(
  matrix: readonly (readonly unknown[])[],
  options: FillOptions,
  countHint = 0,
): WriteBlock[] {
  const [height, width] = [matrix.length, matrix[0]?.length ?? 0];
  if (height === 0 || width === 0 || !areValid(options)) return [];
  const byRows = options.direction === "rows";
  const isOneCell = height * width === 1 && options.stop !== null && !options.trend;
  const length = isOneCell ? Math.min(Math.max(countHint, 1), MAX_VALUES) : byRows ? width : height;
  if (length < 2) return [];
  return Array.from({ length: byRows ? height : width }, (_, index): WriteBlock[] => {
    const cells = byRows ? (matrix[index] ?? []) : matrix.map((row) => row[index]);
    const isNumber = (value: unknown): value is number => typeof value === "number" && Number.isFinite(value);
    const end = cells.findIndex((value) => !isNumber(value));
    const leading = cells.slice(0, end < 0 ? length : Math.min(end, length)).filter(isNumber);
    if (leading.length === 0) return [];
    const start = options.trend ? 0 : options.type === "autofill" ? leading.length : 1;
    const values = seriesValues(leading, length, options, isOneCell).slice(start);
    if (values.length === 0) return [];
    return byRows
      ? [{ row: index, column: start, values: [values] }]
      : [{ row: start, column: index, values: values.map((value) => [value]) }];
  }).flat();
}

/**
 * The values of a series, beginning with the existing ones. It ends before its stop is exceeded. With `mustReachStop`,
 * it also ends where its values no longer change, since it would never reach the stop.
 */
export function seriesValues(
  leading: readonly number[],
  count: number,
  options: FillOptions,
  mustReachStop = false,
): number[] {
  const [first] = leading;
  if (first === undefined || !Number.isSafeInteger(count) || count < 1) return [];
  if (!leading.every(Number.isFinite) || !areValid(options)) return [];
  const { type, step, stop, trend } = options;
  if (trend && (type === "linear" || type === "growth")) {
    if (type === "growth" && leading.some((value) => value <= 0)) return [];
    return upTo(stop, trendLine(leading, count, type, step));
  }
  if (type === "autofill") {
    const increment = leading[1] === undefined ? 1 : leading[1] - first;
    const values = leading.slice(0, count);
    while (values.length < count) values.push((values.at(-1) ?? first) + increment);
    return upTo(stop, values, increment >= 0);
  }
  const values = [first];
  while (values.length < count) {
    const before = values.at(-1) ?? first;
    const value = nextValue(values, options);
    if (isPast(stop, value, value >= before) || (mustReachStop && value === before)) break;
    values.push(value);
  }
  return values;
}

function nextValue(values: readonly number[], { type, step, dateUnit, date1904 }: FillOptions): number {
  const [first = 0] = values;
  const last = values.at(-1) ?? first;
  if (type === "linear") return last + step;
  if (type === "growth") return last * step;
  switch (dateUnit) {
    case "day":
      return last + step;
    case "weekday":
      return addWorkdaysToSerial(last, step, date1904);
    // Months are counted from the first value, so that the 31st comes back after a short month.
    case "month":
      return addMonthsToSerial(first, step * values.length, date1904);
    case "year":
      return addMonthsToSerial(first, 12 * step * values.length, date1904);
  }
}

const isPast = (stop: number | null, value: number, isRising: boolean): boolean =>
  !Number.isFinite(value) || (stop !== null && (isRising ? value > stop : value < stop));

function upTo(stop: number | null, values: readonly number[], rising?: boolean): number[] {
  const end = values.findIndex((value, at) =>
    isPast(at > 0 ? stop : null, value, rising ?? value >= (values[at - 1] ?? value)),
  );
  return end < 0 ? [...values] : values.slice(0, end);
}

/** The straight line with the least squares through the values, or through their logarithms. */
function trendLine(leading: readonly number[], count: number, type: "linear" | "growth", step: number): number[] {
  const isGrowth = type === "growth";
  const points = isGrowth ? leading.map(Math.log) : leading;
  const middle = (points.length - 1) / 2;
  const mean = points.reduce((sum, value) => sum + value, 0) / points.length;
  const spread = points.reduce((sum, _, at) => sum + (at - middle) ** 2, 0);
  const slope =
    spread === 0
      ? isGrowth
        ? Math.log(step > 0 ? step : 1)
        : step
      : points.reduce((sum, value, at) => sum + (at - middle) * (value - mean), 0) / spread;
  return Array.from({ length: count }, (_, at) => {
    const value = mean + slope * (at - middle);
    return isGrowth ? Math.exp(value) : value;
  });
}
