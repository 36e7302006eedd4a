import { ICommandService } from "@univerjs/core";
import { InsertRowCommand } from "@univerjs/sheets";
import { expect, test } from "vitest";
import { smallWorkbook } from "../../../../../xlsx-runtime/testing/small-workbook.ts";
import { openInGrid } from "../../../saving/testing/file-in-grid.ts";
import { installFormulaEngine } from "../install.ts";
import { prepareFormulas } from "./formulas.ts";

const cell = (address: string, formula: string) => `<c r="${address}"><f>${formula}</f><v>1</v></c>`;
const listBook = () =>
  smallWorkbook([
    {
      name: "List",
      rows: [1, 2, 3, 4, 5]
        .map((row) => `<row r="${row}">${cell(`B${row}`, `A${row}*2`)}${cell(`C${row}`, `SUM(A$1:A${row})`)}</row>`)
        .join(""),
    },
    { name: "Other", rows: `<row r="1">${cell("A1", "List!A4")}${cell("B1", "B2")}</row>` },
  ]);

async function openList() {
  const grid = await openInGrid(listBook(), undefined, installFormulaEngine);
  const { runtime, workbook, sheet } = grid;
  const subUnitId = sheet.getSheetId();
  const range = { startRow: 2, endRow: 2, startColumn: 0, endColumn: sheet.getMaxColumns() - 1 };
  const command = { id: InsertRowCommand.id, params: { unitId: workbook.getId(), subUnitId, range, direction: 0 } };
  const formulas = () => [
    ...["B2", "B3", "B4", "C2", "C4", "D4"].map((address) => sheet.getRange(address).getFormula()),
    ...["A1", "B1"].map((address) => workbook.getSheetByName("Other")?.getRange(address).getFormula()),
  ];
  const insert = () => runtime.univer.__getInjector().get(ICommandService).executeCommand(command.id, command.params);
  return { ...grid, command, formulas, insert };
}

const BEFORE = ["=A2*2", "=A3*2", "=A4*2", "=SUM(A$1:A2)", "=SUM(A$1:A4)", "", "=List!A4", "=B2"];
const AFTER = ["=A2*2", "", "=A4*2", "=SUM(A$1:A2)", "=SUM(A$1:A4)", "", "=List!A5", "=B2"];

test("an inserted row adjusts formulas and keeps their results, also after undo and redo", async () => {
  const { runtime, sheet, formulas, insert, pending } = await openList();
  expect(formulas()).toEqual(BEFORE);
  await insert();
  expect(formulas()).toEqual(AFTER);
  expect(sheet.getRange("B4").getValue()).toBe(1);
  await runtime.api.undo();
  expect(formulas()).toEqual(BEFORE);
  expect(pending()).toBe(0);
  await runtime.api.redo();
  expect(formulas()).toEqual(AFTER);
  runtime.univer.dispose();
});

test("a change uses dependencies that were determined in advance", async () => {
  const { runtime, sheet, command, formulas, insert } = await openList();
  expect([...prepareFormulas(runtime, command)]).toEqual([]);
  // This change bypasses the commands, so it is only noticed if the formulas are read again.
  Object.assign(sheet.getSheet().getCellMatrix().getValue(2, 1) ?? {}, { f: "=1" });
  await insert();
  expect(formulas()).toEqual(AFTER);
  runtime.univer.dispose();
});

test("dependencies that were determined in advance are only used if nothing else has changed", async () => {
  const { runtime, sheet, command, formulas, insert } = await openList();
  const cancelled = prepareFormulas(runtime, command);
  cancelled.next();
  cancelled.return(true);
  expect(formulas()).toEqual(BEFORE);
  expect([...prepareFormulas(runtime, command)]).toEqual([]);
  sheet.getRange("D3").setValue({ f: "=A3+A1" });
  await insert();
  expect(formulas()).toEqual(AFTER.with(5, "=A4+A1"));
  runtime.univer.dispose();
});
