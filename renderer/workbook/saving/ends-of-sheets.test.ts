import { Dimension } from "@univerjs/core";
import type { FWorkbook } from "@univerjs/sheets/facade";
import { strFromU8, unzipSync } from "fflate";
import { afterEach, expect, test, vi } from "vitest";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { createTestHost } from "../testing/host.ts";
import { openComputed } from "./testing/edit-and-compare.ts";
import { savesOf } from "./testing/save-as-people-do.ts";

afterEach(() => vi.unstubAllGlobals());

/** Ranges from the second row to the end of the sheet, as programs write them for a column without its heading. */
const TO_THE_END = `<mergeCells count="2"><mergeCell ref="A1:XFD1"/><mergeCell ref="D3:D1048576"/></mergeCells>
  <conditionalFormatting sqref="B2:B1048576"><cfRule type="expression" priority="1"><formula>B2&gt;3</formula></cfRule>
  </conditionalFormatting><dataValidations count="2">
  <dataValidation type="list" sqref="A2:A1048576"><formula1>"a,b"</formula1></dataValidation>
  <dataValidation type="whole" operator="greaterThan" sqref="C2:C1048576"><formula1>1</formula1></dataValidation>
  </dataValidations>`;

test.each<[what: string, change: (workbook: FWorkbook, save: () => Promise<void>) => unknown, ends: readonly string[]]>(
  [
    [
      "rows and columns are inserted before a save and undone after it",
      async (workbook, save) => {
        workbook.getActiveSheet().insertRows(3, 2);
        workbook.getActiveSheet().insertColumns(5, 2);
        await save();
        await workbook.undo();
        await workbook.undo();
      },
      ["A1048574", "B1048574", "C1048574", "D1048576", "XFD1"],
    ],
    [
      "a sheet with a new row and column is copied",
      (workbook) => {
        workbook.getActiveSheet().insertRows(3, 1);
        workbook.getActiveSheet().insertColumns(5, 1);
        workbook.duplicateSheet(workbook.getActiveSheet());
      },
      ["A1048576", "B1048576", "C1048576", "D1048576", "XFD1"],
    ],
    [
      "cells are unmerged, and that is undone",
      async (workbook) => {
        workbook.getActiveSheet().getRange("D3").breakApart();
        await workbook.undo();
      },
      ["A1048576", "B1048576", "C1048576", "D1048576", "XFD1"],
    ],
    [
      "cells are shifted down",
      (workbook) => workbook.getActiveSheet().getRange("A3:C4").insertCells(Dimension.ROWS),
      ["A1048576", "B1048576", "C1048576", "D1048576", "XFD1"],
    ],
  ],
)("what reaches to the end of a sheet is saved when %s", async (_, change, ends) => {
  const bytes = smallWorkbook([{ rows: '<row r="1"><c r="A1"><v>1</v></c></row>', after: TO_THE_END }]);
  const host = await createTestHost({ bytes, name: "a.xlsx" });
  const book = await openComputed(bytes, host.opened);
  const save = savesOf(host, book);
  await change(book.workbook, save);
  await save();
  const parts = unzipSync(host.saved.at(-1) ?? bytes);
  for (const [path, part] of Object.entries(parts).filter(([path]) => path.startsWith("xl/worksheets/sheet"))) {
    const found = strFromU8(part).matchAll(/(?:sqref|mergeCell ref)="[^"]*:([A-Z]+\d+)/g);
    expect(Array.from(found, ([, end]) => end).sort(), path).toEqual(ends);
  }
  book.runtime.univer.dispose();
});
