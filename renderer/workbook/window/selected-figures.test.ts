import { CellValueType, type ICellData, ObjectMatrix } from "@univerjs/core";
import { expect, test } from "vitest";
import { figuresOf } from "./selected-figures.ts";

const HIDDEN_ROW = 3;

const sheet = {
  getCellMatrix: () =>
    new ObjectMatrix<ICellData>({
      0: { 0: { v: 4 }, 1: { v: "5", t: CellValueType.NUMBER } },
      1: { 0: { v: "6", t: CellValueType.STRING }, 1: { v: "" } },
      2: { 0: { v: -1 }, 1: { f: "=A1:A2" } },
      [HIDDEN_ROW]: { 0: { v: 1000 } },
    }),
  getRowVisible: (row: number) => row !== HIDDEN_ROW,
};
const area = (startRow: number, endRow: number, startColumn: number, endColumn: number) => ({
  startRow,
  endRow,
  startColumn,
  endColumn,
});

test.each([
  ["cells in sight", [area(0, 5, 0, 1)], { count: 5, numbers: { average: 8 / 3, min: -1, max: 5, sum: 8 } }],
  [
    "each cell once",
    [area(0, 0, 0, 1), area(0, 2, 0, 0)],
    { count: 4, numbers: { average: 8 / 3, min: -1, max: 5, sum: 8 } },
  ],
  ["texts alone", [area(1, 1, 0, 1)], { count: 2 }],
  ["results beside their formula", [area(6, 7, 1, 1)], { count: 1, numbers: { average: 9, min: 9, max: 9, sum: 9 } }],
])("figures of %s", (_, areas, figures) => {
  const work = figuresOf(sheet, areas, { 7: { 1: { v: 9 } } });
  expect(work.next()).toEqual({ done: true, value: figures });
});
