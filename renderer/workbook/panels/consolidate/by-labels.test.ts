import { expect, test } from "vitest";
import { buildConsolidateByLabels, type LabelledArea } from "./by-labels.ts";

const area = (sheet: string, width: number, labels: readonly string[]): LabelledArea => ({
  columnReference: (column) => `${sheet}!${"ABC"[column]}`,
  width,
  labels,
});
const JANUARY = area("Jan", 3, ["Tea", "", "Milk"]);
const MAY = area("May", 2, ["Milk", "Rice"]);

test("the sources of each label refer to the areas that contain it", () => {
  expect(buildConsolidateByLabels("sum", [JANUARY, MAY], { row: 2, column: 1 })).toEqual([
    ["Tea", "=SUMIF(Jan!A,$B3,Jan!B)", "=SUMIF(Jan!A,$B3,Jan!C)"],
    ["Milk", "=SUMIF(Jan!A,$B4,Jan!B)+SUMIF(May!A,$B4,May!B)", "=SUMIF(Jan!A,$B4,Jan!C)"],
    ["Rice", "=SUMIF(May!A,$B5,May!B)", ""],
  ]);
  expect(buildConsolidateByLabels("average", [MAY], { row: 0, column: 0 })[0]?.[1]).toBe(
    "=(SUMIF(May!A,$A1,May!B))/(COUNTIF(May!A,$A1))",
  );
});

test("data that can't be consolidated by labels are refused", () => {
  expect(() => buildConsolidateByLabels("max", [JANUARY], { row: 0, column: 0 })).toThrow();
  expect(() => buildConsolidateByLabels("sum", [area("X", 1, ["a"])], { row: 0, column: 0 })).toThrow();
  expect(() => buildConsolidateByLabels("sum", [area("X", 2, ["", ""])], { row: 0, column: 0 })).toThrow();
});
