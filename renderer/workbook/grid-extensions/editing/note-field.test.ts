import { expect, test } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { whenSheetsStart } from "../../grid/index.ts";
import { openInGrid } from "../../saving/testing/file-in-grid.ts";
import { manageNoteEditor } from "./note-field.ts";

test("a note moves as far as its cell, also if others were deleted before", async () => {
  const { runtime, sheet } = await openInGrid(smallWorkbook([{}]), undefined, (grid) =>
    whenSheetsStart(grid, () => manageNoteEditor(grid)),
  );
  const write = (cell: string) => {
    const range = sheet.getRange(cell);
    const place = { row: range.getRow(), col: range.getColumn() };
    range.createOrUpdateNote({ id: cell, ...place, width: 100, height: 50, note: "check" });
  };
  const places = () => sheet.getNotes().map(({ row, col }) => [row, col]);
  write("C5");
  write("D5");
  for (const cell of ["C5", "D5"]) sheet.getRange(cell).deleteNote();
  write("C5");
  sheet.insertRows(1, 1);
  expect(places()).toEqual([[5, 2]]);
  runtime.univer.dispose();
});
