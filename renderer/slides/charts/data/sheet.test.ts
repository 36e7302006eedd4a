import { expect, test } from "vitest";
import { parseTabSeparated } from "../../editor/tab-separated.ts";
import { dataOf, firstFault, isShareFormat, parseValue, sheetOf, written } from "./sheet.ts";

test.each([
  ["1,234.5", 1234.5],
  ["１２。５", 12.5],
  ["¥ 80", 80],
  ["-1.1%", -0.011],
  ["2e3", 2000],
  [" ", undefined],
  ["1,5", Number.NaN],
  ["12 件", Number.NaN],
  ["-", Number.NaN],
  ["0x10", Number.NaN],
  ["1e999", Number.NaN],
])("%s is read as %s", (text, value) => expect(parseValue(text)).toBe(value));

test.each([
  ["a\t1\r\nb\t2\r\n", "a|1/b|2"],
  ["\tx\t\n1", "|x|/1"],
  ['"two\nlines"\t"say ""hi"""', 'two lines|say "hi"'],
  ['5" pipe\t"a" b', '5" pipe|"a" b'],
])("%j is pasted as %s", (text, cells) => {
  const rows = parseTabSeparated(text).map((row) => row.join("|"));
  expect(rows.join("/")).toBe(cells);
});

test("values that are entered beyond the data extend them, without the empty rows and columns between", () => {
  const sheet = sheetOf({ categories: ["East"], series: [{ name: "Plan", values: [4] }] });
  const grown = written(written(sheet, { row: 3, col: 0 }, [["West", "7"]]), { row: 0, col: 3 }, [["Real"], ["9"]]);
  expect(dataOf(grown)).toEqual({
    categories: ["East", "West"],
    series: [
      { name: "Plan", values: [4, 7], gaps: [] },
      { name: "Real", values: [9, 0], gaps: [1] },
    ],
  });
  expect(firstFault(grown)).toBeUndefined();
  expect(firstFault(written(grown, { row: 1, col: 3 }, [["n/a"]]))).toEqual({ row: 1, col: 3 });
});

test.each([
  ["whole percents", ["45", "12%"], undefined, "45,12"],
  ["shares", ["0.45", "12%"], undefined, "0.45,0.12"],
  ["nothing, beside whole percents", ["12%", "7%"], undefined, "12,7"],
  ["shares that show as percentages", ["1.2", "12%"], "0.0%", "1.2,0.12"],
  ["numbers that show with a percent sign", ["45", "12%"], '0"%"', "45,12"],
])("12%% is read as its series counts: %s", (_, typed, format, expected) => {
  const initial = sheetOf({ categories: [], series: [{ name: "Share", values: [30, 40] }] });
  const sheet = written(
    initial,
    { row: 1, col: 2 },
    typed.map((text) => [text]),
  );
  expect(String(dataOf(sheet, isShareFormat(format)).series[1]?.values)).toBe(expected);
});

test("gaps in the data are empty cells in the grid, and the other way round", () => {
  const data = { categories: ["Q1", "Q2", "Q3"], series: [{ name: "Real", values: [5, 0, 0], gaps: [2] }] };
  expect(sheetOf(data).map((texts) => texts[1])).toEqual(["Real", "5", "0", ""]);
  expect(dataOf(sheetOf(data))).toEqual(data);
});
