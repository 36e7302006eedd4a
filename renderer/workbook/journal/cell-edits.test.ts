import { expect, test } from "vitest";
import { CellEdits } from "./cell-edits.ts";
import { cellKey } from "./edit-journal.ts";

const ROWS = 600;

function list(): CellEdits {
  const edits = new CellEdits();
  for (let row = 0; row < ROWS; row++) edits.take(row, 0, row % 2);
  return edits;
}

test("after a save, written edits are removed from the journal, but not later ones", () => {
  const edits = list();
  const written = new CellEdits(edits);
  edits.take(300, 0, 7);
  edits.drop(written);
  expect([edits.size, edits.get(cellKey(300, 0))?.value, written.get(cellKey(300, 0))?.value]).toEqual([1, 7, 0]);
  const moved = new CellEdits(written);
  expect(moved.move((cell) => ({ ...cell, row: cell.row + 2 }))).toBe(true);
  moved.drop(written);
  expect([moved.size, moved.get(cellKey(0, 0))]).toEqual([ROWS, undefined]);
});

test("after an undo, the edits are the same as before", () => {
  const edits = list();
  const before = new CellEdits(edits);
  edits.set(cellKey(5, 0), { row: 5, column: 0, hasValue: false, value: null, style: { bold: true } });
  edits.delete(cellKey(9, 0));
  expect([edits.equals(before), edits.size]).toEqual([false, ROWS - 1]);
  for (const row of [5, 9]) edits.adopt(before, row, 0);
  expect([edits.equals(before), [...edits.keys()].slice(8, 10)]).toEqual([true, [cellKey(8, 0), cellKey(9, 0)]]);
});
