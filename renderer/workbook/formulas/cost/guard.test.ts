import { expect, test } from "vitest";
import { elementComparisons, splitCallArguments } from "./estimate.ts";
import { checkFillCost, checkFormulaCost } from "./guard.ts";

const sheets = [
  { name: "Data", rows: 20_000, columns: 10 },
  { name: "Few", rows: 100, columns: 5 },
];

test.each([
  ["=COUNTIF(A1:A50,B1)", 50],
  ["=COUNTIF(A1,B1:B50)", 0],
  ["=SUMPRODUCT(1/COUNTIF(Few!A:A,Few!A:A))", 10_000],
  ['=SUMIFS(C1:C9,A1:A9,"x,(",B1:B9,{1,2})', 18],
  ['="COUNTIF(A:A,A:A)"&SUM(A:A)', 0],
])("%s compares %i elements", (formula, comparisons) =>
  expect(elementComparisons(formula, "Data", sheets)).toBe(comparisons),
);

test("a distinct count over a long column is refused, with its size", () => {
  expect(checkFormulaCost("=VLOOKUP(A1,Few!A:C,2,FALSE)", "Data", sheets)).toBeUndefined();
  expect(checkFormulaCost("=SUMPRODUCT(1/COUNTIF(A:A,A:A))", "Data", sheets)).toContain("about 400,000,000 element");
});

test("filling a formula over a whole column's sum is refused, and one over the cells beside it is not", () => {
  expect(checkFillCost("=SUM(A:A)", 19_000, 19_000, 0, "Data", sheets)).toContain("across 19,000 cells");
  expect(checkFillCost("=A1*B1", 19_000, 19_000, 0, "Data", sheets)).toBeUndefined();
});

test("a call that never closes has no arguments", () => {
  expect(splitCallArguments("F(1,(2),'a,b'!A1)", 1)).toEqual(["1", "(2)", "'a,b'!A1"]);
  expect(splitCallArguments('F(1,"2)', 1)).toBeUndefined();
});
