import { ICommandService, IUniverInstanceService } from "@univerjs/core";
import { FontCache } from "@univerjs/engine-render";
import { getPrimaryForRange, SetSelectionsOperation } from "@univerjs/sheets";
import { FWorkbook } from "@univerjs/sheets/facade";
import { RemoveColConfirmCommand, RemoveRowConfirmCommand } from "@univerjs/sheets-ui";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { cellArea } from "../../../../shared/workbook/index.ts";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";
import { createLeaseRecord } from "../../grid/lease-record.ts";
import { sortWholeLists } from "../../grid-extensions/editing/movable-rows.ts";
import { useWindow, type ViewCommandContext } from "../../view/index.ts";
import { dispatchViewCommand } from "../command.ts";
// This import defines the commands.
import "../index.ts";
import { hasBalancedParentheses } from "./contents.tsx";
import { parseSize } from "./sizes.tsx";

const ROWS = [
  ["Name", "Team", "Sum"],
  ["Ann", "red", 12],
  ["Bob", "blue", 7],
  ["Cem", "red", 30],
  ["bob", "blue", 7],
];

// The headless grid has no cell editor.
Object.assign(FWorkbook.prototype, { isCellEditing: () => false });

// There is no canvas for measuring text.
const LETTERS = { fontBoundingBoxAscent: 12, fontBoundingBoxDescent: 3, width: 40 };
const MEASURED = { ...LETTERS, actualBoundingBoxAscent: 10, actualBoundingBoxDescent: 0 };

let context: ViewCommandContext;
let grid: ReturnType<typeof createHeadlessGrid>;
const messages: string[] = [];

beforeEach(() => {
  grid = createHeadlessGrid();
  vi.spyOn(FontCache, "getMeasureText").mockReturnValue(MEASURED);
  messages.length = 0;
  context = {
    gridRef: { current: { ...grid, lease: createLeaseRecord() } },
    lazyWorkbookRef: { current: undefined },
    traceArrowsRef: { current: undefined },
    refreshSelectionFormatRef: { current: undefined },
    setMessage: (text) => messages.push(text),
    setPendingEdits: () => {},
  };
  const sheet = grid.api
    .createWorkbook({ id: "book", sheetOrder: ["s"], sheets: { s: { id: "s", name: "S" } } })
    .getActiveSheet();
  sheet.getRange(0, 0, ROWS.length, 3).setValues(ROWS);
  grid.univer.__getInjector().get(IUniverInstanceService).focusUnit("book");
});

afterEach(() => grid.univer.dispose());

const sheet = () => grid.api.getActiveWorkbook()?.getActiveSheet() ?? expect.fail();
const values = (address = "A1:C5") => sheet().getRange(address).getRawValues();
async function run(selection: string, ...commands: string[]) {
  sheet().setActiveRange(sheet().getRange(selection));
  for (const command of commands) await dispatchViewCommand(context, command);
}

test("sorting by the active cell's column moves whole rows, and keeps the headings on top", async () => {
  await run("C3", "sort-desc");
  expect(messages).toEqual([]);
  expect(sheet().getActiveRange()?.getA1Notation(), "what is typed next goes there").toBe("C3");
  expect(values()).toEqual([ROWS[0], ROWS[3], ROWS[1], ROWS[2], ROWS[4]]);
  await run("A2:C4", "sort-asc");
  expect(values("C1:C5").flat()).toEqual(["Sum", 12, 7, 30, 7]);
});

test.each([
  ["delete-rows", ["Name", "Bob", "bob"]],
  ["insert-rows", ["Name", undefined, "Ann", "Bob", undefined, "Cem", "bob"]],
  ["delete-columns", ["Team"]],
  ["insert-columns", [undefined, "Name", "Team", undefined, "Sum"]],
])("%s applies to all selected ones, in one undo step", async (command, expected) => {
  const isRows = command.endsWith("rows");
  const marked = isRows ? ["A4:C4", "A2:C2"] : ["C1:C5", "A1:A5"];
  const selections = marked.map((address) => {
    const range = sheet().getRange(address).getRange();
    return { range, primary: getPrimaryForRange(range, sheet().getSheet()) };
  });
  const commands = grid.univer.__getInjector().get(ICommandService);
  for (const asking of [RemoveRowConfirmCommand, RemoveColConfirmCommand]) commands.registerCommand(asking);
  grid.api.syncExecuteCommand(SetSelectionsOperation.id, { unitId: "book", subUnitId: "s", selections });
  await dispatchViewCommand(context, command);
  const line = () => (isRows ? values("A1:A7").flat() : (values("A1:E1")[0] ?? [])).map((value) => value ?? undefined);
  expect(line().slice(0, expected.length)).toEqual(expected);
  expect(line().slice(expected.length).join("")).toBe("");
  await grid.api.undo();
  expect(values()).toEqual(ROWS);
});

test.each([
  {
    list: "headings of two rows",
    rows: [
      ["No", "Contact", "", "Credit"],
      ["", "Name", "Phone", ""],
      ["a", "Ann", "021", 5],
      ["b", "Bob", "022", 7],
      ["c", "Cem", "023", 6],
    ],
    merged: ["A1:A2", "B1:C1", "D1:D2"],
    order: "No bca",
  },
  {
    list: "a title above the headings",
    rows: [["Sales"], ["No", "Name", "Unit", "Sum"], ["a", "Ann", "x", 5], ["b", "Bob", "x", 7], ["c", "Cem", "x", 6]],
    merged: ["A1:D1"],
    order: "SalesNobca",
  },
  {
    list: "cells merged alike in each row",
    rows: [
      ["No", "Name", "", "Sum"],
      ["a", "Ann", "", 5],
      ["b", "Bob", "", 7],
      ["c", "Cem", "", 6],
    ],
    merged: ["B1:C1", "B2:C2", "B3:C3", "B4:C4"],
    order: "Nobca",
  },
  {
    list: "merged records, which can't be sorted",
    rows: [
      ["No", "Name", "Note", "Sum"],
      ["a", "Ann", "x", 5],
      ["", "Bob", "x", 7],
      ["c", "Cem", "x", 6],
    ],
    merged: ["A2:A3"],
    order: "Noa c",
    message: /合并单元格/,
  },
  {
    list: "rows that cut a merged cell",
    rows: [["No"], ["a", "Ann", "x", 5], ["", "Bob", "x", 7], ["c", "Cem", "x", 9]],
    merged: ["A2:A3"],
    selected: "A3:D4",
    order: "Noa c",
    message: /合并单元格/,
  },
  {
    list: "below days and a second row of headings",
    rows: [
      ["T"],
      ["No", 46174, 46175, 46176],
      ["Day", "=B2", "=C2", "=D2"],
      ["a", "x", "", "u"],
      ["b", "x", "x", "w"],
      ["c", "", "x", "u"],
      ["d", "x", "x", "z"],
    ],
    merged: ["A1:D1"],
    order: "TNoDaydbac",
  },
  {
    list: "records with a total for each group, which stay in order",
    rows: [
      ["No", "Sum"],
      ["a", 5],
      ["b", 7],
      ["B", "=SUM(B2:B3)"],
      ["c", 6],
      ["C", "=SUBTOTAL(9,B5:B5)"],
      ["T", "=SUM(B2:B6)"],
    ],
    merged: [],
    selected: "B2",
    order: "NoabBcCT",
    message: /汇总/,
  },
  {
    list: "one of these groups",
    rows: [
      ["No", "Sum"],
      ["a", 5],
      ["b", 7],
      ["B", "=SUM(B2:B3)"],
      ["c", 6],
      ["T", "=SUM(B2:B5)"],
    ],
    merged: [],
    selected: "A2:B3",
    order: "NobaBcT",
  },
])("sorting $list", async ({ rows, merged, selected, order, message = /^$/ }) => {
  const dispose = sortWholeLists({ ...grid, lease: createLeaseRecord() });
  useWindow.setState({ message: "" });
  const cells = rows.map((row) => Array.from({ length: 4 }, (_, at) => row[at] ?? ""));
  sheet().getRange(0, 0, 9, 4).clear();
  sheet().getRange(0, 0, rows.length, 4).setValues(cells);
  for (const area of merged) sheet().getRange(area).merge();
  await run(selected ?? `D${rows.length}`, "sort-desc");
  expect(
    values(`A1:A${rows.length}`)
      .map(([value]) => value || " ")
      .join(""),
  ).toBe(order);
  expect(useWindow.getState().message).toMatch(message);
  dispose();
});

test("cells beside a filtered list that don't belong to it aren't moved", async () => {
  sheet().getRange("D3").setValue("note");
  sheet().getRange("A1:C5").createFilter();
  await run("C3", "sort-desc");
  expect(values("C2:D3")).toEqual([
    [30, null],
    [12, "note"],
  ]);
  sheet().getRange("D1").setValue("Another list");
  await run("C3", "sort-asc");
  expect(values("C3:D3")).toEqual([[7, "note"]]);
});

test("codes are sorted in the order that lookup functions expect", async () => {
  const codes = ["P12", "P3", "P1", "P10", "P2"];
  sheet()
    .getRange("E1:E5")
    .setValues(codes.map((code) => [code]));
  await run("E1:E5", "sort-asc");
  expect(values("E1:E5").flat()).toEqual([...codes].sort());
});

test("sorting a filtered list moves neither its headings nor the totals below it", async () => {
  sheet()
    .getRange("A1:B4")
    .setValues([
      ["Name", "Team"],
      ["Ann", "red"],
      ["Zoe", "blue"],
      ["合计", "all"],
    ]);
  sheet().getRange("A1:B3").createFilter();
  await run("A2", "sort-desc");
  expect(values("A1:A4").flat()).toEqual(["Name", "Zoe", "Ann", "合计"]);
});

test("removing duplicates ignores case, and can be undone in one step", async () => {
  await run("B2", "remove-duplicates:1");
  expect(values()).toEqual([...ROWS.slice(0, 4), [null, null, null]]);
  await grid.api.undo();
  expect(values()).toEqual(ROWS);
});

test.each([
  ["bold", { bl: 1 }],
  ["underline:double", { ul: { s: 1, t: 10 } }],
  ["font-size:14", { fs: 14 }],
  ["font-color:#C00000", { cl: { rgb: "#C00000" } }],
  ["fill:#FFF2CC", { bg: { rgb: "#FFF2CC" } }],
  ["align:center", { ht: 2 }],
  ["valign:middle", { vt: 2 }],
  ["wrap", { tb: 3 }],
  ["indent-more", { pd: { l: 9 } }],
  ["format:Percentage", { n: { pattern: "0.00%" } }],
  ["border:outer:#112233:medium", { bd: { t: { s: 8, cl: { rgb: "#112233" } }, l: { s: 8, cl: { rgb: "#112233" } } } }],
])("%s formats the selected cells, and can be undone in one step", async (command, style) => {
  await run("B2:C3", command);
  expect(messages).toEqual([]);
  expect(sheet().getRange("B2").getCellStyleData("cell")).toMatchObject(style);
  expect(sheet().getRange("A2").getCellStyleData("cell")).toBeFalsy();
  await grid.api.undo();
  expect(sheet().getRange("B2").getCellStyleData("cell") ?? {}).not.toMatchObject(style);
});

test("all selected columns are hidden, and one undo shows them again", async () => {
  const selections = [0, 2].map((column) => {
    const range = cellArea(1, column);
    const primary = { ...range, actualRow: 1, actualColumn: column, isMerged: false, isMergedMainCell: false };
    return { range, primary: column === 2 ? primary : null, style: null };
  });
  const place = { unitId: "book", subUnitId: "s", selections };
  grid.api.syncExecuteCommand("sheet.operation.set-selections", place);
  const hidden = () => [0, 1, 2].filter((column) => !sheet().getSheet().getColVisible(column));
  await dispatchViewCommand(context, "hide-columns");
  expect(hidden()).toEqual([0, 2]);
  await grid.api.undo();
  expect(hidden()).toEqual([]);
});

test.each([
  ['=IF(A1=")","(",SUM(B1:B2))', true],
  ["='Q1 (old'!A1", true],
  ["=SUM(A1", false],
])("the parentheses of %s match: %s", (formula, isBalanced) => {
  expect(hasBalancedParentheses(formula)).toBe(isBalanced);
});

test("the parts of split texts are read like typed ones, and the cells around aren't changed", async () => {
  sheet()
    .getRange("A10:D12")
    .setValues([
      ["ID", "", "", "keep"],
      ["甲,2024年4月1日,￥88.8", "", "", "keep"],
      [7, "old", "", "keep"],
    ]);
  await run("A10:A12", "text-to-columns:comma");
  expect(values("A10:D12")).toEqual([
    ["ID", "", "", "keep"],
    ["甲", 45383, 88.8, "keep"],
    [7, "old", "", "keep"],
  ]);
  await grid.api.undo();
  expect(values("A11:D11")).toEqual([["甲,2024年4月1日,￥88.8", "", "", "keep"]]);
});

test("splitting texts converts amounts to numbers, but keeps codes as texts", async () => {
  const texts = ["2,578.78", "631.9", "00205", "6222021002083473062", "海川"];
  const cells = sheet().getRange("F10:F14");
  cells.setValues(texts.map((v) => [{ v, s: { n: { pattern: "@" } } }]));
  await run("F10:F14", "text-to-columns:tab");
  expect(values("F10:F14").flat()).toEqual([2578.78, 631.9, ...texts.slice(2)]);
  expect(cells.getNumberFormats().flat()).toEqual(["#,##0.00", "General", "@", "@", "@"]);
});

test("splitting text recognises dates in several notations", async () => {
  const cells = sheet().getRange("G10:G13");
  cells.setValues([["2020-12-27"], ["20230529"], ["20231399"], ["2023/05/06"]].map(([v]) => [{ v, t: 1 }]));
  await run("G10:G13", "text-to-columns:tab");
  expect(values("G10:G13").flat()).toEqual([44192, 45075, 20231399, 45052]);
  expect(cells.getNumberFormats().flat()).toEqual(["yyyy/m/d", "yyyy/m/d", "", "yyyy/m/d"]);
});

test.each([
  ["409.5", "row", 409.5],
  ["409.6", "row", undefined],
  ["255", "column", 255],
  [" 12,5 ", "column", 12.5],
  ["-1", "row", undefined],
  ["", "row", undefined],
] as const)("the size %s of a %s is %s", (text, axis, size) => {
  expect(parseSize(text, axis)).toBe(size);
});

test("AutoSum excludes dates in the heading, and doesn't count subtotals twice", async () => {
  const { api } = grid;
  const amounts = sheet().getRange("A10:C16");
  amounts.setValues([
    [45658, 45689, ""],
    [1, 10, ""],
    [2, 20, ""],
    ["", "", ""],
    [4, 40, ""],
    [5, 50, ""],
    ["", "", ""],
  ]);
  sheet()
    .getRange("A10:B10")
    .setNumberFormats([["yyyy/m/d", "yyyy/m/d"]]);
  await run("A13:B13", "autofn:SUM");
  await run("A16:B16", "autofn:SUM");
  await run("A17:B17", "autofn:SUM");
  await run("C11:C12", "autofn:SUM");
  await run("A14:C15", "autofn:MAX");
  const formulas = (address: string) => sheet().getRange(address).getFormulas().flat();
  expect(formulas("A13:B13")).toEqual(["=SUM(A11:A12)", "=SUM(B11:B12)"]);
  expect(formulas("A16:B16")).toEqual(["=SUM(A14:A15)", "=SUM(B14:B15)"]);
  expect(formulas("A17:B17")).toEqual(["=SUM(A13,A16)", "=SUM(B13,B16)"]);
  expect(formulas("C11:C15")).toEqual(["=SUM(A11:B11)", "=SUM(A12:B12)", "", "=MAX(A14:B14)", "=MAX(A15:B15)"]);
  await api.undo();
  expect(formulas("C14:C15")).toEqual(["", ""]);
});

test("AutoSum below a filtered list only includes the visible rows", async () => {
  const list = sheet().getRange("A10:B13");
  list.setValues([
    ["Id", "Sum"],
    [1, 10],
    [2, 20],
    [1, 30],
  ]);
  list.createFilter()?.setColumnFilterCriteria(0, { colId: 0, filters: { filters: ["1"] } });
  await run("A14:B14", "autofn:SUM");
  const formulas = sheet().getRange("A14:B14").getFormulas().flat();
  expect(formulas).toEqual(["=SUBTOTAL(9,A11:A13)", "=SUBTOTAL(9,B11:B13)"]);
});

test("the button for merging also splits merged cells", async () => {
  await run("F1:G2", "merge-center", "merge-center");
  expect(sheet().getMergedRanges()).toEqual([]);
  await run("F1:G2", "merge-across");
  expect(sheet().getMergedRanges()).toHaveLength(2);
});

test("merged cells in the last rows aren't extended when the grid gets more rows", async () => {
  const last = sheet().getMaxRows();
  await run(`A${last - 1}:A${last}`, "merge");
  expect([sheet().getMergedRanges().length, sheet().getMaxRows() > last]).toEqual([1, true]);
});
