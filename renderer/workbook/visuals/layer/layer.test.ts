import { expect, test } from "vitest";
import { sparklineBars, sparklineStretches } from "../../../sheet-drawings/index.ts";
import { draggedBox, mirroredDrag } from "./frame-drag.ts";
import { anchorOfBox, boxOfAnchor, boxOfVisual } from "./placement.ts";

// The second row and the third column are hidden.
const LINES = { rows: [20, 20, 50, 70, 100], columns: [60, 100, 100, 180, 240] };
const EMU = 9525;

test("a box is converted to an anchor and back without changes", () => {
  const box = { left: 65, top: 25, width: 100, height: 60 };
  const anchor = anchorOfBox(LINES, box);
  expect(anchor).toEqual({
    fromRow: 2,
    fromColumn: 1,
    fromRowOffset: 5 * EMU,
    fromColumnOffset: 5 * EMU,
    toRow: 4,
    toColumn: 3,
    toRowOffset: 15 * EMU,
    toColumnOffset: 65 * EMU,
  });
  expect(boxOfAnchor(LINES, anchor)).toEqual(box);
});

test("an object with its own size keeps it if columns are hidden", () => {
  const anchor = anchorOfBox(LINES, { left: 65, top: 25, width: 100, height: 60 });
  const collapsed = { ...LINES, columns: [60, 60, 60, 60, 120] };
  expect(boxOfVisual(collapsed, { anchor }).width).toBe(0);
  const sized = { anchor, ownSize: { width: 100 * EMU, height: 60 * EMU } };
  expect(boxOfVisual(collapsed, sized)).toEqual({ left: 60, top: 25, width: 100, height: 60 });
});

test("an offset that is larger than its cell is limited to the cell", () => {
  const anchor = { ...anchorOfBox(LINES, { left: 0, top: 0, width: 10, height: 10 }), toColumnOffset: 900 * EMU };
  expect(boxOfAnchor(LINES, anchor).width).toBe(60);
});

const BOX = { left: 100, top: 50, width: 80, height: 40 };
const drag = (corner: Parameters<typeof draggedBox>[1]["corner"], dx: number, dy: number) =>
  ({ mode: "resize", corner, startX: 0, startY: 0, dx, dy }) as const;

test.each([
  { what: "a side", by: drag("e", 20, 99), ratio: true, box: { ...BOX, width: 100 } },
  { what: "the far corner", by: drag("nw", -10, 5), ratio: false, box: { left: 90, top: 55, width: 90, height: 35 } },
  { what: "a picture's corner", by: drag("se", 80, 0), ratio: true, box: { ...BOX, width: 160, height: 80 } },
  { what: "a corner past the other", by: drag("w", 500, 0), ratio: false, box: { ...BOX, left: 172, width: 8 } },
])("dragging $what", ({ by, ratio, box }) => expect(draggedBox(BOX, by, ratio)).toEqual(box));

test("on a right-to-left sheet, dragging to the right moves an object towards the first column", () => {
  expect(draggedBox(BOX, mirroredDrag(drag("e", 20, 0)), false)).toEqual({ ...BOX, left: 80, width: 100 });
  expect(draggedBox(BOX, { ...mirroredDrag(drag("e", 20, 5)), mode: "move" }, false)).toMatchObject({
    left: 80,
    top: 55,
  });
});

test("a sparkline is interrupted at empty cells, and its columns are above and below zero", () => {
  const lines = sparklineStretches([3, null, 5, 4]).map((points) => points.split(" ").length);
  expect(lines).toEqual([1, 2]);
  expect(sparklineBars([-2, 4], "column")).toMatchObject([
    { y: 13, height: 5.5, isNegative: true },
    { y: 2, height: 11, isNegative: false },
  ]);
  expect(sparklineBars([-2, 4], "stacked").map(({ height }) => height)).toEqual([10, 10]);
});
