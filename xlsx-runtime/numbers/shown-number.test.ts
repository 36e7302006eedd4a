import { expect, test } from "vitest";
import { numberColor, shownNumber } from "./index.ts";

test.each([
  ["0.00", 2.675, "2.68"],
  ["0.00", -1.005, "-1.01"],
  ["[h]:mm", -242.5, "-5820:00"],
  ["0.0%", 0.12345, "12.3%"],
  ["0.00", 1e-7, "0.00"],
  ["0.00%", 1e-7, "0.00%"],
  ["#,##0.0", 1e21, "1,000,000,000,000,000,000,000.0"],
  [";;;", 5, ""],
  ["0.00;[红色]-0.00", -3, "-3.00"],
  ["[DBNum2][$-804]General", 1050, "壹仟零伍拾"],
  ["[DBNum1]0000", 2026, "二〇二六"],
  ["[DBNum2]#,##0.0", 1234.5, "壹,贰叁肆.伍"],
  ["[DBNum1]", 73, "七十三"],
  ['0!.0,"万"', 12345, "1.2万"],
  ["aaaa", 45000, "星期三"],
  ['0"!"', 5, "5!"],
  ["[Nothing]0", 5, undefined],
  ["[$€-407] #,##0.00", 17485.78, "€ 17,485.78"],
  ["#,##0.00\\ [$zł-415];[Red]-#,##0.00\\ [$zł-415]", -17485.78, "-17,485.78 zł"],
  ["[$-407]0.00E+00", 17485.78, "1.75E+04"],
  ["[$-407]General", 0.5, "0.5"],
  ["[$-407]dddd, d. mmmm yyyy", 45000, "Mittwoch, 15. März 2023"],
])("the format %s shows %d as %s", (format, value, text) => {
  expect(shownNumber(format, value)).toBe(text);
});

test("in a workbook that counts dates from 1904, only dates are shown differently", () => {
  expect(shownNumber("yyyy-mm-dd", 43834, true)).toBe("2024-01-05");
  expect(shownNumber("0", 43834, true)).toBe("43834");
});

test.each([
  ["0;[Red]-0", -3, "#FF0000"],
  ["0;[红色]-0", -3, "#FF0000"],
  ["0;[红色]-0", 3, undefined],
  ["[绿色]0", 3, "#00FF00"],
  ["[Color 5]0", 3, "#0000FF"],
  ["[$-804]0", 3, undefined],
])("the format %s gives %d the colour %s", (format, value, color) => {
  expect(numberColor(format, value)).toBe(color);
});

test("the system's long date and time formats are used", () => {
  const inSystem = (style: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat(undefined, { ...style, timeZone: "UTC" }).format(Date.UTC(2026, 7, 7, 15, 4, 5));
  const value = 46_241 + (15 * 3600 + 4 * 60 + 5) / 86_400;
  expect(shownNumber("[$-F800]dddd\\,\\ mmmm\\ dd\\,\\ yyyy", value)).toBe(inSystem({ dateStyle: "long" }));
  expect(shownNumber("[$-F400]h:mm:ss\\ AM/PM", value)).toBe(inSystem({ timeStyle: "medium" }));
});
