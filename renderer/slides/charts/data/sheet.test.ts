import { expect, test } from "vitest";
import { parseTabSeparated } from "../../editor/tab-separated.ts";
import { dataOf, firstFault, parseValue, sheetOf, written } from "./sheet.ts";

test.each([
  ["1,234.5", 1234.5],
  ["１２。５", 12.5],
  ["¥ 80", 80],
  ["-1.1%", -0.011],
  ["2e3", 2000],
  [" ", 0],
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

test("writing beyond the data adds to it, without the blank rows and columns between", () => {
  const sheet = sheetOf({ categories: ["East"], series: [{ name: "Plan", values: [4] }] });
  const grown = written(written(sheet, { row: 3, col: 0 }, [["West", "7"]]), { row: 0, col: 3 }, [["Real"], ["9"]]);
  expect(dataOf(grown)).toEqual({
    categories: ["East", "West"],
    series: [
      { name: "Plan", values: [4, 7] },
      { name: "Real", values: [9, 0] },
    ],
  });
  expect(firstFault(grown)).toBeUndefined();
  expect(firstFault(written(grown, { row: 1, col: 3 }, [["n/a"]]))).toEqual({ row: 1, col: 3 });
});
