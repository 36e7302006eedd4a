import { describe, expect, test } from "vitest";
import { withDecimals } from "../../numbers/index.ts";
import { type FormatForm, formatCellsTokens, formatFormFrom } from "./format-form.ts";
import { CATEGORY_NAMES, firstChoice, type NumberFormatSpec, numberFormatCode, readPattern } from "./number-formats.ts";

const BOLD_ON_YELLOW = formatFormFrom({
  bold: true,
  italic: false,
  fillColor: "#FFFF00",
  fontSize: 11,
  verticalAlignment: "center",
  indent: 0,
});
const PLAIN = formatFormFrom({ bold: false, fillColor: null });

describe("what the Format Cells dialog applies", () => {
  test.each<[string, FormatForm, Partial<FormatForm>, string[]]>([
    ["nothing when nothing was changed", BOLD_ON_YELLOW, {}, []],
    ["bold taken away", BOLD_ON_YELLOW, { bold: "off" }, ["bold:off"]],
    ["no fill where there was one", BOLD_ON_YELLOW, { noFill: true, fill: "#ff0000" }, ["fill:none"]],
    ["no fill where there was none", PLAIN, { noFill: true }, []],
    ["a border, even the cells' own", PLAIN, { border: "all" }, ["border:all:#000000:thin"]],
    ["locked alone", PLAIN, { locked: "off" }, ["cellprot:locked-off:"]],
    ["hidden alone", PLAIN, { hidden: "on" }, ["cellprot::hidden-on"]],
    [
      "several, in the order in which they apply",
      BOLD_ON_YELLOW,
      { indent: "2", size: "14", vAlign: "top", pattern: "0.00" },
      ["format:0.00", "font-size:14", "valign:top", "indent:2"],
    ],
  ])("%s", (_, start, edit, tokens) => {
    expect(formatCellsTokens(start, { ...start, ...edit })).toEqual(tokens);
  });
});

describe("number formats", () => {
  test.each<[NumberFormatSpec, string]>([
    [{ category: "percentage", decimals: 0 }, "0%"],
    [{ category: "scientific", decimals: 2 }, "0.00E+00"],
    [{ category: "number", decimals: 1, thousands: true, negative: "red" }, "#,##0.0;[Red]-#,##0.0"],
    [{ category: "currency", decimals: 0, symbol: "$", negative: "parentheses" }, '"$"#,##0_);("$"#,##0)'],
    [{ category: "accounting", decimals: 2, symbol: "¥" }, '_("¥"* #,##0.00_);_("¥"* (#,##0.00);_("¥"* "-"??_);_(@_)'],
  ])("%o is written as %s, and read back", (spec, code) => {
    expect(numberFormatCode(spec)).toBe(code);
    expect(readPattern(code)).toEqual(spec);
  });

  test("every category's first choice is read back as that category", () => {
    const others = CATEGORY_NAMES.filter((category) => category !== "custom").map(firstChoice);
    for (const spec of others) expect(readPattern(numberFormatCode(spec))).toEqual(spec);
    expect(readPattern("[h]:mm")).toEqual({ category: "custom", custom: "[h]:mm" });
  });

  test("number formats that are typed in Chinese are stored in English", () => {
    const custom = '[DBNum2][$-804]G/通用格式"元整";[红色]-0"[蓝色]";[颜色10]0';
    const stored = '[DBNum2][$-804]General"元整";[Red]-0"[蓝色]";[Color10]0';
    expect(numberFormatCode({ category: "custom", custom })).toBe(stored);
  });

  test.each([
    ["General", "0.0", "0"],
    ["0", "0.0", "0"],
    ["#,##0.00", "#,##0.000", "#,##0.0"],
    ['"1.5x" 0.0%;[Red]-0.0%', '"1.5x" 0.00%;[Red]-0.00%', '"1.5x" 0%;[Red]-0%'],
    ["0.00E+00", "0.000E+00", "0.0E+00"],
    ["yyyy/m/d", "yyyy/m/d", "yyyy/m/d"],
    ["# ?/?", "# ?/?", "# ?/?"],
  ])("the format %s with one more decimal is %s, and with one less %s", (pattern, more, less) => {
    expect(withDecimals(pattern, 1)).toBe(more);
    expect(withDecimals(pattern, -1)).toBe(less);
  });
});
