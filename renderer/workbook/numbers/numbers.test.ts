import { AFTER_CELL_EDIT, SheetInterceptorService } from "@univerjs/sheets";
import { expect, test } from "vitest";
import { readTypedNumber } from "../../../xlsx-runtime/numbers/index.ts";
import { setLanguage } from "../../ui-kit/index.ts";
import { createHeadlessGrid } from "../agents/testing/headless-grid.ts";
import { editedNumber } from "./edited-content.ts";
import { padWithFillCharacter, parseFillPattern } from "./fill-characters.ts";
import { generalDisplayWithin } from "./general.ts";
import { numberFormatCategory } from "./number-format-category.ts";
import { enteredValue, installTypedNumbers, readText } from "./typed-numbers.ts";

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

test("a fill character fills the remaining width of its cell", () => {
  expect(parseFillPattern("_($* #,##0_)")).toEqual({ prefix: "\u00a0$", fill: "\u00a0" });
  expect(parseFillPattern("0* x")).toBeUndefined();
  const measure = (text: string) => text.length * 7;
  expect(padWithFillCharacter('"Sum"*.0', 42, 75, measure)).toBe("Sum.....42");
  expect(padWithFillCharacter('"Sum"*.0', 42, 30, measure)).toBeUndefined();
  expect(padWithFillCharacter("* yyyy", 0, 75, measure, true)?.trim()).toBe("1904");
});

test.each([
  ["¥1,234.5", 1234.5, "¥#,##0.00"],
  ["-￥80", -80, "¥#,##0"],
  ["(¥1,200.50)", -1200.5, "¥#,##0.00"],
  ["2026年3月5日", 46086, 'yyyy"年"m"月"d"日"'],
  ["3月5日", 46086, 'm"月"d"日"'],
  ["2026年3月", 46082, 'yyyy"年"m"月"'],
  ["0 1/2", 0.5, "# ?/?"],
  ["3 1/2", 3.5, "# ?/?"],
  ["-12 15/16", -12.9375, "# ??/??"],
  ["１，２３４．５", 1234.5, "#,##0.00"],
  ["-７", -7, "General"],
  ["下午3:20", 15 / 24 + 20 / 1440, "[$-804]AM/PMh:mm"],
  ["上午12时05分", 5 / 1440, '[$-804]AM/PMh"时"mm"分"'],
  ["18时30分", 18.5 / 24, 'h"时"mm"分"'],
  ["2026年3月5日 14:30:00", 46086 + 14.5 / 24, 'yyyy"年"m"月"d"日" h:mm:ss'],
])("the typed text %s is read as a number", (text, value, pattern) => {
  expect(readTypedNumber(text, 2026)).toMatchObject({ value, pattern });
});

test.each([
  "3月",
  "13月40日",
  "¥",
  "¥12,34",
  "约¥5",
  "(¥5",
  "2月30日",
  "下午25:10",
  "上午3:75",
  "约3日 10:20",
  "0 1/0",
  "（1）",
  "第１名",
  "６２２２０２１２３４５６７８９０１２３",
])("%s stays a text", (text) => {
  expect(readTypedNumber(text, 2026)).toBeUndefined();
});

test.each([
  ["General", -1 / 3, "-0.333333333333333"],
  ["General", 0.0000001, "0.0000001"],
  ['m"月"d"日"', 45000.5, "2023/3/15 12:00:00"],
  ["mmm-yy", 45000, "2023/3/15"],
  ["aaaa", 45000.25, "2023/3/15 6:00:00"],
  ["h:mm", 45000.5, "2023/3/15 12:00:00"],
  ["上午/下午h时mm分", 0.75, "18:00:00"],
  ["[h]:mm", 1.25, "30:00:00"],
  ["yyyy/m/d", -5, "-5"],
  ["0%", 0.12345, "12.345%"],
  ["# ?/?", 0.5, "0.5"],
  ["0.00", 1.23456789, "1.23456789"],
  ['General"元"', 45000.5, "45000.5"],
  ["[DBNum2][$-804]General", 1050, "1050"],
  [";;;", 45000.5, "45000.5"],
])("a cell with the format %s shows all of %d in its editor, and reads it unchanged", (format, value, text) => {
  expect(editedNumber(format, value, false)).toBe(text);
  expect(enteredValue(format, text, false)).toBeCloseTo(value, 14);
});

test.each([
  ["m/d", 43538.5, "2023/3/15 12:00:00"],
  ["yyyy/m/d", 0.5, "1904/1/1 12:00:00"],
  ["h:mm", 0.5, "12:00:00"],
  ["[h]:mm", 30, "720:00:00"],
  ["0.00", 43538.5, "43538.5"],
])(
  "a cell's editor also shows the complete value in a workbook with the 1904 date system: %s",
  (format, value, text) => {
    expect(editedNumber(format, value, true)).toBe(text);
    expect(enteredValue(format, text, true)).toBeCloseTo(value, 9);
  },
);

test.each([
  ["0%", "13", 0.13],
  ["0%", "0.13", 0.13],
  ["0.0%", "7.1%", 0.071],
  ["yyyy/m/d", "2024年5月6日", 45418],
  ["General", "3.14159265358979323846", Math.PI],
  ["General", "110101199003071234", "110101199003071234"],
  ["General", "'007", "007"],
  ["@", "2024/5/6", "2024/5/6"],
])("in a cell with the format %s, %s is %s", (format, text, value) => {
  expect(enteredValue(format, text, false)).toBe(value);
});

test.each([
  ["General", "2024/3/15", 45366 - 1462, "yyyy/m/d"],
  ["General", "2024-03-15", 45366 - 1462, "yyyy/m/d"],
  ["General", "2024-3-15 08:30", 45366 - 1462 + 8.5 / 24, "yyyy/m/d h:mm"],
  ["General", "2024年4月1日", 45383 - 1462, 'yyyy"年"m"月"d"日"'],
  ["yyyy-mm-dd", "2024/3/15", 45366 - 1462, undefined],
  ["General", " ￥88.8 ", 88.8, "¥#,##0.00"],
  ["0.000", "1,234.5", 1234.5, undefined],
  ["0", "50%", 0.5, "0%"],
  ["0.00", "8:30", 8.5 / 24, "h:mm"],
  ["General", "25:30:00", 25.5 / 24, "[h]:mm:ss"],
  ["General", "24:00", 1, "[h]:mm:ss"],
  ["General", "(1,234.50)", -1234.5, "#,##0.00"],
  ["#,##0.00", "(21,341.99)", -21341.99, undefined],
  ["General", "($1,200.5)", -1200.5, "$#,##0.00"],
  ["General", "-$1,200.5", -1200.5, "$#,##0.00"],
  ["General", "(-5)", "(-5)", undefined],
  ["General", "(3月5日)", "(3月5日)", undefined],
  ["General", "2026.3.5", "2026.3.5", undefined],
  ["yyyy-mm-dd", "2026.3.5", 46086 - 1462, undefined],
  ["General", "#n/a", "#N/A", undefined],
  ["General", "26/3/5", 46086 - 1462, "yyyy/m/d"],
  ["yyyy年m月d日", "85/12/31", 31412 - 1462, undefined],
  ["General", "5/13/7", "5/13/7", undefined],
  ["General", "6217000012345678", "6217000012345678", undefined],
  ["0", "-6222021234567890123", "-6222021234567890123", undefined],
  ["General", "621700001234567", 621700001234567, undefined],
  ["@", "2024/3/15", "2024/3/15", undefined],
])("in a workbook that counts from 1904, a cell with the format %s takes %s for %s", (format, text, value, pattern) => {
  const meant = typeof value === "number" ? expect.closeTo(value, 9) : value;
  expect(readText(text, format, true)).toEqual({ value: meant, ...(pattern && { pattern }) });
});

test("a typed percentage is stored without a rounding error", () => {
  const typed = Array.from({ length: 1000 }, (_, at) => (at / 10).toFixed(1));
  expect(typed.filter((share) => readText(`${share}%`, "General", false).value !== Number(`${share}e-2`))).toEqual([]);
});

test("a month and a day are in this year", () => {
  const { value, pattern } = readText("Feb-27", "General", false);
  expect(value).toBe(readText(`${new Date().getFullYear()}/2/27`, "General", false).value);
  expect(pattern).toBe("d-mmm");
});

test.each(["3/9", "3-9", "03/09"])("%s is a day of this year, and shown with the name of its month", (text) => {
  const value = readText(`${new Date().getFullYear()}/3/9`, "General", false).value;
  expect(readText(text, "General", false)).toEqual({ value, pattern: 'm"月"d"日"' });
  setLanguage("en");
  expect(readText(text, "General", false)).toEqual({ value, pattern: "d-mmm" });
  setLanguage("zh");
});

test.each([
  ["0.00%", "Percentage"],
  ["[$€-407] #,##0.00", "Currency"],
  ["_($* #,##0_)", "Accounting"],
  ['_(* #,##0_);_(* \\(#,##0\\);_(* "-"??_);_(@_)', "Accounting"],
  ["#,##0;-#,##0;0;@", "Number"],
  ["[h]:mm", "Date"],
  ["mm:ss", "Time"],
  ["# ?/?", "Fraction"],
  ["0.0E+00", "Scientific"],
  ["@", "Text"],
  ["#,##0", "Number"],
  ['"only text"', "Custom"],
])("the number format %s belongs to the category %s", (pattern, category) => {
  expect(numberFormatCategory(pattern)).toBe(category);
});

test("a number typed below a list takes over its column's format, unless it has another kind of format", () => {
  const { univer, api } = createHeadlessGrid();
  const sheet = api.createWorkbook({ id: "a" }).getActiveSheet();
  const columns = ['m"月"d"日"', "0.0%", "#,##0.00", "General", "@", "¥#,##0", "0%", "h:mm"];
  for (const [column, pattern] of columns.entries())
    sheet
      .getRange(1, column, 3, 1)
      .setValues([[46000], [46001], [46002]])
      .setNumberFormat(pattern);
  const interceptors = univer.__getInjector().get(SheetInterceptorService);
  installTypedNumbers({ univer, api }, () => false);
  const worksheet = sheet.getSheet();
  const workbook = sheet.getWorkbook();
  const typed = (text: string, row: number, column: number) => {
    const place = { worksheet, workbook, row, col: column, unitId: "a", subUnitId: sheet.getSheetId() };
    const cell = interceptors.writeCellInterceptor.fetchThroughInterceptors(AFTER_CELL_EDIT)({ v: text }, {
      ...place,
      origin: { v: text },
    } as never);
    const style = cell?.s;
    return [cell?.v, typeof style === "object" ? style?.n?.pattern : undefined];
  };
  expect(typed("2025/12/26", 4, 0)).toEqual([46_017, columns[0]]);
  expect(typed("13", 4, 1)).toEqual([0.13, columns[1]]);
  expect(typed("5", 4, 2)).toEqual([5, columns[2]]);
  expect(typed("5%", 4, 2)).toEqual([0.05, "0%"]);
  expect(typed("5", 4, 0)).toEqual([5, undefined]);
  expect(typed("5", 4, 3)).toEqual([5, undefined]);
  expect(typed("5", 12, 2)).toEqual([5, undefined]);
  expect(typed("0012", 4, 4)).toEqual(["0012", undefined]);
  // The format of the cells above would hide a part of these values, so it is adjusted.
  expect(typed("¥99.95", 4, 5)).toEqual([99.95, "¥#,##0.00"]);
  expect(typed("88.8", 4, 5)).toEqual([88.8, "¥#,##0.0"]);
  expect(typed("12.5%", 4, 6)).toEqual([0.125, "0.00%"]);
  expect(typed("12.5", 4, 6)).toEqual([0.125, "0.0%"]);
  expect(typed("0.13", 4, 6)).toEqual([0.13, "0%"]);
  expect(typed("9:20:15", 4, 7)).toEqual([expect.closeTo(0.3890625, 12), "h:mm:ss"]);
  expect(typed("2026.3.5", 12, 2)).toEqual(["2026.3.5", undefined]);
  univer.dispose();
});
