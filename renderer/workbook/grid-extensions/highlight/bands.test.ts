import { expect, test } from "vitest";
import { crossHighlightBands } from "./bands.ts";

const boxOf = (row: number, column: number) => ({
  startX: column * 80,
  endX: column * 80 + 80,
  startY: row * 20,
  endY: row * 20 + 20,
});
const area = (startRow: number, endRow: number, startColumn: number, endColumn: number) => ({
  startRow,
  endRow,
  startColumn,
  endColumn,
});

test("the active cell's row and column are highlighted once in each frozen pane", () => {
  const bands = [
    { key: "row", left: 0, top: 100, width: 880, height: 20 },
    { key: "column", left: 240, top: 0, width: 80, height: 620 },
  ];
  expect(crossHighlightBands(5, 3, [area(0, 30, 0, 10), area(0, 30, 0, 10), area(40, 50, 5, 9)], boxOf)).toEqual(bands);
  expect(crossHighlightBands(5, 3, [area(40, 50, 0, 3)], boxOf)).toEqual([
    { key: "column", left: 240, top: 800, width: 80, height: 220 },
  ]);
  expect(crossHighlightBands(-1, 3, [area(0, 30, 0, 10)], boxOf)).toEqual([]);
});
