import { expect, test } from "vitest";
import type { DrawingAnchor, VisualObject } from "../../../../shared/workbook/index.ts";
import type { Shift } from "../../../../xlsx-runtime/formulas/index.ts";
import { cellKey, type StructuralOp } from "../edit-journal.ts";
import { shiftAnchor } from "./anchors.ts";
import { shiftA1CellMap, shiftCellMap } from "./cell-maps.ts";
import { mapRangeToCurrent, mapScreenToCurrent, toCurrentIndex, toFileIndex } from "./coordinates.ts";
import { shiftQualifiedReference } from "./sheet-references.ts";

const insert: StructuralOp = { kind: "insert-rows", index: 2, count: 3 };
const remove: StructuralOp = { kind: "remove-rows", index: 0, count: 1 };
const move: StructuralOp = { kind: "move-rows", index: 5, count: 2, before: 1 };

test("rows are converted between the file and the grid, except for removed and inserted ones", () => {
  const ops = [insert, remove];
  expect([0, 1, 2, 9].map((row) => toCurrentIndex(ops, "row", row))).toEqual([undefined, 0, 4, 11]);
  expect([0, 1, 3, 4, 11].map((row) => toFileIndex(ops, "row", row))).toEqual([1, undefined, undefined, 2, 9]);
  expect(toFileIndex(ops, "column", 4)).toBe(4);
});

test("cells of removed rows are left out, and a range that was divided by moved rows has several parts", () => {
  const cell = (row: number) => ({ row, column: 1, value: row });
  const screen = { cells: [cell(0), cell(2)], rows: [], hyperlinks: [], merges: [] };
  expect(mapScreenToCurrent([remove], screen).cells).toEqual([{ row: 1, column: 1, value: 2 }]);
  expect(mapRangeToCurrent({ startRow: 4, endRow: 5, startColumn: 0, endColumn: 2 }, [move])).toEqual([
    { startRow: 1, endRow: 1, startColumn: 0, endColumn: 2 },
    { startRow: 6, endRow: 6, startColumn: 0, endColumn: 2 },
  ]);
});

test("records that are stored by cell move with their cells", () => {
  const byKey = new Map([
    [cellKey(0, 4), "gone"],
    [cellKey(7, 4), "moved"],
  ]);
  expect([...shiftCellMap(byKey, [remove])]).toEqual([[cellKey(6, 4), "moved"]]);
  const byAddress = new Map([
    ["B1", 1],
    ["C9", 2],
  ]);
  expect([...shiftA1CellMap(byAddress, { op: "insert_cols", column: "C", count: 2 })]).toEqual([
    ["B1", 1],
    ["E9", 2],
  ]);
});

const anchor: DrawingAnchor = {
  fromRow: 3,
  fromRowOffset: 7,
  fromColumn: 1,
  fromColumnOffset: 8,
  toRow: 6,
  toRowOffset: 9,
  toColumn: 4,
  toColumnOffset: 10,
};

test.each<[string, Shift, Partial<DrawingAnchor>, VisualObject["editAs"]?]>([
  ["a removal cuts into it", { axis: "row", start: 2, delta: -2 }, { fromRow: 2, fromRowOffset: 0, toRow: 4 }],
  ["columns are inserted before it", { axis: "column", start: 0, delta: 1 }, { fromColumn: 2, toColumn: 5 }],
  ["all its rows move", { axis: "row", index: 3, count: 4, before: 0 }, { fromRow: 0, toRow: 3 }],
  ["only some of its rows move", { axis: "row", index: 3, count: 2, before: 0 }, {}],
  ["rows are inserted in it", { axis: "row", start: 5, delta: 2 }, { toRow: 8 }],
  ["rows are inserted in it, and it keeps its size", { axis: "row", start: 5, delta: 2 }, {}, "oneCell"],
  [
    "rows are inserted before it, and it keeps its size",
    { axis: "row", start: 0, delta: 2 },
    { fromRow: 5, toRow: 8 },
    "oneCell",
  ],
  ["rows are inserted before it, and it has a fixed position", { axis: "row", start: 0, delta: 2 }, {}, "absolute"],
])("a drawing when %s", (_, shift, change, editAs) =>
  expect(shiftAnchor(anchor, shift, editAs)).toEqual({ ...anchor, ...change }),
);

test.each([
  ["Q's!A5", "unchanged"],
  ["'Q''s'!$B$4:$C$9", "'Q''s'!$B$3:$C$7"],
  ["'Q''s'!B4", undefined],
  ["'Q''s'!A:B", "'Q''s'!$A:$B"],
  ["Other!B4", "unchanged"],
])("the reference %s after rows 3 and 4 were deleted", (reference, after) => {
  const shifted = shiftQualifiedReference(reference, "Q's", { axis: "row", start: 2, delta: -2 });
  expect(shifted).toBe(after === "unchanged" ? reference : after);
});
