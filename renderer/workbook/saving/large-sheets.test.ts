import { CopySheetCommand } from "@univerjs/sheets";
import { expect, test } from "vitest";
import { cellArea } from "../../../shared/workbook/index.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { openInGrid } from "./testing/file-in-grid.ts";

const ROWS = 10_000;

test("copying a large sheet copies all its rows, and deleting one can be undone", async () => {
  const rows = Array.from(
    { length: ROWS },
    (_, at) => `<row r="${at + 1}"><c r="A${at + 1}"><v>${at + 1}</v></c></row>`,
  );
  const { runtime, workbook, sheet, save } = await openInGrid(smallWorkbook([{ rows: rows.join("") }]));
  sheet.getRange("B1").setValue("before");
  await runtime.api.executeCommand(CopySheetCommand.id, { unitId: workbook.getId(), subUnitId: sheet.getSheetId() });
  await workbook.undo();
  await workbook.redo();
  const [, copy] = workbook.getSheets();
  if (!copy) throw new Error("There is no copy.");
  copy.insertRows(0, 2);
  expect(copy.getRange(ROWS + 1, 0).getValue()).toBe(ROWS);
  workbook.deleteSheet(sheet);
  await workbook.undo();
  const saved = await save();
  const lastOf = (at: number, row: number) =>
    saved.readRange({ sheetId: saved.file.sheets[at]?.id ?? "", range: cellArea(row, 0) }).cells[0]?.value;
  expect([lastOf(0, ROWS - 1), lastOf(1, ROWS + 1)]).toEqual([ROWS, ROWS]);
  await workbook.undo();
  await workbook.undo();
  await workbook.undo();
  expect(workbook.getSheets().map((left) => left.getRange("B1").getValue())).toEqual([null]);
  runtime.univer.dispose();
});
