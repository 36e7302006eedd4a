import { expect, it } from "vitest";
import { Workbook } from "./workbook.ts";

function sheetOf(rows: readonly (readonly (string | number)[])[]) {
  const sheet = new Workbook().addSheet("a");
  for (const [row, values] of rows.entries())
    for (const [col, value] of values.entries()) sheet.setValue(row + 1, col + 1, value);
  const values = () => rows.map((_, row) => rows[0]!.map((_, col) => sheet.cells.get(row + 1)?.get(col + 1)?.value));
  return { sheet, values };
}

it("moves cells, sizes and merges with rows and columns", () => {
  const { sheet } = sheetOf([[1], [2], [3], [4], [5], [6]]);
  sheet.rowDefs.set(5, { height: 30 });
  sheet.merge(4, 1, 5, 2).merge(1, 1, 2, 2);
  sheet.insertRows(5, 2);
  expect(sheet.cells.get(7)?.get(1)?.value).toBe(5);
  expect([...sheet.rowDefs.keys()]).toEqual([7]);
  expect(sheet.merges.map(({ startRow, endRow }) => [startRow, endRow])).toEqual([
    [4, 7],
    [1, 2],
  ]);
  sheet.merge(3, 1, 4, 2).deleteRows(3, 2);
  // A merged cell that is only partly in the removed rows keeps its other rows.
  expect(sheet.merges.map(({ startRow, endRow }) => [startRow, endRow])).toEqual([
    [3, 5],
    [1, 2],
  ]);
  expect(sheet.cells.get(5)?.get(1)?.value).toBe(5);
  sheet.insertColumns(1, 1);
  expect(sheet.getUsedRange()).toEqual({ startRow: 1, startCol: 2, endRow: 6, endCol: 2 });
});

it("sorts a range and nothing beside it", () => {
  const { sheet, values } = sheetOf([
    [10, "x", 1],
    ["abc", "y", 2],
    [2, "z", 3],
  ]);
  sheet.sortRange("A1:B3", 1);
  expect(values()).toEqual([
    [2, "z", 1],
    [10, "x", 2],
    ["abc", "y", 3],
  ]);
  sheet.sortRange("A1:B3", 1, "desc");
  expect(values().map(([first]) => first)).toEqual(["abc", 10, 2]);
});

it("fits columns to their texts within bounds", () => {
  const { sheet } = sheetOf([["x".repeat(100), "ab", ""]]);
  sheet.autoFitColumns();
  expect([1, 2, 3].map((col) => sheet.getColumn(col)?.width)).toEqual([60, 8, undefined]);
});

it("copies a sheet's cells without what else it has", () => {
  const workbook = new Workbook();
  const sheet = workbook.addSheet("a").setFormula(1, 1, "B1").merge(1, 1, 1, 2);
  sheet.rowDefs.set(1, { height: 9 });
  const copy = workbook.copySheet("a", "b");
  expect(copy.getCell(1, 1)).toEqual({ formula: "B1" });
  expect([copy.merges.length, copy.rowDefs.size]).toEqual([1, 0]);
  expect(() => workbook.copySheet("c", "d")).toThrow('Sheet "c" not found');
  workbook.setActiveSheet("b");
  workbook.setActiveSheet(5);
  expect([workbook._activeTabIndex, copy.view?.tabSelected]).toEqual([1, true]);
});
