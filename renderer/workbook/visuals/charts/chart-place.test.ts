import { expect, test } from "vitest";
import { parseArea } from "../../../../shared/workbook/index.ts";
import { boxOfArea, intersects } from "../layer/placement.ts";
import { placeForChart } from "./chart-place.ts";

const ends = (count: number, size: number) => Array.from({ length: count }, (_, at) => (at + 1) * size);
const LINES = { rows: ends(5000, 20), columns: ends(100, 64) };
const SEEN = { left: 0, top: 0, width: 20 * 64, height: 32 * 20 };
const area = (address: string) => parseArea(address) ?? expect.fail();

/** A sheet with contents in `filled` and other objects in `taken`. */
function place(data: string, filled = data, taken: readonly string[] = [], seen = SEEN) {
  const { startRow, endRow, startColumn, endColumn } = area(filled);
  return placeForChart({
    lines: LINES,
    seen,
    data: area(data),
    others: taken.map((address) => boxOfArea(LINES, area(address))),
    isFilled: (row, column) => row >= startRow && row <= endRow && column >= startColumn && column <= endColumn,
  });
}
const cell = (address: string) => {
  const { left, top } = boxOfArea(LINES, area(address));
  return { left, top };
};

test.each([
  { what: "beside its data", data: "A1:D8", at: "F1" },
  { what: "below a wide list", data: "A1:P8", at: "A10" },
  { what: "below a wide list of which some columns are selected", data: "A1:B8", filled: "A1:Z8", at: "A10" },
  { what: "over other cells of a list that fills the window", data: "A1:B4000", filled: "A1:Z4000", at: "D1" },
  { what: "over a list that fills the window and is selected", data: "A1:Z4000", at: "M1" },
  { what: "half out of sight, below a list that is too high for it", data: "A1:P20", at: "A22" },
  { what: "clear of another chart", data: "A1:D8", taken: ["F1:M15"], at: "A17" },
])("a new chart is placed $what", ({ data, filled, taken, at }) => {
  expect(place(data, filled, taken)).toMatchObject(cell(at));
});

test("a new chart is placed in the visible part of the sheet, beside other objects", () => {
  const seen = { ...SEEN, left: 640, top: 20_010 };
  const box = place("A1:C3000", "A1:C3000", ["K1001:R1015"], seen) ?? expect.fail();
  expect(box.left).toBeGreaterThanOrEqual(seen.left);
  expect(box.left + box.width).toBeLessThanOrEqual(seen.left + seen.width);
  expect(box.top).toBeGreaterThanOrEqual(seen.top);
  expect(box.top + box.height).toBeLessThanOrEqual(seen.top + seen.height);
  expect(intersects(box, boxOfArea(LINES, area("K1001:R1015")))).toBe(false);
  expect(place("A1:C3000", "A1:C3000", ["A1:AZ3000"])).toBeUndefined();
});
