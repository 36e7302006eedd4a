import { RemoveRowByRangeCommand } from "@univerjs/sheets";
import { SheetsFilterService } from "@univerjs/sheets-filter";
import { afterEach, expect, test, vi } from "vitest";
import type { CellArea } from "../../../../shared/workbook/index.ts";
import { cellsOf, sheetXml } from "../../../../xlsx-runtime/testing/saves.ts";
import { onlyTable, smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { insertRowsAt } from "../../grid/index.ts";
import { countPendingEdits } from "../../journal/index.ts";
import { openComputed } from "../../saving/testing/edit-and-compare.ts";

afterEach(() => vi.unstubAllGlobals());

const RECORDS = 24;
/** The rows that aren't removed, since a filter hides them, counted from zero. The first one is the visible header. */
const STAYING = new Set([0, 3, 4, 8, 13, 14, 15, 21]);

function cellsOfRow(row: number): string {
  const number = row + 1;
  const formulas = [`B${number}*2`, `SUM(B$2:B${number})`, `B${row > 0 ? row : 1}`];
  const computed = formulas.map((formula, at) => `<c r="${"CDE"[at]}${number}"><f>${formula}</f></c>`);
  return `<c r="A${number}"><v>${STAYING.has(row) ? 0 : 1}</v></c><c r="B${number}"><v>${row}</v></c>${computed.join("")}`;
}

const rowsOf = ({ startRow, endRow }: Pick<CellArea, "startRow" | "endRow">) => [startRow, endRow];

/** A list with everything that can belong to one, such as a filter and rules. */
async function openList() {
  const rows = Array.from({ length: RECORDS }, (_, row) => {
    const height = row % 5 === 1 ? ` ht="${20 + row}" customHeight="1"` : "";
    return `<row r="${row + 1}"${height}>${cellsOfRow(row)}</row>`;
  });
  const total = '<row r="30"><c r="B30"><f>SUM(B2:B24)</f></c><c r="C30"><f>SUM(B6:B7)</f></c></row>';
  const table = onlyTable("T", "K3:L20", ["a", "b"]);
  const links = '<hyperlinks><hyperlink ref="A15" location="A1"/><hyperlink ref="A26" location="A1"/></hyperlinks>';
  const after = `${links}${table.after}`;
  const other = { name: "Other", rows: '<row r="1"><c r="A1"><f>SUM(Sheet1!B5:B15)</f></c></row>' };
  const sheets = [{ name: "Sheet1", rows: rows.join("") + total, after, parts: table.parts }, other];
  const names = '<definedNames><definedName name="Some">Sheet1!$B$5:$B$15</definedName></definedNames>';
  const bytes = smallWorkbook(sheets, { after: names });
  const book = await openComputed(bytes);
  const { runtime, workbook, sheet, save } = book;
  for (const merged of ["G2:G9", "H6:I7", "G12:H12", "G14:H14", "G20:G22", "G27:H28"]) sheet.getRange(merged).merge();
  for (const [row, col] of [
    [4, 1],
    [8, 2],
    [11, 1],
    [25, 0],
  ] as const)
    sheet.getRange(row, col).createOrUpdateNote({ id: `${row}`, row, col, note: `${row}`, width: 100, height: 50 });
  const { api } = runtime;
  const among = api.newDataValidation().requireValueInRange(sheet.getRange("B6:B18")).build();
  among.rule.formula1 = "=$B$6:$B$18";
  sheet.getRange("B5:B12").setDataValidation(among);
  for (const row of [5, 26])
    sheet
      .getRange(`F${row}:F${row + 14}`)
      .setDataValidation(api.newDataValidation().requireFormulaSatisfied(`=$B${row}>$B$9`).build());
  sheet.getFilter()?.remove();
  async function look() {
    const saved = await save();
    const xml = sheetXml(saved).replace(/<autoFilter.*?<\/autoFilter>| hidden="1"/gs, "");
    const texts = Object.entries(cellsOf(saved));
    return {
      texts,
      marks: [...xml.matchAll(/ (?:sq)?ref="[^"]+"|<(?:formula1?|f)>[^<]+|<row [^>]+>/g)].map(([found]) => found),
      merged: sheet.getSheet().getMergeData().map(rowsOf).sort(),
      notes: sheet
        .getNotes()
        .map(({ row, col, note }) => [row, col, note])
        .sort(),
      lists: sheet.getDataValidations().map(({ rule }) => [rule.formula1, rule.ranges.map(rowsOf)]),
      heights: Array.from({ length: 30 }, (_, row) => sheet.getSheet().getRowManager().getRow(row)?.h),
      other: workbook.getSheetByName("Other")?.getRange("A1").getFormula(),
      some: workbook.getDefinedName("Some")?.getFormulaOrRefString(),
    };
  }
  return { ...book, look };
}

test("inserting rows in several places at once has the same result as one after the other", async () => {
  const above = [1, 2, 6, 7, 11, 13, 21, 23, 26];
  const one = await openList();
  for (const row of above.toReversed()) one.sheet.insertRowsAfter(row, 1);
  const expected = await one.look();
  await one.calculation.settled();
  one.runtime.univer.dispose();

  const { runtime, sheet, workbook, calculation, look } = await openList();
  const before = await look();
  insertRowsAt(
    runtime,
    sheet,
    above.map((row, at) => row + 1 + at),
  );
  expect(await look()).toEqual(expected);
  await workbook.undo();
  expect(await look()).toEqual(before);
  await workbook.redo();
  expect(await look()).toEqual(expected);
  await calculation.settled();
  runtime.univer.dispose();
});

test("a new row only takes over a height that people have set, on the page as in the file", async () => {
  const rows = `<row r="1" ht="60">${cellsOfRow(0)}</row><row r="2" ht="45" customHeight="1">${cellsOfRow(1)}</row>`;
  const { runtime, sheet, save } = await openComputed(smallWorkbook([{ rows }]));
  const usual = sheet.getRowHeight(5);
  sheet.insertRowsAfter(1, 1);
  sheet.insertRowsBefore(1, 1);
  const heights = [0, 1, 2, 3].map((row) => sheet.getRowHeight(row));
  expect(heights).toEqual([80, usual, 60, 60]);
  const { bytes } = await save();
  runtime.univer.dispose();
  const again = await openComputed(bytes);
  expect([0, 1, 2, 3].map((row) => again.sheet.getRowHeight(row))).toEqual(heights);
  again.runtime.univer.dispose();
});

test("removing a filter's visible rows at once has the same result as one after the other", async () => {
  const one = await openList();
  for (let row = RECORDS - 1; row > 0; row--) if (!STAYING.has(row)) one.sheet.deleteRows(row, 1);
  const expected = await one.look();
  await one.calculation.settled();
  one.runtime.univer.dispose();

  const { runtime, sheet, workbook, calculation, look } = await openList();
  const place = { unitId: workbook.getId(), subUnitId: sheet.getSheetId() };
  const filter = sheet.getRange(`A1:E${RECORDS}`).createFilter();
  filter?.setColumnFilterCriteria(0, { colId: 0, filters: { filters: ["1"] } });
  const model = runtime.univer.__getInjector().get(SheetsFilterService).getFilterModel(place.unitId, place.subUnitId);
  const hidden = () => [...(model?.filteredOutRows ?? [])];
  const before = await look();
  const range = { startRow: 1, endRow: RECORDS - 1, startColumn: 0, endColumn: sheet.getMaxColumns() - 1 };
  sheet.getRange(1, 0, sheet.getMaxRows() - 1, sheet.getMaxColumns()).activate();
  await runtime.api.executeCommand(RemoveRowByRangeCommand.id, { ...place, range });
  expect(sheet.getActiveRange()?.getLastRow()).toBe(sheet.getMaxRows() - 1);
  expect(await look()).toEqual(expected);
  expect([hidden(), model?.getRange().endRow]).toEqual([[1, 2, 3, 4, 5, 6, 7], 7]);
  await workbook.undo();
  expect(await look()).toEqual(before);
  expect([hidden(), model?.getRange().endRow]).toEqual([[...STAYING].slice(1), RECORDS - 1]);
  await workbook.redo();
  expect(await look()).toEqual(expected);
  await calculation.settled();
  runtime.univer.dispose();
});

test("a table without records keeps an empty row with its formulas, above its total", async () => {
  const text = (at: string, value: string) => `<c r="${at}" t="str"><v>${value}</v></c>`;
  const record = (row: number) =>
    `<row r="${row}"><c r="A${row}"><v>${row}</v></c><c r="B${row}"><f>Sales[[#This Row],[Units]]*2</f></c>${text(`D${row}`, "note")}</row>`;
  const total = `<row r="5">${text("A5", "Total")}<c r="B5"><f>SUBTOTAL(109,Sales[Amount])</f></c></row>`;
  const headings = `<row r="1">${text("A1", "Units")}${text("B1", "Amount")}</row>`;
  const table = onlyTable("Sales", "A1:B5", ["Units", "Amount"], { attributes: 'totalsRowCount="1"' });
  const rows = headings + [2, 3, 4].map(record).join("") + total;
  const { runtime, sheet, workbook, calculation, save } = await openComputed(smallWorkbook([{ rows, ...table }]));
  const look = () => sheet.getRange("A2:D5").getValues();
  const before = look();
  const left = [
    [null, 0, null, null],
    ["Total", 0, null, null],
  ];
  // All records are removed, either the last one separately or all at once.
  for (const removals of [[[2, 2] as const, [1, 1] as const], [[1, 3] as const]]) {
    for (const [first, count] of removals) sheet.deleteRows(first, count);
    await calculation.settled();
    expect(look().slice(0, 2)).toEqual(left);
    const { file } = await save();
    expect(file.sheets[0]?.tables).toMatchObject([{ range: { startRow: 0, endRow: 2 }, totalsRowCount: 1 }]);
    for (const _ of removals) await workbook.undo();
    await calculation.settled();
    expect(look()).toEqual(before);
  }
  runtime.univer.dispose();
});

test("merged cells keep their contents if their first rows or columns are removed", async () => {
  const text = (at: string, value: string) => `<c r="${at}" t="str"><v>${value}</v></c>`;
  const number = (at: string, value: number) => `<c r="${at}"><v>${value}</v></c>`;
  const rows = [
    `<row r="1">${text("B1", "Q1")}${text("E1", "Sum")}</row>`,
    `<row r="2">${text("A2", "North")}${number("B2", 1)}${number("C2", 2)}<c r="E2"><f>SUM(B2:C4)</f></c></row>`,
    `<row r="3">${number("B3", 4)}${number("C3", 8)}</row>`,
    `<row r="4">${number("B4", 16)}${number("C4", 32)}</row>`,
  ];
  const merges = ["B1:C1", "A2:A4", "E2:E4"].map((ref) => `<mergeCell ref="${ref}"/>`).join("");
  const bytes = smallWorkbook([{ rows: rows.join(""), after: `<mergeCells>${merges}</mergeCells>` }]);
  const { runtime, sheet, workbook, calculation, save } = await openComputed(bytes);
  const before = cellsOf(await save());
  sheet.deleteRows(1, 1);
  expect(cellsOf(await save())).toMatchObject({ A2: "North", B2: 4, E2: "=SUM(B2:C3)" });
  sheet.deleteColumns(1, 1);
  await calculation.settled();
  expect(sheet.getRange("A1:D2").getValues()).toEqual([
    [null, "Q1", null, "Sum"],
    ["North", 8, null, 40],
  ]);
  expect(cellsOf(await save())).toEqual({ B1: "Q1", D1: "Sum", A2: "North", B2: 8, D2: "=SUM(B2:B3)", B3: 32 });
  await workbook.undo();
  await workbook.undo();
  expect(cellsOf(await save())).toEqual(before);
  runtime.univer.dispose();
});

test("merged cells keep their content if a removal is refused", async () => {
  const rows = `<row r="1"><c r="D1"><f>SUM(B:B)</f></c></row><row r="2"><c r="A2"><f t="array" ref="A2:A3">C2:C3*2</f></c><c r="B2"><v>5</v></c></row>`;
  const bytes = smallWorkbook([{ rows, after: '<mergeCells><mergeCell ref="B2:B3"/></mergeCells>' }]);
  const { runtime, sheet, state, calculation } = await openComputed(bytes);
  sheet.deleteRows(1, 1);
  await calculation.settled();
  expect([sheet.getRange("B2:B3").getValues(), sheet.getRange("D1").getValue()]).toEqual([[[5], [null]], 5]);
  expect(countPendingEdits(state.editJournal)).toBe(0);
  runtime.univer.dispose();
});
