import { expect, test } from "vitest";
import { markedParts, withoutMarks } from "./stress-marks.ts";

test.each([
  ["**Profit** fell by **3 %**", "[Profit] fell by [3 %]"],
  ["销售**大幅增长**，AI**助手**已上线", "销售[大幅增长]，AI[助手]已上线"],
  ["***Now***: less CO**2** in 2**10 steps", "[Now]: less CO[2] in 2**10 steps"],
  ["138****5678 / 139****1234", "138****5678 / 139****1234"],
  ["138***5678, 139***1234", "138***5678, 139***1234"],
  ["2**10 and 3**4 are **large**", "2**10 and 3**4 are [large]"],
  ["Sales**, costs** and staff**", "Sales**, costs** and staff**"],
  ["** a ** b", "** a ** b"],
])("%j has these emphasised words: %j", (text, shown) => {
  const parts = markedParts(text);
  expect(parts.map((part) => (part.isStressed ? `[${part.text}]` : part.text)).join("")).toBe(shown);
  expect(withoutMarks(text)).toBe(shown.replace(/[[\]]/g, ""));
});
