import { expandToContinuousRange } from "@univerjs/sheets";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { areaAddress } from "../../../shared/workbook/index.ts";
import { onlyTable, smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { createHeadlessGrid } from "../agents/testing/headless-grid.ts";
import { installFormulaEngine } from "../formulas/index.ts";
import { createLeaseRecord } from "../grid/index.ts";
import { openLoaded } from "../loader/testing/open-loaded.ts";
import { hasHeaderRow, movableAreaOf, recordsAt } from "./data-range.ts";

const ROWS = [
  ["Orders of May", "", "", "", ""],
  ["", "", "", "", ""],
  ["Order", "Customer", "Sum", "", "Rate"],
  ["a", "Ann", 12, "", 3],
  ["b", "Bob", 7, "", 1],
  ["c", "", 30, "", 2],
  ["Total", "", "=SUM(C4:C6)", "", ""],
  ["", "", "", "", ""],
  ["East", 4, "", "", ""],
  ["West", 3, "", "", ""],
];

const grid = createHeadlessGrid();
afterAll(() => {
  grid.univer.dispose();
  vi.unstubAllGlobals();
});
beforeAll(() => {
  const workbook = grid.api.createWorkbook({ id: "book", sheetOrder: ["s"], sheets: { s: { id: "s", name: "S" } } });
  const sheet = workbook.getActiveSheet();
  sheet.getRange(0, 0, ROWS.length, 5).setValues(ROWS);
  sheet.getRange("H1:J4").setValues([
    ["Region", "City", "Sum"],
    ["East", "Hefei", 5],
    ["", "Wuxi", 4],
    ["", "Suzhou", 7],
  ]);
  sheet.getRange("L1:P9").setValues([
    ["Day", "From", "Train", "Hotel", "Sum"],
    [1, "Hefei", 80, 300, "=SUM(N2:O2)"],
    [2, "Wuxi", "", 200, "=SUM(N3:O3)"],
    [3, "Suzhou", 70, "", "=SUM(N4:O4)"],
    ["All", "", "=SUM(N2:N4)", "=SUM(O2:O4)", "=SUM(P2:P4)"],
    ["Advance", "", "", "", 500],
    ["Left", "", "", "", "=P6-P5"],
    ["Made by", "Ann", "seen by", "Bob", ""],
    ["Paid", "", "", "", 100],
  ]);
  sheet.getRange("H2:H4").merge();
  sheet.getRange("R1:T7").setValues([
    ["Costs of May", "", ""],
    ["Made by Ann", "", ""],
    ["Item", "Plan", "Sum"],
    ["Pay", 5, 4],
    ["Rent", "", ""],
    ["Phone", 1, 2],
    ["Total", "", "=SUM(T4:T6)"],
  ]);
});

test.each([
  { selected: "C:C", meant: "A3:C6", why: "the longest list in a column, without its title and totals" },
  { selected: "A:A", meant: "A3:C6", why: "from its first column, which begins with the title" },
  { selected: "C4:C5", meant: "A4:C5", why: "no more rows than were selected" },
  { selected: "B3:B7", meant: "A3:C6", why: "past an empty cell, and not with the totals" },
  { selected: "A4:C6", meant: "A4:C6", why: "whole records already" },
  { selected: "J2:J4", meant: "I2:J4", why: "not the merged name of their group" },
  { selected: "P4", meant: "L1:P4", why: "not the totals, whatever stands below them" },
  { selected: "S4", meant: "R3:T6", why: "not the lines above the headings" },
  { selected: "R:T", meant: "R3:T10", why: "nor where whole columns are selected" },
  { selected: "R5:T6", meant: "R5:T6", why: "records with gaps, when they are selected" },
  { selected: "E:E", meant: "E3:E10", why: "a column that stands alone" },
])("for the selection $selected, the data range is $meant: $why", async ({ selected, meant }) => {
  const workbook = grid.api.getActiveWorkbook() ?? expect.fail();
  const sheet = workbook.getActiveSheet();
  const range = sheet.getRange(selected);
  const runtime = { ...grid, lease: createLeaseRecord() };
  const target = { runtime, api: grid.api, workbook, sheet, range, ranges: [range.getRange()] };
  const area = await recordsAt(target, { lazyWorkbookRef: { current: undefined }, setMessage: expect.fail });
  expect(area && areaAddress(area)).toBe(meant);
});

test("formulas without results and with empty ones belong to the list around them", () => {
  const sheet = grid.api.getActiveWorkbook()?.getActiveSheet() ?? expect.fail();
  sheet.getRange("J20:J22").setValues([[{ v: "Sum" }], [{ f: "=C4" }], [{ f: "=B6", v: "" }]]);
  const sides = { left: true, right: true, up: true, down: true };
  expect(areaAddress(expandToContinuousRange(sheet.getRange("J20").getRange(), sides, sheet.getSheet()))).toBe(
    "J20:J22",
  );
});

type Look = (sheet: FWorksheet) => unknown;

test.each<[what: string, isHeading: boolean, look: Look]>([
  ["bold", true, (sheet) => sheet.getRange("G20").setFontWeight("bold")],
  ["filled", true, (sheet) => sheet.getRange("G20").setBackgroundColor("#DDEBF7")],
  ["centred", true, (sheet) => sheet.getRange("G20").setHorizontalAlignment("center")],
  ["like all others", false, (sheet) => sheet.getRange("G20:G23").setFontWeight("bold")],
  [
    "like every other one",
    false,
    (sheet) => ["G20", "G22"].map((at) => sheet.getRange(at).setBackgroundColor("#DDEBF7")),
  ],
])("in a list of texts, the first one counts as a heading if its format differs: %s", (_, isHeading, look) => {
  const sheet = grid.api.getActiveWorkbook()?.getActiveSheet() ?? expect.fail();
  const list = sheet.getRange("G20:G23");
  list.clear();
  list.setValues([["City"], ["Hefei"], ["Wuxi"], ["Anqing"]]);
  look(sheet);
  expect(hasHeaderRow({ sheet }, list.getRange(), { lazyWorkbookRef: { current: undefined } })).toBe(isHeading);
});

test("the range of a list includes all its columns and headings, even if its filter covers only some of them", async () => {
  const workbook = grid.api.getActiveWorkbook() ?? expect.fail();
  const sheet = workbook.getActiveSheet();
  sheet.getRange("L12:O15").setValues([
    ["No", "Contact", "", "Credit"],
    ["", "Name", "Phone", ""],
    ["a", "Ann", "021", 5],
    ["b", "Bob", "022", 7],
  ]);
  for (const merged of ["L12:L13", "M12:N12", "O12:O13"]) sheet.getRange(merged).merge();
  // The last two rows of the filter's range are empty.
  const filter = sheet.getRange("M13:N17").createFilter();
  const range = sheet.getRange("M14");
  const target = {
    runtime: { ...grid, lease: createLeaseRecord() },
    api: grid.api,
    workbook,
    sheet,
    range,
    ranges: [range.getRange()],
  };
  const area = await movableAreaOf(target, { lazyWorkbookRef: { current: undefined }, setMessage: expect.fail });
  expect(area && areaAddress(area)).toBe("L13:O15");
  filter?.remove();
});

test("sorting a list waits for the results of its formulas", async () => {
  const rows = [1, 2, 3].map(
    (row) => `<row r="${row}"><c r="A${row}"><v>${row}</v></c><c r="B${row}"><f>A${row}*2</f></c></row>`,
  );
  const { runtime, state, workbook, sheet } = await openLoaded(
    smallWorkbook([{ rows: rows.join("") }]),
    (own, ref) => void installFormulaEngine(own, ref),
  );
  const range = sheet.getRange("B2");
  const target = { runtime, api: runtime.api, workbook, sheet, range, ranges: [range.getRange()] };
  await movableAreaOf(target, { lazyWorkbookRef: { current: state }, setMessage: expect.fail });
  expect(sheet.getRange("B1:B3").getValues().flat()).toEqual([2, 4, 6]);
  runtime.univer.dispose();
});

test.each([
  ["notes", [["Note"], ["late"], [""], ["Total paid"]], "A1:C4"],
  ["a total", [["Sum"], ["=SUM(B2:B4)"], [""], [""]], "A1:B4"],
  ["a longer list", [["City"], ["Hefei"], ["Wuxi"], ["Anqing"], ["Suzhou"]], "A1:B4"],
])("the right range is sorted with %s beside a table", async (_, beside, meant) => {
  const cell = (at: string, value: string) => `<c r="${at}" t="str"><v>${value}</v></c>`;
  const rows = ["Name", "b", "a", "c"].map(
    (name, at) => `<row r="${at + 1}">${cell(`A${at + 1}`, name)}${cell(`B${at + 1}`, at ? `${at}` : "Units")}</row>`,
  );
  const table = onlyTable("Sales", "A1:B4", ["Name", "Units"]);
  const { runtime, state, workbook, sheet } = await openLoaded(smallWorkbook([{ rows: rows.join(""), ...table }]));
  sheet.getRange(0, 2, beside.length, 1).setValues(beside);
  const range = sheet.getRange("B2");
  const target = { runtime, api: runtime.api, workbook, sheet, range, ranges: [range.getRange()] };
  const context = { lazyWorkbookRef: { current: state }, setMessage: expect.fail };
  const sorted = (await movableAreaOf(target, context)) ?? expect.fail();
  expect([areaAddress(sorted), hasHeaderRow(target, sorted, context)]).toEqual([meant, true]);
});
