import { expect, test } from "vitest";
import { cellsOf, sheetXml } from "../../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openForAgents } from "../../agents/testing/agent-on-file.ts";
import { installFormulaEngine } from "../../formulas/index.ts";
import { type GridRuntime, whenSheetsStart } from "../../grid/index.ts";
import { installRemovedLines } from "../../grid-extensions/editing/removed-lines.ts";
import { keepFilterRanges } from "../../grid-extensions/tables/filters.ts";
import { completeRecords } from "../../grid-extensions/tables/new-records.ts";
import { openLargeList } from "../testing/large-list.ts";
import { insertSubtotals, readSubtotalList, removeSubtotals, showSubtotalDetails } from "./subtotals.ts";

const withRowsInPieces = (runtime: GridRuntime) =>
  void whenSheetsStart(runtime, () => installRemovedLines(runtime, { current: undefined }));

const ROWS = [
  ["Region", "Units"],
  ["East", 5],
  ["North", 3],
  ["North", 4],
] as const;
const BOOK = smallWorkbook([
  {
    rows: ROWS.map(
      ([region, units], at) =>
        `<row r="${at + 1}"><c r="A${at + 1}" t="str"><v>${region}</v></c><c r="B${at + 1}"${
          typeof units === "string" ? ' t="str"' : ""
        }><v>${units}</v></c></row>`,
    ).join(""),
  },
]);

test("each group gets a total, which is replaced by later ones", async () => {
  const { runtime, workbook, sheet, surface, save, pending } = await openForAgents(BOOK, undefined, withRowsInPieces);
  const context = { ...surface.view, setMessage() {}, setPendingEdits() {} };
  const range = sheet.getRange("A1:B4");
  const target = { runtime, api: runtime.api, workbook, sheet, range, ranges: [range.getRange()] };
  const list = (await readSubtotalList(target, context))!;
  await insertSubtotals(context, target, list, { groupBy: 0, columns: [1], function: "sum" });
  const totals = {
    ...{ A3: "East 汇总", B3: "=SUBTOTAL(9,B2:B2)", A6: "North 汇总", B6: "=SUBTOTAL(9,B4:B5)" },
    ...{ A7: "总计", B7: "=SUBTOTAL(9,B2:B6)" },
  };
  const first = await save();
  expect(cellsOf(first)).toMatchObject(totals);
  const levels = (book: Parameters<typeof sheetXml>[0]) =>
    [...sheetXml(book).matchAll(/<row [^>]*>/g)].map(([row]) => Number(/outlineLevel="(\d)"/.exec(row)?.[1] ?? 0));
  expect(levels(first)).toEqual([0, 2, 1, 2, 2, 1, 0]);

  // If a single cell is selected, the whole list with its groups is used.
  const again = { ...target, range: sheet.getRange("B2"), ranges: [sheet.getRange("B2").getRange()] };
  const whole = (await readSubtotalList(again, context))!;
  await insertSubtotals(context, again, whole, { groupBy: 0, columns: [1], function: "max" });
  expect(cellsOf(await save())).toMatchObject({ A3: "East 最大值", B7: "=SUBTOTAL(4,B2:B6)" });
  await runtime.api.undo();
  expect(cellsOf(await save())).toMatchObject(totals);
  await showSubtotalDetails(context, again, false);
  expect(sheetXml(await save()).match(/<row [^>]*hidden="1"/g)).toHaveLength(3);
  await removeSubtotals(context, again, whole);
  const bare = await save();
  expect(sheetXml(bare)).not.toContain("hidden");
  expect(cellsOf(bare)).toMatchObject({ A2: "East", A3: "North", A4: "North", B4: 4 });
  expect(levels(bare)).toEqual([0, 0, 0, 0]);
  for (let step = 0; step < 3; step++) await runtime.api.undo();
  expect(pending()).toBe(0);
});

test("the formulas of a list's columns aren't copied into its subtotal rows", async () => {
  const rows = ["East", "East", "East", "North", "North"].map(
    (region, at) =>
      `<row r="${at + 1}"><c r="A${at + 1}" t="str"><v>${at === 0 ? "Region" : region}</v></c>
        <c r="B${at + 1}"><v>${at}</v></c>${at === 0 ? "" : `<c r="C${at + 1}"><f>LEN(A${at + 1})</f><v>4</v></c>`}</row>`,
  );
  const bytes = smallWorkbook([{ rows: rows.join("") }]);
  const { runtime, workbook, sheet, state, surface, save } = await openForAgents(bytes, undefined, withRowsInPieces);
  completeRecords(runtime, { current: state });
  const context = { ...surface.view, setMessage() {}, setPendingEdits() {} };
  const range = sheet.getRange("A1:C5");
  const target = { runtime, api: runtime.api, workbook, sheet, range, ranges: [range.getRange()] };
  const list = (await readSubtotalList(target, context))!;
  await insertSubtotals(context, target, list, { groupBy: 0, columns: [1], function: "sum" });
  const cells = cellsOf(await save());
  expect([cells.A4, cells.C3, cells.C4, cells.C7]).toEqual(["East 汇总", "=LEN(A3)", undefined, undefined]);
});

test("all subtotals of a filtered list are removed, also those below the filter's range", async () => {
  const text = (at: string, value: string) => `<c r="${at}" t="str"><v>${value}</v></c>`;
  const records = ["East", "North", "North", "South", "West"].map((region, at) => {
    const row = at + 2;
    return `<row r="${row}">${text(`A${row}`, region)}${text(`B${row}`, `Item ${at}`)}<c r="C${row}"><v>${at}</v></c></row>`;
  });
  const head = ["Region", "Item", "Units"].map((title, at) => text(`${"ABC"[at]}1`, title)).join("");
  const rows = `<row r="1">${head}</row>${records.join("")}<row r="7">${text("A7", "合计")}<c r="C7"><f>SUM(C2:C6)</f></c></row>`;
  const { runtime, workbook, sheet, state, surface, save } = await openForAgents(
    smallWorkbook([{ rows }]),
    undefined,
    withRowsInPieces,
  );
  keepFilterRanges(runtime, { current: state });
  const context = { ...surface.view, setMessage() {}, setPendingEdits() {} };
  const range = sheet.getRange("C2");
  const target = { runtime, api: runtime.api, workbook, sheet, range, ranges: [range.getRange()] };
  sheet.getRange("A1:C4").createFilter();
  const before = cellsOf(await save());
  await insertSubtotals(context, target, (await readSubtotalList(target, context))!, {
    groupBy: 0,
    columns: [2],
    function: "sum",
  });
  expect(cellsOf(await save())).toMatchObject({ C11: "=SUBTOTAL(9,C2:C10)", A12: "合计" });
  await removeSubtotals(context, target, (await readSubtotalList(target, context))!);
  expect(cellsOf(await save())).toEqual(before);
});

test.each(["with", "without"])("subtotals of a list %s a filter don't replace people's own total", async (filter) => {
  const rows = ["East", "East", "North"].map(
    (region, at) =>
      `<row r="${at + 2}"><c r="A${at + 2}" t="str"><v>${region}</v></c><c r="B${at + 2}"><v>2</v></c></row>`,
  );
  const head = '<row r="1"><c r="A1" t="str"><v>Region</v></c><c r="B1" t="str"><v>Units</v></c></row>';
  const own = '<row r="5"><c r="A5" t="str"><v>合计</v></c><c r="B5"><f>SUBTOTAL(9,B2:B4)</f><v>6</v></c></row>';
  const bytes = smallWorkbook([{ rows: head + rows.join("") + own }]);
  const { runtime, workbook, sheet, state, surface, save } = await openForAgents(
    bytes,
    undefined,
    (runtime, workbookRef) => {
      withRowsInPieces(runtime);
      installFormulaEngine(runtime, workbookRef);
    },
  );
  keepFilterRanges(runtime, { current: state });
  if (filter === "with") sheet.getRange("A1:B4").createFilter();
  const context = { ...surface.view, setMessage() {}, setPendingEdits() {} };
  const range = sheet.getRange("B2");
  const target = { runtime, api: runtime.api, workbook, sheet, range, ranges: [range.getRange()] };
  const list = async () => (await readSubtotalList(target, context))!;
  await expect(removeSubtotals(context, target, await list())).rejects.toThrow();
  for (const name of ["sum", "max"] as const) {
    await insertSubtotals(context, target, await list(), { groupBy: 0, columns: [1], function: name });
    expect(cellsOf(await save())).toMatchObject({ A7: "总计", A8: "合计" });
  }
  await removeSubtotals(context, target, await list());
  expect(cellsOf(await save())).toMatchObject({ A4: "North", A5: "合计", B5: "=SUBTOTAL(9,B2:B4)" });
});

test("subtotals have the number format of their column, which is widened for them", async () => {
  const text = (at: string, value: string) => `<c r="${at}" t="str"><v>${value}</v></c>`;
  const records = ["1234567", "", "7654321"].map(
    (units, at) => `<row r="${at + 2}">${text(`A${at + 2}`, "East")}<c r="B${at + 2}"><v>${units}</v></c></row>`,
  );
  const rows = `<row r="1">${text("A1", "Region")}${text("B1", "Units")}</row>${records.join("")}`;
  const { runtime, workbook, sheet, surface } = await openForAgents(
    smallWorkbook([{ rows }]),
    undefined,
    (runtime, workbookRef) => {
      withRowsInPieces(runtime);
      installFormulaEngine(runtime, workbookRef);
    },
  );
  const context = { ...surface.view, setMessage() {}, setPendingEdits() {} };
  for (const cell of ["B2", "B4"]) sheet.getRange(cell).setNumberFormat("#,##0.00");
  sheet.setColumnWidths(0, 2, 40);
  const range = sheet.getRange("A1:B4");
  const target = { runtime, api: runtime.api, workbook, sheet, range, ranges: [range.getRange()] };
  const list = (await readSubtotalList(target, context))!;
  await insertSubtotals(context, target, list, { groupBy: 0, columns: [1], function: "sum" });
  await expect.poll(() => sheet.getRange("B5").getDisplayValue()).toBe("8,888,888.00");
  const widths = () => [0, 1].map((column) => sheet.getColumnWidth(column));
  await expect.poll(() => Math.min(...widths())).toBeGreaterThan(40);
  await runtime.api.undo();
  expect([sheet.getRange("A5").getValue(), ...widths()]).toEqual([null, 40, 40]);
});

test("a list isn't read if some of its cells aren't loaded", async () => {
  const { context, target, told } = await openLargeList(120_000);
  expect(await readSubtotalList(target, context)).toBeUndefined();
  expect(told).toEqual([expect.stringContaining("A1:B120000")]);
});
