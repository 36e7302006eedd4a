import { expect, test } from "vitest";
import { resolveReference } from "./resolve-reference.ts";

const NAMES = [
  { name: "Umsatz", ref: "='Q3 Data'!$B$2:$B$9" },
  { name: "Loop", ref: "=Loop" },
];

test.each([
  ["c7", { address: "C7" }],
  [" $B$2：$D$4 ", { address: "B2:D4" }],
  ["B", { address: "B1:B1048576" }],
  ["2:4", { address: "A2:XFD4" }],
  ["'It''s'!A1", { sheet: "It's", address: "A1" }],
  ["Sheet2!A1:B2", { sheet: "Sheet2", address: "A1:B2" }],
  ["umsatz", { sheet: "Q3 Data", address: "B2:B9" }],
  ["Loop", undefined],
  ["Sheet2!Umsatz", undefined],
  ["A0", undefined],
  ["12", undefined],
])("%s leads to %o", (text, found) => {
  expect(resolveReference(text, NAMES)).toEqual(found);
});
