import type { FUniver } from "@univerjs/core/facade";
import { CopySheetCommand, MoveRangeCommand } from "@univerjs/sheets";
import type { FWorkbook, FWorksheet } from "@univerjs/sheets/facade";
import { ReCalcSheetsFilterCommand } from "@univerjs/sheets-filter";
import { afterEach, expect, test, vi } from "vitest";
import type { OpenedWorkbook } from "../../../../xlsx-runtime/file/index.ts";
import { windowOf } from "../../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openComputed } from "../../saving/testing/edit-and-compare.ts";

afterEach(() => vi.unstubAllGlobals());

const KINDS = ["pen", "ink", "pen", "ink", "pen", "pen"];
const TOWNS = ["Ulm", "Ulm", "Ulm", "Bonn", "Ulm", "Bonn"];
/** Each combination of these amounts has another sum. */
const AMOUNTS = [1, 2, 4, 8, 16, 32];

const isAmount = (value: unknown): value is number => AMOUNTS.includes(Number(value));
const byKind = (kind: string) => ({ colId: 1, filters: { filters: [kind] } });

/**
 * Opens a list with the total of its visible rows above it. The list was filtered for pens. After that, one pen became
 * ink, and one ink a pen.
 */
async function openList() {
  const text = (cell: string, value: string) => `<c r="${cell}" t="str"><v>${value}</v></c>`;
  const records = KINDS.map((kind, at) => {
    const row = 5 + at;
    const amount = `<c r="D${row}"><v>${AMOUNTS[at]}</v></c>`;
    return `<row r="${row}">${text(`B${row}`, TOWNS[at] ?? "")}${text(`C${row}`, kind)}${amount}</row>`;
  });
  const total = '<row r="2"><c r="G2"><f>SUBTOTAL(109,D5:D10)</f></c></row>';
  const headings = `<row r="4">${text("B4", "Town")}${text("C4", "Kind")}${text("D4", "Amount")}</row>`;
  const book = await openComputed(smallWorkbook([{ rows: total + headings + records.join("") }, {}]));
  const { sheet, calculation, save } = book;
  sheet.getRange("B4:D10").createFilter()?.setColumnFilterCriteria(2, byKind("pen"));
  sheet.getRange("C7").setValue("ink");
  sheet.getRange("C8").setValue("pen");
  return {
    ...book,
    async look(of: FWorksheet = sheet) {
      await calculation.settled();
      const cells = of.getRange("A1:N30").getValues();
      const shown = cells.flatMap((line, row) => (of.getSheet().getRowVisible(row) ? line.filter(isAmount) : []));
      const saved = amountsInFile(await save(true), of.getIndex());
      return { shown: shown.reduce((sum, amount) => sum + amount, 0), ...saved };
    },
  };
}

function amountsInFile(book: OpenedWorkbook, at: number) {
  const { rows, cells } = windowOf(book, book.file.sheets[at]?.id);
  const hidden = new Set(rows.flatMap((row) => (row.hidden ? row.row : [])));
  const amounts = cells.filter(({ row, value }) => !hidden.has(row) && isAmount(value));
  return {
    inFile: amounts.reduce((sum, { value }) => sum + Number(value), 0),
    total: cells.find(({ formula }) => formula)?.value,
  };
}

const all = (amount: number) => ({ shown: amount, inFile: amount, total: amount });
const PENS_BEFORE = all(1 + 4 + 16 + 32);

type Change = (sheet: FWorksheet, workbook: FWorkbook, api: FUniver) => unknown;

test.each<[string, Change]>([
  ["a column is inserted before the list", (sheet) => sheet.insertColumns(0, 1)],
  ["a column is inserted in the list", (sheet) => sheet.insertColumns(2, 1)],
  ["a column of the list is deleted", (sheet) => sheet.deleteColumns(1, 1)],
  ["a column before the list is deleted", (sheet) => sheet.deleteColumns(0, 1)],
  ["a column is moved", (sheet) => sheet.moveColumns(sheet.getRange("D1"), 1)],
  ["rows are inserted above the list", (sheet) => sheet.insertRows(2, 2)],
  ["rows above the list are deleted", (sheet) => sheet.deleteRows(2, 1)],
  ["a row is moved", (sheet) => sheet.moveRows(sheet.getRange("A10"), 5)],
  [
    "its list is moved",
    (sheet, _, api) =>
      api.executeCommand(MoveRangeCommand.id, {
        fromRange: sheet.getRange("B4:D10").getRange(),
        toRange: sheet.getRange("C6:E12").getRange(),
      }),
  ],
])("a filter isn't applied again when %s", async (_, change) => {
  const { runtime, workbook, sheet, look } = await openList();
  expect(await look()).toEqual(PENS_BEFORE);
  await change(sheet, workbook, runtime.api);
  expect(await look()).toEqual(PENS_BEFORE);
  await workbook.undo();
  expect(await look()).toEqual(PENS_BEFORE);
  await workbook.redo();
  expect(await look()).toEqual(PENS_BEFORE);
  runtime.univer.dispose();
});

test.each<[string, number, Change]>([
  ["is cleared", 63, (sheet) => sheet.getFilter()?.removeFilterCriteria()],
  ["goes", 63, (sheet) => sheet.getFilter()?.remove()],
  ["gets other criteria", 2 + 4, (sheet) => sheet.getFilter()?.setColumnFilterCriteria(2, byKind("ink"))],
  ["is applied again", 1 + 8 + 16 + 32, (_sheet, _book, api) => api.executeCommand(ReCalcSheetsFilterCommand.id)],
  ["loses its column", 63, (sheet) => sheet.deleteColumns(2, 1)],
  ["loses records", 1 + 32, (sheet) => sheet.deleteRows(6, 3)],
])("when a filter %s, undo shows the rows that were visible before", async (_, after, change) => {
  const { runtime, workbook, sheet, look } = await openList();
  await change(sheet, workbook, runtime.api);
  expect(await look()).toEqual(all(after));
  await workbook.undo();
  expect(await look()).toEqual(PENS_BEFORE);
  await workbook.redo();
  expect(await look()).toEqual(all(after));
  runtime.univer.dispose();
});

test("a copied sheet hides the same rows, and so does a sheet whose removal is undone", async () => {
  const { runtime, workbook, sheet, look } = await openList();
  const ids = new Set(workbook.getSheets().map((one) => one.getSheetId()));
  await runtime.api.executeCommand(CopySheetCommand.id, { unitId: workbook.getId(), subUnitId: sheet.getSheetId() });
  const copy = workbook.getSheets().find((one) => !ids.has(one.getSheetId()));
  if (!copy) throw new Error("There is no copy.");
  expect(await look(copy)).toEqual(PENS_BEFORE);
  workbook.deleteSheet(copy);
  await workbook.undo();
  const back = workbook.getSheetBySheetId(copy.getSheetId());
  expect(back && (await look(back))).toEqual(PENS_BEFORE);
  runtime.univer.dispose();
});

test("further filter criteria are applied to all records after rows were inserted", async () => {
  const { runtime, sheet, look } = await openList();
  sheet.insertRows(6, 3);
  sheet.getFilter()?.setColumnFilterCriteria(1, { colId: 0, filters: { filters: ["Ulm"] } });
  sheet.insertRows(5, 1);
  sheet.getFilter()?.setColumnFilterCriteria(2, byKind("ink"));
  expect(await look()).toEqual(all(2 + 4));
  runtime.univer.dispose();
});
