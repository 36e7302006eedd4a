import { expect, test } from "vitest";
import { parseSelectionRewrite } from "./selection-rewrite.ts";

test.each([
  ["> 甲\r\n> \r> 乙\n\n 润色 ", true, { selectedText: "甲\n\n乙", instruction: "润色" }],
  ["> 甲\n\n润色", false, undefined],
  ["> 甲\n乙\n\n润色", true, undefined],
  ["\n润色", true, undefined],
  ["> 甲\n\n润色\n再短些", true, undefined],
])("%j, only shown: %s", (text, displayOnly, rewrite) => {
  expect(parseSelectionRewrite([{ type: "text", text, displayOnly }])).toEqual(rewrite);
});
