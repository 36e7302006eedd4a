import { expect, test } from "vitest";
import { arrowHead } from "./trace-overlay.ts";
import { dependentsOnSheet, precedentAreas } from "./traces.ts";

test("each range that a formula reads is traced once, and whole columns end at the sheet's last row", () => {
  const limits = { lastRow: 41, lastColumn: 5, maxRows: 1000, maxColumns: 26 };
  const { areas, offSheet } = precedentAreas("=SUM(A1:A3,A1:A3,one!C:C,Two!B2)", "One", limits);
  expect(offSheet).toBe(1);
  expect(areas).toEqual([
    { startRow: 0, endRow: 2, startColumn: 0, endColumn: 0 },
    { startRow: 0, endRow: 41, startColumn: 2, endColumn: 2 },
  ]);
});

test("dependents on other sheets are only counted", () => {
  const cell = (sheetName: string, row: number, formula: string) => ({
    sheetId: sheetName.toLowerCase(),
    sheetName,
    row,
    column: 3,
    formula,
  });
  const formulas = [
    cell("One", 1, "=B5*2"),
    cell("One", 2, "=SUM(Two!B:B)"),
    cell("Two", 3, "=SUM(one!5:5)"),
    cell("Two", 4, "=B5"),
  ];
  expect(dependentsOnSheet(formulas, "One", { row: 4, column: 1 })).toEqual({
    cells: [{ row: 1, column: 3 }],
    offSheet: 1,
  });
});

test("the head of a short arrow is half as long as the arrow", () => {
  expect(arrowHead({ x1: 0, y1: 0, x2: 100, y2: 0 }).base).toEqual({ x: 91, y: 0 });
  const { base, corners } = arrowHead({ x1: 5, y1: 20, x2: 5, y2: 10 });
  expect(base).toEqual({ x: 5, y: 15 });
  expect(corners.map(({ x }) => x - 5)).toEqual([2.1, -2.1].map((side) => expect.closeTo(side)));
});
