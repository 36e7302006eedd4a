import { describe, expect, test } from "vitest";
import { displayRoundedValue } from "../../../xlsx-runtime/numbers/index.ts";
import { dateFrom1904 } from "./days-from-1904.ts";
import { displayTextOverride, fixedDecimalDisplay } from "./display-text.ts";
import { padWithFillCharacter, parseFillPattern } from "./fill-characters.ts";
import { generalDisplayWithin } from "./general.ts";
import { readTypedNumber } from "./typed-numbers.ts";

test.each([
  [123.456789, 6, "123.46"],
  [-0.000123, 6, "-1E-04"],
  [1234567890123, 8, "1.23E+12"],
  [12345678, 5, "1E+07"],
  [1999.96, 6, "2000"],
  [134385.9, 6, "134386"],
  [42, 1, "4E+01"],
])("%d fits into %i characters", (value, width, text) => {
  expect(generalDisplayWithin(value, width)).toBe(text);
});

test("numbers are rounded by the digits that people see", () => {
  expect(displayRoundedValue("0.00", 2.675)).toBe(2.68);
  expect(displayRoundedValue("0.00", -1.005)).toBe(-1.01);
  expect(displayRoundedValue("0.0%", 0.12345)).toBeCloseTo(0.123, 10);
  expect(displayRoundedValue("0.00;(0.00)", 2.675)).toBeUndefined();
});

describe("text that takes the place of the grid's", () => {
  test("tiny and huge numbers keep to their decimals", () => {
    expect(fixedDecimalDisplay("0.00", 1e-7)).toBe("0.00");
    expect(fixedDecimalDisplay("0.00%", 1e-7)).toBe("0.00%");
    expect(fixedDecimalDisplay("#,##0.0", 1e21)).toBe("1,000,000,000,000,000,000,000.0");
    expect(fixedDecimalDisplay("0.00", 0.5)).toBeUndefined();
  });

  test("what the grid has right stays", () => {
    expect(displayTextOverride("0.00", 1.5, "1.50")).toBeUndefined();
    expect(displayTextOverride('0"!"', "text", "text")).toBeUndefined();
    expect(displayTextOverride(";;;", 5, "5")).toBe("");
  });

  test("Chinese numerals take the place of digits", () => {
    expect(displayTextOverride("[DBNum2][$-804]General", 1050, "1050")).toBe("壹仟零伍拾");
  });
});

test("a fill takes the room that its cell has left", () => {
  expect(parseFillPattern("_($* #,##0_)")).toEqual({ prefix: "\u00a0$", fill: "\u00a0" });
  expect(parseFillPattern("0* x")).toBeUndefined();
  const measure = (text: string) => text.length * 7;
  expect(padWithFillCharacter('"Sum"*.0', 42, 75, measure)).toBe("Sum.....42");
  expect(padWithFillCharacter('"Sum"*.0', 42, 30, measure)).toBeUndefined();
});

test("in a workbook that counts from 1904, dates and only these are shown by that count", () => {
  expect(dateFrom1904("yyyy-mm-dd", 43834)).toBe("2024-01-05");
  expect(dateFrom1904("0.00", 43834)).toBeUndefined();
});

test.each([
  ["¥1,234.5", 1234.5, "¥#,##0.00"],
  ["-￥80", -80, "¥#,##0"],
  ["2026年3月5日", 46086, 'yyyy"年"m"月"d"日"'],
  ["3月5日", 46086, 'm"月"d"日"'],
  ["2026年3月", 46082, 'yyyy"年"m"月"'],
  ["0 1/2", 0.5, "# ?/?"],
  ["3 1/2", 3.5, "# ?/?"],
  ["-12 15/16", -12.9375, "# ??/??"],
  ["１，２３４．５", 1234.5, "#,##0.00"],
  ["-７", -7, "General"],
])("%s is typed for a number", (text, value, pattern) => {
  expect(readTypedNumber(text, 2026)).toMatchObject({ value, pattern });
});

test.each([
  "3月",
  "13月40日",
  "¥",
  "¥12,34",
  "约¥5",
  "2月30日",
  "0 1/0",
  "（1）",
  "第１名",
  "６２２２０２１２３４５６７８９０１２３",
])("%s stays a text", (text) => {
  expect(readTypedNumber(text, 2026)).toBeUndefined();
});
