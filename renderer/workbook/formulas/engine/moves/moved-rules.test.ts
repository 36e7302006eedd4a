import { Dimension } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { afterEach, expect, test, vi } from "vitest";
import { columnLabel } from "../../../../../shared/workbook/index.ts";
import { sheetXml } from "../../../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../../../xlsx-runtime/testing/small-workbook.ts";
import { openLoaded } from "../../../loader/testing/open-loaded.ts";
import { installFormulaEngine } from "../install.ts";

const insertCells = (sheet: FWorksheet, cells: string) => sheet.getRange(cells).insertCells(Dimension.ROWS);

afterEach(() => vi.unstubAllGlobals());

/** The rows of three rules, one below the other: for the heading, for the records, and for further records. */
const RULED = ["1", "2:4", "5:6"];

test.each<[string, (sheet: FWorksheet) => unknown, string[]]>([
  ["a row above the first record", (sheet) => sheet.insertRows(1, 1), ["1:2", "3:5", "6:7"]],
  ["a row among the records", (sheet) => sheet.insertRows(2, 1), ["1", "2:5", "6:7"]],
  ["a row below the last record", (sheet) => sheet.insertRows(4, 1), ["1", "2:5", "6:7"]],
  ["a row below them all", (sheet) => sheet.insertRows(6, 1), ["1", "2:4", "5:7"]],
  ["cells above the first record", (sheet) => insertCells(sheet, "A2:C2"), ["1", "2:5", "6:7"]],
  ["cells among the records", (sheet) => insertCells(sheet, "A3:C3"), ["1", "2:5", "6:7"]],
  ["cells below the last record", (sheet) => insertCells(sheet, "A5:C5"), ["1", "2:4", "5:7"]],
  ["cells below them all", (sheet) => insertCells(sheet, "A7:C7"), ["1", "2:4", "5:7"]],
])("%s get all kinds of validations, and each only once", async (_, insert, expected) => {
  const on = (column: string, rows: readonly string[]) => rows.map((one) => one.replace(/\d/g, `${column}$&`));
  const validations = [
    on("B", RULED).map((cells, at) => [cells, `type="list"`, `"x,${at}"`]),
    on("C", RULED).map((cells, at) => [cells, `type="decimal"`, `${at}`]),
    on("A", RULED).map((cells, at) => [cells, `type="none" promptTitle="${at}" prompt="${at}"`, ""]),
  ]
    .flat()
    .map(
      ([cells, kind, formula]) =>
        `<dataValidation ${kind} sqref="${cells}"><formula1>${formula}</formula1></dataValidation>`,
    );
  const rows = [1, 2, 3, 4, 5, 6].map((row) => `<row r="${row}"><c r="A${row}"><v>${row}</v></c></row>`).join("");
  const after = `<dataValidations count="9">${validations.join("")}</dataValidations>`;
  const { runtime, sheet, save } = await openLoaded(smallWorkbook([{ rows, after }]), installFormulaEngine);
  const places = async () => [...sheetXml(await save()).matchAll(/sqref="([^"]+)"/g)].map(([, cells]) => cells).sort();
  const everywhere = (rows: readonly string[]) => ["A", "B", "C"].flatMap((column) => on(column, rows));
  await insert(sheet);
  expect(await places()).toEqual(everywhere(expected));
  await runtime.api.undo();
  expect(await places()).toEqual(everywhere(RULED));
  runtime.univer.dispose();
});

test("cells can be inserted and deleted within columns that have validations", async () => {
  const columns = Array.from({ length: 100 }, (_, at) => `${columnLabel(at)}1:${columnLabel(at)}1048576`);
  const rules = columns.map(
    (cells) => `<dataValidation type="whole" sqref="${cells}"><formula1>1</formula1></dataValidation>`,
  );
  const rows = [1, 2, 3, 4].map((row) => `<row r="${row}"><c r="A${row}"><v>${row}</v></c></row>`).join("");
  const after = `<dataValidations count="100">${rules.join("")}</dataValidations>`;
  const { runtime, sheet } = await openLoaded(smallWorkbook([{ rows, after }]));
  sheet.getRange("A1:A2").deleteCells(Dimension.ROWS);
  sheet.getRange("A2:A3").insertCells(Dimension.COLUMNS);
  expect(sheet.getRange("A1:B3").getValues()).toEqual([
    [3, null],
    [null, 4],
    [null, null],
  ]);
  runtime.univer.dispose();
});
