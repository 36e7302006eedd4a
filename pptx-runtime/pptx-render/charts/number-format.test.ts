import { expect, it } from "vitest";
import { fmtDataLabel } from "./number-format.ts";

it.each([
  [0.1 + 0.2, undefined, "0.3"],
  [-0, undefined, "0"],
  [-1234, undefined, "-1,234"],
  [1234.5, undefined, "1234.5"],
  [5e-7, undefined, "5e-7"],
  [987654321987, undefined, "987,654,321,987"],
  [1234.5, "#,##0.00", "1,234.50"],
  [-1234.5678, "#,##0.0000;(0)", "-1,234.5678"],
  [0.256, "0.0%", "25.6%"],
  [12.34, '0.0"kg"', "12.3"],
  [-0.01, "0.0", "0.0"],
  [1234, "$0.00", "1,234"],
  [1, `0.${"0".repeat(200)}`, `1.${"0".repeat(100)}`],
])("writes %s in the format %s", (value, code, text) => {
  expect(fmtDataLabel(value, code)).toBe(text);
});
