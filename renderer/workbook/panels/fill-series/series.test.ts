import { expect, test } from "vitest";
import {
  addMonthsToSerial,
  addWorkdaysToSerial,
  dateOfSerial,
  parseSeriesNumber,
  serialOfDate,
} from "../../numbers/serial-days.ts";
import { type FillOptions, fillSeriesBlocks, seriesValues } from "./series.ts";

const LINEAR: FillOptions = {
  direction: "columns",
  type: "linear",
  dateUnit: "day",
  step: 2,
  stop: null,
  trend: false,
};
const day = (text: string) => serialOfDate(new Date(`${text}T00:00:00Z`));
const days = (serials: readonly number[]) => serials.map((serial) => dateOfSerial(serial).toISOString().slice(0, 10));

test.each<[string, readonly number[], number, Partial<FillOptions>, readonly number[]]>([
  ["linear", [1], 5, {}, [1, 3, 5, 7, 9]],
  ["linear up to a stop", [1], 5, { stop: 6 }, [1, 3, 5]],
  ["linear downwards to a stop", [9], 5, { step: -3, stop: 3 }, [9, 6, 3]],
  ["growth", [3], 4, { type: "growth" }, [3, 6, 12, 24]],
  ["autofill", [2, 5], 5, { type: "autofill" }, [2, 5, 8, 11, 14]],
])("%s", (_, leading, count, options, values) => {
  expect(seriesValues(leading, count, { ...LINEAR, ...options })).toEqual(values);
});

test("a trend also replaces the cells from which it is computed", () => {
  const values = seriesValues([1, 2, 4], 4, { ...LINEAR, trend: true });
  expect(values.map((value) => value.toFixed(3))).toEqual(["0.833", "2.333", "3.833", "5.333"]);
});

test("series of months and years keep the day, or end with the month", () => {
  const dates = (first: string, count: number, dateUnit: FillOptions["dateUnit"]) =>
    days(seriesValues([day(first)], count, { ...LINEAR, type: "date", dateUnit, step: 1 }));
  expect(dates("2024-01-31", 4, "month")).toEqual(["2024-01-31", "2024-02-29", "2024-03-31", "2024-04-30"]);
  expect(dates("2024-02-29", 5, "year").slice(1)).toEqual(["2025-02-28", "2026-02-28", "2027-02-28", "2028-02-29"]);
  expect(addMonthsToSerial(29, 1)).toBe(60);
  expect(addMonthsToSerial(31.5, 1)).toBe(60.5);
});

test.each([
  ["2026-01-02", 1, "2026-01-05"],
  ["2026-01-03", 1, "2026-01-05"],
  ["2026-01-05", 5, "2026-01-12"],
  ["2026-01-05", -1, "2026-01-02"],
])("%s and %i workdays is %s", (from, workdays, to) => {
  expect(days([addWorkdaysToSerial(day(from), workdays)])).toEqual([to]);
});

test.each([
  ["1,5", 1.5],
  ["", null],
  ["2023-02-30", null],
  ["1900-02-29", 60],
  ["2026-01-05", day("2026-01-05")],
])("%s is read as %s", (text, value) => {
  expect(parseSeriesNumber(text, true)).toBe(value);
});

test("each column is continued from its own number, and a column without numbers isn't changed", () => {
  const matrix = [
    [1, "x", 10],
    [null, null, null],
    [null, null, null],
  ];
  expect(fillSeriesBlocks(matrix, LINEAR)).toEqual([
    { row: 1, column: 0, values: [[3], [5]] },
    { row: 1, column: 2, values: [[12], [14]] },
  ]);
  expect(fillSeriesBlocks([[5]], { ...LINEAR, stop: 9 }, 100)).toEqual([{ row: 1, column: 0, values: [[7], [9]] }]);
});

test.each<[string, Partial<FillOptions>]>([
  ["growing by one", { type: "growth", step: 1 }],
  ["with a step of zero", { step: 0 }],
  ["with a step too small for its numbers", { step: 1e-20 }],
  ["of dates that don't move on", { type: "date", dateUnit: "month", step: 0 }],
])("a series %s never reaches its stop value, so that it fills nothing beyond the selection", (_, options) => {
  expect(fillSeriesBlocks([[5]], { ...LINEAR, stop: 9, ...options }, 1_000_000)).toEqual([]);
  const selected = [[5], [null], [null]];
  const filled = fillSeriesBlocks(selected, { ...LINEAR, stop: 9, ...options });
  expect(filled).toEqual([{ row: 1, column: 0, values: [[5], [5]] }]);
});
