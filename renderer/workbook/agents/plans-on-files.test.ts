import { UpdateNotePositionMutation } from "@univerjs/sheets-note";
import { expect, test } from "vitest";
import type { WorkbookOperation } from "../../../shared/workbook/index.ts";
import { blankWorkbook } from "../../../xlsx-runtime/file/index.ts";
import { cellsOf, sheetXml, windowOf } from "../../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { installFileNotes } from "../features/index.ts";
import { installFormulaEngine } from "../formulas/engine/install.ts";
import { growTables } from "../grid-extensions/tables/growing-tables.ts";
import { showTableLooks } from "../grid-extensions/tables/shown-looks.ts";
import { openLoaded } from "../loader/testing/open-loaded.ts";
import { callReadTool } from "./connection/tool-calls.ts";
import { agentsOf, openForAgents } from "./testing/agent-on-file.ts";
import { LETTER_WIDTH } from "./testing/headless-grid.ts";

const text = (address: string, value: string) => `<c r="${address}" t="inlineStr"><is><t>${value}</t></is></c>`;
const number = (address: string, value: number, formula = "") =>
  `<c r="${address}">${formula && `<f>${formula}</f>`}<v>${value}</v></c>`;
const row = (at: number, ...cells: string[]) => `<row r="${at}">${cells.join("")}</row>`;

/** A workbook with sales by region, a total, and another sheet that refers to it. */
const SALES = smallWorkbook([
  {
    name: "Sales",
    rows:
      row(1, text("A1", "Region"), text("B1", "Units"), text("C1", "Price")) +
      row(2, text("A2", "North"), number("B2", 12), number("C2", 2.5)) +
      row(3, text("A3", "East"), number("B3", 7), number("C3", 4)) +
      row(4, text("A4", "West"), number("B4", 30), number("C4", 1.5)) +
      row(6, number("B6", 49, "SUM(B2:B4)")),
  },
  { name: "Report", rows: row(1, number("A1", 49, "Sales!B6")) },
]);
const [sheetId, report] = ["sheet-1", "sheet-2"];

/** Opens a file with all that the page loads of it, such as filters and the formats of rows. */
async function openWhole(...file: Parameters<typeof openLoaded>) {
  const book = await openLoaded(...file);
  return { ...book, ...agentsOf({ gridRef: { current: book.runtime }, lazyWorkbookRef: { current: book.state } }) };
}

test("all cell changes of a plan are saved, and one undo reverts them", async () => {
  const book = await openForAgents(SALES);
  const outcome = await book.change(
    { op: "set_range", sheetId, start: "D1", values: [["Total"], ["=B2*C2"]] },
    { op: "fill_range", sheetId, source: "D2", target: "D2:D4" },
    { op: "sort_range", sheetId, range: "A1:C4", byColumn: "B", order: "desc", hasHeader: true },
    { op: "insert_rows", sheetId, row: 2, count: 1 },
    { op: "set_cell", sheetId, address: "A2", value: "'007" },
    { op: "copy_range", sheetId, source: "A3:B3", target: "F3" },
    { op: "find_replace", sheetId, range: "A1:A9", find: "st", replace: "$&" },
    { op: "convert_to_values", sheetId, range: "B7" },
  );
  expect(outcome.changes).toContain("Insert 1 row before row 2");
  const saved = await book.save();
  expect(cellsOf(saved)).toEqual({
    ...{ A1: "Region", B1: "Units", C1: "Price", D1: "Total", A2: "007" },
    ...{ A3: "We$&", B3: 30, C3: 1.5, D3: "=B3*C3", F3: "West", G3: 30 },
    ...{ A4: "North", B4: 12, C4: 2.5, D4: "=B4*C4", A5: "Ea$&", B5: 7, C5: 4, D5: "=B5*C5", B7: 49 },
  });
  expect(cellsOf(saved, report).A1).toBe("=Sales!B7");
  await book.runtime.api.undo();
  expect(book.pending()).toBe(0);
  expect((await book.tools.readCells(["A2", "B6", "D2"], sheetId)).get("B6")).toEqual({
    value: 49,
    formula: "=SUM(B2:B4)",
  });
  await book.runtime.api.redo();
  expect(cellsOf(await book.save())).toEqual(cellsOf(saved));
});

test("cells of a table can't be merged, and a merge that exists nevertheless doesn't prevent a save", async () => {
  const book = await openForAgents(SALES);
  await book.change({ op: "add_table", sheetId, name: "Orders", range: "A1:C4" });
  const merging = book.change({ op: "merge_cells", sheetId, range: "C4:D5" });
  await expect(merging).rejects.toThrow("Cells of a table can't be merged");
  book.state.editJournal.structuralOps.set(sheetId, [
    { kind: "merge-cells", range: { startRow: 3, endRow: 4, startColumn: 2, endColumn: 3 } },
  ]);
  const saved = await book.save();
  expect(sheetXml(saved)).not.toContain("mergeCell");
  expect(saved.file.sheets[0]?.tables).toHaveLength(1);
});

test("rows can't be inserted in a copy of a chart sheet, which has no cells", async () => {
  const book = await openForAgents(smallWorkbook([{}, { name: "Chart", kind: "chartsheet" }]));
  const copy: WorkbookOperation = { op: "duplicate_sheet", sheetId: "sheet-2", name: "Copy" };
  const row: WorkbookOperation = { op: "insert_rows", sheetId: "Copy", row: 1, count: 1 };
  await expect(book.change(copy, row)).rejects.toThrow('"Copy" is a chart and has no cells');
  await expect(book.change(row)).rejects.toThrow('"Copy" is a chart and has no cells');
  expect((await book.save()).file.sheets.map(({ name }) => name)).toEqual(["Sheet1", "Chart", "Copy"]);
});

test("replacing texts in a plan also finds what the cell editor shows", async () => {
  const rows = row(1, number("A1", 45_352), number("B1", 0.35), number("C1", 13), text("D1", "2024.3.1"));
  const book = await openForAgents(smallWorkbook([{ rows }]));
  const format = (range: string, numberFormat: string) =>
    ({ op: "format_range", sheetId, range, format: { numberFormat } }) as const;
  const replace = (range: string, find: string, by: string) =>
    ({ op: "find_replace", sheetId, range, find, replace: by }) as const;
  await book.change(format("A1", "yyyy/m/d"), format("B1", "0%"));
  const { changes } = await book.change(replace("A1:C1", "3", "4"), replace("A1", "45", "46"), replace("D1", ".", "/"));
  expect(changes).toMatch(
    /"3" changed 3 cells in A1:C1\.\n.*"45" changed no cell in A1\.\n.*"\." changed 1 cell in D1\.$/,
  );
  expect(cellsOf(await book.save())).toEqual({ A1: 45_383, B1: 0.45, C1: 14, D1: 45_352 });
});

test("formats of parts of a text are kept when words in it are replaced, and when it is sorted or copied", async () => {
  const parts = "<r><t>95 kg </t></r><r><rPr><b/></rPr><t>net</t></r>";
  const rows = `${row(1, `<c r="A1" t="inlineStr"><is>${parts}</is></c>`)}${row(2, text("A2", "10 kg"))}`;
  const book = await openWhole(smallWorkbook([{ rows }]));
  const replace = (find: string, by: string) =>
    ({ op: "find_replace", sheetId, range: "A1:A2", find, replace: by }) as const;
  const told = await book.propose(
    replace("95", "*96"),
    replace("NET", "net weight"),
    { op: "sort_range", sheetId, range: "A1:A2", byColumn: "A", order: "desc" },
    { op: "copy_range", sheetId, source: "A1:A2", target: "B1" },
  );
  expect(told).toMatchObject({ ok: true });
  const saved = windowOf(await book.save()).cells.map(({ value, rich }) => [value, rich]);
  const heavy = ["*96 kg net weight", [{ text: "*96 kg " }, { text: "net weight", bold: true }]];
  expect(saved).toMatchObject([["10 kg", undefined], ["10 kg", undefined], heavy, heavy]);
});

test("a filter on a sheet that isn't shown moves with inserted rows and deleted columns", async () => {
  const book = await openForAgents(SALES);
  const { changes } = await book.change(
    { op: "set_filter", sheetId, range: "B1:C4" },
    { op: "set_filter_criteria", sheetId, column: "B", values: ["7", "seven"] },
    { op: "set_filter_criteria", sheetId, column: "B", values: null },
    { op: "set_filter_criteria", sheetId, column: "C", values: ["4"] },
    { op: "add_sheet", name: "Notes" },
  );
  expect(changes).toContain(
    'no cell that shows "seven", so the filter finds no row by that. It shows "12", "7", "30".',
  );
  await book.change(
    { op: "delete_cols", sheetId, column: "A", count: 1 },
    { op: "insert_rows", sheetId, row: 1, count: 2 },
  );
  const saved = sheetXml(await book.save());
  expect(saved).toMatch(/<autoFilter ref="A3:B6"><filterColumn colId="1"><filters><filter val="4"\/>/);
  expect([...saved.matchAll(/<row (?=[^>]*hidden="1")[^>]*r="(\d+)"/g)].map(([, row]) => row)).toEqual(["4", "6"]);
});

test("a total of filtered rows isn't reported as the total of all rows", async () => {
  const book = await openForAgents(SALES);
  await book.change({ op: "set_range", sheetId, start: "D6", values: [["=SUBTOTAL(109,B2:B4)", "=SUM(B2:B4)"]] });
  const totals = () => callReadTool(book.tools, "read_cells", { sheetId, addresses: ["D6", "E6"] });
  expect(await totals()).toBe("D6: =SUBTOTAL(109,B2:B4) [49]\nE6: =SUM(B2:B4) [49]");
  await book.change(
    { op: "set_filter", sheetId, range: "A1:C4" },
    { op: "set_filter_criteria", sheetId, column: "A", values: ["North", "West"] },
  );
  expect(await totals()).toBe(
    "D6: =SUBTOTAL(109,B2:B4) [42 (without the rows that a filter hides)]\nE6: =SUM(B2:B4) [49]",
  );
});

test("a changed filter of the file keeps its criteria when columns are inserted before it", async () => {
  const rows = [1, 2, 3].map((at) => row(at, text(`A${at}`, `Item ${at}`), number(`B${at}`, at))).join("");
  const book = await openWhole(smallWorkbook([{ rows, after: '<autoFilter ref="A1:B3"/>' }]));
  const ask = (column: string, values: string[]) => ({ op: "set_filter_criteria", sheetId, column, values }) as const;
  const insert = { op: "insert_cols", sheetId, column: "A", count: 2 } as const;
  expect(await book.propose(ask("B", ["3"]), insert, ask("C", ["Item 3"]))).toMatchObject({ ok: true });
  const saved = sheetXml(await book.save());
  expect(saved).toMatch(/<autoFilter ref="C1:D3">.*val="Item 3".*<filterColumn colId="1"><filters><filter val="3"\/>/);
  expect(saved).toMatch(/<row (?=[^>]*hidden="1")[^>]*r="2"/);
});

const table = (range: string) => ({ op: "add_table", sheetId, range }) as const;
test.each<[string, ...WorkbookOperation[]]>([
  ["the list is converted to a table", table("A1:C4")],
  ["the list's filter is removed again", { op: "clear_filter", sheetId }],
])(
  "on a sheet with tables and a filtered list, the agent is told the filter that the file will have: %s",
  async (_, last) => {
    const book = await openWhole(SALES);
    const filter = { op: "set_filter", sheetId, range: "A1:C4" } as const;
    expect(await book.propose(filter, table("E1:F4"), table("H1:I4"), last)).toMatchObject({ ok: true });
    const shownIn = async ({ tools }: Pick<typeof book, "tools">) => (await tools.readSheetFeatures(sheetId)).filter;
    expect(await shownIn(book)).toEqual({ range: "E1:F4" });
    expect(await shownIn(await openWhole((await book.save()).bytes))).toEqual({ range: "E1:F4" });
  },
);

test("the range that is reported for a shape of fixed size changes when rows are hidden or columns widened", async () => {
  const box = "<sp><nvSpPr><cNvPr id='2' name='Box'/></nvSpPr><spPr><prstGeom prst='rect'/></spPr></sp>";
  const from = "<from><col>8</col><colOff>0</colOff><row>2</row><rowOff>0</rowOff></from>";
  const content = mainXml("wsDr", `<oneCellAnchor>${from}<ext cx="5000000" cy="2800000"/>${box}</oneCellAnchor>`);
  const parts = [{ kind: "drawing", path: "xl/drawings/drawing1.xml", content }];
  const book = await openWhole(smallWorkbook([{ after: '<drawing r:id="rId1"/>', parts }]));
  const placeIn = async ({ tools }: Pick<typeof book, "tools">) => (await tools.readSheetFeatures(sheetId)).visuals;
  expect(await placeIn(book)).toMatchObject([{ range: "I3:Q17" }]);
  await book.propose(
    { op: "set_rows_hidden", sheetId, row: 5, count: 4, hidden: true },
    { op: "set_col_width", sheetId, column: "J", count: 2, widthPx: 300 },
  );
  expect(await placeIn(book)).toMatchObject([{ range: "I3:K21" }]);
  expect(await placeIn(await openWhole((await book.save()).bytes))).toMatchObject([{ range: "I3:K21" }]);
});

test("showing or hiding rows on another sheet doesn't switch to it", async () => {
  const book = await openForAgents(SALES);
  book.sheet.setActiveRange(book.sheet.getRange("B2"));
  for (const hidden of [true, false]) {
    await book.change(
      { op: "set_rows_hidden", sheetId: report, row: 2, count: 2, hidden },
      { op: "set_cols_hidden", sheetId: report, column: "C", count: 1, hidden },
    );
    expect(book.workbook.getActiveSheet().getSheetId()).toBe(sheetId);
    expect(book.workbook.getActiveRange()?.getA1Notation()).toBe("B2");
  }
});

test("invalid formulas don't replace existing ones", async () => {
  const rows = row(1, text("A1", "Item"), number("B1", 14, "IF(2>1,14,0)"));
  const book = await openForAgents(smallWorkbook([{ rows }]));
  const outcome = await book.propose({ op: "find_replace", sheetId, range: "A1:B1", find: "I", replace: "2" });
  expect(outcome).toMatchObject({ ok: false, message: expect.stringContaining("=2F(2>1,14,0) in B1") });
  expect(cellsOf(await book.save())).toEqual({ A1: "Item", B1: "=IF(2>1,14,0)" });
});

test("merging cells on another sheet doesn't switch sheets later", async () => {
  const book = await openForAgents(SALES);
  book.sheet.setActiveRange(book.sheet.getRange("B2"));
  await book.change({ op: "merge_cells", sheetId: report, range: "C3:D4" });
  book.workbook.setActiveSheet(report);
  await book.change({ op: "delete_rows", sheetId: report, row: 3, count: 1 });
  expect(book.workbook.getActiveSheet().getSheetId()).toBe(report);
});

test("a plan that inserts rows reports the cells that it overwrites, but not those that were only moved", async () => {
  const book = await openForAgents(SALES);
  const { changes } = await book.change(
    { op: "insert_rows", sheetId, row: 3, count: 1 },
    { op: "set_range", sheetId, start: "A3", values: [["South"], ["Far East"]] },
  );
  expect(changes).toContain('A3: (empty) → "South"; A4: "East" → "Far East"');
});

test("changes of formats, rows, columns, sheets and names are saved", async () => {
  const book = await openForAgents(SALES);
  const { created } = await book.change(
    {
      op: "format_range",
      sheetId,
      range: "A1:C1",
      format: { bold: true, fillColor: "#FFEE00", border: { type: "bottom" } },
    },
    {
      op: "format_range",
      sheetId,
      range: "C2:C4",
      format: { numberFormat: "0.00", horizontalAlign: "right", textRotation: -30 },
    },
    { op: "format_range", sheetId, range: "C2", format: { horizontalAlign: null, fontSize: null } },
    { op: "format_range", sheetId, range: "E1:E1048576", format: { italic: true } },
    { op: "merge_cells", sheetId, range: "A8:C8" },
    { op: "set_row_height", sheetId, row: 1, count: 1, heightPoints: 30 },
    { op: "set_cols_hidden", sheetId, column: "G", count: 2, hidden: true },
    { op: "delete_cols", sheetId, column: "B", count: 1 },
    { op: "set_freeze", sheetId, rows: 1, columns: 0 },
    { op: "set_page_setup", sheetId, orientation: "landscape", fitToWidth: 1, printTitles: "$1:$1" },
    { op: "add_sheet", name: "Notes" },
    { op: "duplicate_sheet", sheetId: report },
    { op: "rename_sheet", sheetId: report, name: "Summary" },
    { op: "move_sheet", sheetId: report, position: 1 },
    { op: "add_defined_name", name: "Prices", ref: "Sales!$B$2:$B$4" },
  );
  expect(created.map(({ op, name }) => [op, name])).toEqual([
    ["add_sheet", "Notes"],
    ["duplicate_sheet", "Report (2)"],
  ]);
  const saved = await book.save();
  const { file } = saved;
  expect(file.sheets.map(({ name }) => name)).toEqual(["Summary", "Sales", "Report (2)", "Notes"]);
  expect(file.definedNames).toContainEqual({ name: "Prices", formula: "Sales!$B$2:$B$4" });
  const sales = file.sheets[1];
  expect(sales).toMatchObject({ freeze: { frozenRows: 1, frozenColumns: 0 } });
  expect(sales?.columnWidths).toContainEqual(expect.objectContaining({ startColumn: 5, endColumn: 6, hidden: true }));
  const { cells, merges, rows } = windowOf(saved, sales?.id);
  const styleOf = (at: number, column: number) => {
    const cell = cells.find((one) => one.row === at && one.column === column);
    return file.styles[cell?.styleIndex ?? 0];
  };
  expect(styleOf(0, 0)).toMatchObject({ bold: true, fillColor: "#FFEE00", borderBottom: { style: "thin" } });
  expect(styleOf(1, 1)).not.toHaveProperty("horizontalAlignment");
  expect(styleOf(2, 1)).toMatchObject({ numberFormat: "0.00", horizontalAlignment: "right", textRotation: 120 });
  expect(merges).toEqual([{ startRow: 7, endRow: 7, startColumn: 0, endColumn: 1 }]);
  expect(rows[0]).toMatchObject({ row: 0, height: 30 });
  await book.runtime.api.undo();
  expect(book.pending()).toBe(0);
});

test("dates are entered and read as dates, and a plan can name sheets, also one that it adds itself", async () => {
  const book = await openForAgents(SALES);
  const sheetId = "汇总";
  const outcome = await book.change(
    { op: "add_sheet", name: sheetId },
    { op: "set_range", sheetId, start: "A1", values: [["2026-03-05"], ["2026/4/9 08:30"], ["2026-02-30"]] },
    { op: "set_range", sheetId, start: "B1", values: [[5], [7]] },
    { op: "set_formula", sheetId, address: "C1", formula: '=SUMIFS(B1:B2,A1:A2,">="&DATE(2026,4,1))' },
    { op: "format_range", sheetId, range: "A4", format: { numberFormat: "@" } },
    { op: "set_cell", sheetId, address: "A4", value: "2026-03-05" },
    { op: "set_cell", sheetId: "sales", address: "D1", value: "2026-03-05" },
  );
  expect(outcome.changes).toContain("A1: (empty) → 2026-03-05");
  const cells = await book.tools.readCells(["A1", "A2", "A3", "A4", "C1"], sheetId);
  expect([...cells.values()]).toMatchObject([
    { value: 46086, date: "2026-03-05" },
    { date: "2026-04-09 08:30:00" },
    { value: "2026-02-30" },
    { value: "2026-03-05" },
    { value: 7 },
  ]);
  expect((await book.tools.aggregateRange("A1:A4", sheetId)).dates).toEqual({
    count: 2,
    first: "2026-03-05",
    last: "2026-04-09 08:30:00",
  });
  const saved = await book.save();
  expect(cellsOf(saved).D1).toBe(46086);
  await expect(book.change({ op: "clear_cell", sheetId: "没有", address: "A1" })).rejects.toThrow(
    "Unknown sheet: 没有",
  );
});

test("amounts, percentages and dates are entered as numbers, but not article numbers or phone numbers", async () => {
  const book = await openForAgents(SALES);
  const written = ["￥400", "1,200", "12%", "-¥5.50", "2026年7月1日", "007", "1,2", "7月", "13800138000", "$"];
  await book.change(
    { op: "format_range", sheetId, range: "F1:G1", format: { numberFormat: "0.00" } },
    { op: "format_range", sheetId, range: "G1", format: { numberFormat: "@" } },
    { op: "set_range", sheetId, start: "E1", values: written.map((value) => [value]) },
    { op: "set_range", sheetId, start: "F1", values: [["1,200", "1,200"]] },
  );
  const saved = await book.save();
  const { cells } = windowOf(saved);
  const shown = (column: number) =>
    cells
      .filter((cell) => cell.column === column)
      .map((cell) => [cell.value, saved.file.styles[cell.styleIndex ?? 0]?.numberFormat]);
  expect(shown(4)).toEqual([
    [400, "¥#,##0"],
    [1200, "#,##0"],
    [0.12, "0%"],
    [-5.5, "¥#,##0.00"],
    [46204, 'yyyy"年"m"月"d"日"'],
    ...written.slice(5).map((text) => [text, undefined]),
  ]);
  expect([shown(5)[0], shown(6)[0]]).toEqual([
    [1200, "0.00"],
    ["1,200", "@"],
  ]);
});

test("a sort moves number formats with their values, and reports dates as dates", async () => {
  const book = await openForAgents(SALES);
  const outcome = await book.change(
    {
      op: "set_range",
      sheetId,
      start: "E1",
      values: [
        ["12%", "2026-08-03"],
        ["￥500", "2026-07-20"],
        [3, null],
      ],
    },
    { op: "format_range", sheetId, range: "E3", format: { fillColor: "#FFEE00" } },
  );
  expect(outcome.changes).toContain("2026-08-03");
  const sort = await book.change({ op: "sort_range", sheetId, range: "E1:F3", byColumn: "E", order: "desc" });
  expect(sort.changes).toContain("F1: 2026-08-03 → 2026-07-20");
  const shown = async () => {
    const saved = await book.save();
    return windowOf(saved)
      .cells.filter(({ column }) => column === 4)
      .map(({ value, styleIndex = 0 }) => {
        const { numberFormat, fillColor } = saved.file.styles[styleIndex] ?? {};
        return [value, numberFormat, fillColor];
      });
  };
  expect(await shown()).toEqual([
    [500, "¥#,##0", undefined],
    [3, undefined, "#FFEE00"],
    [0.12, "0%", undefined],
  ]);
});

test("formulas get the number format of the amounts or percentages that they read", async () => {
  const book = await openForAgents(SALES);
  const values = [
    ["¥1,200", "35%"],
    ["=F1*3", "=G1*2"],
    ["=SUM(F1:F2)", "=F1/F2"],
  ];
  await book.change(
    { op: "set_range", sheetId, start: "F1", values },
    { op: "set_formula", sheetId, address: "H1", formula: "=F3" },
  );
  const formats = ["F1", "F2", "F3", "H1", "G1", "G2", "G3"].map(
    (address) => book.sheet.getRange(address).getCellStyleData()?.n?.pattern,
  );
  const [amount] = formats;
  expect(amount).toContain("¥");
  expect(formats).toEqual([amount, amount, amount, amount, "0%", "0%", undefined]);
  await book.runtime.api.undo();
  expect(book.pending()).toBe(0);
});

test("columns are widened for dates and totals, unless somebody has set their width", async () => {
  const book = await openForAgents(SALES);
  const widths = (first: string) => {
    const from = first.charCodeAt(0) - 65;
    return [0, 1, 2, 3].map((more) => book.sheet.getColumnWidth(from + more));
  };
  await book.change({ op: "set_col_width", sheetId, column: "F", count: 1, widthPx: 40 });
  const before = widths("D");
  await book.change(
    { op: "set_range", sheetId, start: "D1", values: [["2026-03-05", 12345678, "2026-03-05", "一段很长很长的说明"]] },
    { op: "format_range", sheetId, range: "E2", format: { numberFormat: "#,##0.00" } },
    { op: "set_formula", sheetId, address: "E2", formula: "=E1*10" },
    { op: "insert_cols", sheetId, column: "A", count: 1 },
  );
  const [date = 0, total = 0, ...others] = widths("E");
  expect(date).toBeGreaterThan(LETTER_WIDTH * "2026-03-05".length);
  expect(total).toBeGreaterThan(LETTER_WIDTH * "123,456,780.00".length);
  expect(others).toEqual(before.slice(2));
  await book.runtime.api.undo();
  expect(widths("D")).toEqual(before);
});

test("the sheet that a plan edits is shown, unless the person is working in the grid", async () => {
  const book = await openForAgents(SALES);
  const shown = () => {
    const info = book.tools.getActiveSheetInfo();
    return info?.sheets.find(({ id }) => id === info.activeSheetId)?.name;
  };
  await book.change({ op: "set_cell", sheetId: report, address: "A2", value: 1 });
  expect(shown()).toBe("Sales");
  book.surface.isWatched = () => true;
  const { changes } = await book.change({ op: "set_cell", sheetId: "Report", address: "A3", value: 2 });
  expect([shown(), changes.split("\n")[0]]).toEqual(["Report", 'The active sheet is now "Report".']);
  await book.change({ op: "add_sheet", name: "Summary" });
  expect(shown()).toBe("Summary");
});

test("the empty sheet of a new workbook is removed when an agent creates its own, unless it is used", async () => {
  const total = { op: "set_cell", sheetId: "汇总", address: "A1", value: "=SUM(Sheet1!A:A)" } as const;
  const title = { ...total, value: "合计" };
  const add = { op: "add_sheet", name: "汇总" } as const;
  const sheetsAfter = async (...operations: WorkbookOperation[]) => {
    const book = await openForAgents(await blankWorkbook());
    book.surface.isWatched = () => true;
    await book.change(...operations);
    const names = (await book.save()).file.sheets.map(({ name }) => name);
    await book.runtime.api.undo();
    expect([book.pending(), book.runtime.api.getActiveWorkbook()?.getNumSheets()]).toEqual([0, 1]);
    return names;
  };
  expect(await sheetsAfter(add, title)).toEqual(["汇总"]);
  expect(await sheetsAfter(add, total)).toEqual(["Sheet1", "汇总"]);
  expect(await sheetsAfter(add, { ...title, sheetId: "sheet-1" })).toEqual(["Sheet1", "汇总"]);
});

test("the person's selection moves with its cells when a plan inserts or deletes rows", async () => {
  const book = await openForAgents(SALES);
  const workbook = book.runtime.api.getActiveWorkbook();
  const selected = () => workbook?.getActiveRange()?.getA1Notation();
  workbook?.getActiveSheet().getRange("B3").activate();
  await book.change({ op: "insert_rows", sheetId, row: 2, count: 2 });
  expect(selected()).toBe("B5");
  await book.change(
    { op: "insert_cols", sheetId, column: "A", count: 1 },
    { op: "delete_rows", sheetId, row: 2, count: 1 },
    { op: "merge_cells", sheetId, range: "A10:C10" },
    { op: "insert_rows", sheetId: report, row: 1, count: 1 },
  );
  expect([selected(), workbook?.getActiveCell()?.getA1Notation()]).toEqual(["C4", "C4"]);
});

test("filters, rules, links, notes and the sheet's protection are saved", async () => {
  const book = await openForAgents(SALES);
  book.state.appliedDvSheets.add(sheetId);
  await book.change(
    { op: "set_filter", sheetId, range: "A1:C4" },
    { op: "set_filter_criteria", sheetId, column: "A", values: ["North", "West"] },
    {
      op: "add_conditional_format",
      sheetId,
      range: "B2:B4",
      rule: { kind: "number", operator: "greaterThan", value: 10, format: { fillColor: "#FF0000" } },
    },
    {
      op: "add_conditional_format",
      sheetId,
      range: "C2:C4",
      rule: { kind: "colorScale", minColor: "#FFFFFF", maxColor: "#00FF00" },
    },
    {
      op: "set_data_validation",
      sheetId,
      range: "A2:A4",
      validation: { kind: "list", values: ["North", "East", "West"] },
    },
    { op: "set_hyperlink", sheetId, address: "A2", target: "https://example.com/north" },
    { op: "set_note", sheetId, address: "B2", text: "Counted by hand" },
    { op: "protect_sheet", sheetId, protected: true },
  );
  const saved = await book.save();
  const read = windowOf(saved);
  expect(read).toMatchObject({
    autoFilter: { startRow: 0, endRow: 3, startColumn: 0, endColumn: 2 },
    hyperlinks: [{ row: 1, column: 0, target: "https://example.com/north" }],
    sheetProtection: { protected: true },
  });
  expect(read.rows.filter(({ hidden }) => hidden).map((one) => one.row)).toEqual([2]);
  expect(read.conditionalRules.map(({ ruleType }) => ruleType).sort()).toEqual(["cellIs", "colorScale"]);
  expect(read.dataValidations).toMatchObject([{ ruleType: "list", formulas: ['"North,East,West"'] }]);
  expect(saved.file.sheets[0]?.comments).toMatchObject([{ row: 1, column: 1, text: "Counted by hand" }]);
  await book.runtime.api.undo();
  expect(book.pending()).toBe(0);

  const again = await openForAgents(saved.bytes);
  const comment = { op: "set_note", sheetId, address: "B2" } as const;
  await again.change({ ...comment, text: "Counted twice" });
  await again.change({ ...comment, text: null });
  expect(again.sheet.getNotes()).toEqual([]);
  await again.runtime.api.undo();
  expect(again.sheet.getNotes()).toMatchObject([{ row: 1, col: 1, note: "Counted twice" }]);
});

test("a note of the file that moves with its record is saved in its new cell", async () => {
  const noted = await openForAgents(SALES);
  await noted.change({ op: "set_note", sheetId, address: "B2", text: "Counted by hand" });
  const { runtime, state, sheet, save } = await openForAgents((await noted.save()).bytes);
  installFileNotes(runtime, state);
  const [note] = sheet.getNotes();
  const place = { unitId: sheet.getSheet().getUnitId(), sheetId, noteId: note?.id };
  // These are the parameters of the grid's own command for sorting.
  runtime.api.syncExecuteCommand(UpdateNotePositionMutation.id, { ...place, newPosition: { row: 2, col: 1 } });
  expect((await save()).file.sheets[0]?.comments).toMatchObject([{ row: 2, column: 1 }]);
});

test("rows and columns that are added to a table have its stripes, which aren't saved as cell formats", async () => {
  const book = await openForAgents(SALES);
  const fills = () =>
    [1, 2, 3, 4, 5, 6].map((line) => book.sheet.getRange(`B${line}`).getCellStyleData("cell")?.bg?.rgb);
  await book.change({ op: "add_table", sheetId, range: "A1:C4", name: "Sales" });
  const [header, odd, even] = fills();
  await book.change(
    { op: "add_table_row", sheetId, tableName: "Sales", row: 1, count: 1 },
    { op: "add_table_row", sheetId, tableName: "Sales", count: 1 },
    { op: "add_table_column", sheetId, tableName: "Sales", columnName: "Tax", count: 1 },
  );
  expect(fills()).toEqual([header, odd, even, odd, even, odd]);
  await book.change({ op: "insert_rows", sheetId, row: 2, count: 1 });
  const saved = await book.save();
  const styles = windowOf(saved).cells.map(({ styleIndex }) => saved.file.styles[styleIndex ?? 0]);
  expect(styles.filter((style) => style?.fillColor || style?.bold)).toEqual([]);
});

test("a row that is inserted right below bold headings has the format of the records", async () => {
  const book = await openForAgents(SALES);
  book.sheet.getRange("A1:C1").setFontWeight("bold");
  book.sheet.getRange("B2:B3").setBackground("#ffff00");
  await book.change({ op: "insert_rows", sheetId, row: 2, count: 1 });
  const look = (cell: string) => {
    const { bl, bg } = book.sheet.getRange(cell).getCellStyleData("cell") ?? {};
    return [bl === 1, bg?.rgb];
  };
  expect(["B1", "B2", "B3"].map(look)).toEqual([
    [true, undefined],
    [false, "#ffff00"],
    [false, "#ffff00"],
  ]);
});

test("formulas of table rows that are copied out of the table refer to the copied cells", async () => {
  const book = await openForAgents(SALES);
  await book.change({ op: "add_table", sheetId, range: "A1:D4", name: "Sales" });
  await book.change(
    { op: "set_formula", sheetId, address: "D2", formula: "=[@Units]*[@Price]" },
    { op: "fill_range", sheetId, source: "D2", target: "D2:D4" },
    { op: "copy_range", sheetId, source: "B3:D4", target: "F7" },
    { op: "copy_range", sourceSheetId: sheetId, sheetId: report, source: "D4", target: "A3" },
  );
  const saved = await book.save();
  expect(cellsOf(saved)).toMatchObject({ H7: "=F7*G7", H8: "=F8*G8" });
  expect(cellsOf(saved, report).A3).not.toMatch(/^=/);
});

test("undo removes a new table, also if a record was added to it and removed again", async () => {
  const { runtime, state, sheet, change, pending } = await openForAgents(SALES);
  growTables(runtime, { current: state });
  await change({ op: "add_table", sheetId, range: "A1:D4", name: "Sales" });
  sheet.getRange("A5").setValue("Hat");
  expect(state.editJournal.tableAdds[0]?.area.endRow).toBe(4);
  for (let step = 0; step < 2; step++) await runtime.api.undo();
  expect(pending()).toBe(0);
});

test("new and changed tables, charts, shapes and sparklines are saved", async () => {
  const book = await openForAgents(SALES);
  showTableLooks(book.runtime, { current: book.state });
  const headerFill = () => book.sheet.getRange("A1").getCellStyleData("cell")?.bg?.rgb;
  await book.change({ op: "add_table", sheetId, range: "A1:C4", name: "Other" });
  expect(headerFill()).toMatch(/^#/);
  await book.runtime.api.undo();
  expect(headerFill()).toBeUndefined();
  await book.change(
    { op: "add_table", sheetId, range: "A1:C4", name: "Sales" },
    { op: "add_table_row", sheetId, tableName: "sales", count: 2 },
    { op: "add_table_column", sheetId, tableName: "Sales", column: 3, columnName: "Tax", count: 1 },
    { op: "delete_table_row", sheetId, tableName: "Sales", row: 1, count: 1 },
    { op: "add_shape", sheetId, shapeType: "textbox", anchorCell: "J2", text: "Look" },
    { op: "add_sparkline", sheetId, type: "line", dataRange: "B2:D3", targetCell: "F2" },
  );
  const { created } = await book.change({ op: "add_chart", sheetId, chartType: "column", dataRange: "A1:B3" });
  const chart = created[0]?.id ?? "";
  await book.change({ op: "edit_chart", chartPath: chart, title: "Units sold", legend: "none" });
  const saved = await book.save();
  const sheet = saved.file.sheets[0];
  expect(sheet?.tables).toMatchObject([
    {
      name: "Sales",
      range: { startRow: 0, endRow: 4, startColumn: 0, endColumn: 3 },
      columns: ["Region", "Units", "Tax", "Price"],
    },
  ]);
  expect(sheet?.sparklines).toMatchObject([{ cells: [{ cell: "F2" }, { cell: "F3" }] }]);
  expect(saved.file.visuals).toMatchObject([
    { kind: "shape", text: "Look", anchor: { fromRow: 1, fromColumn: 9 } },
    { kind: "chart", chart: { title: "Units sold", legend: "none", series: [{ name: "Units", values: [7, 30] }] } },
  ]);
  for (let step = 0; step < 3; step++) await book.runtime.api.undo();
  expect(book.pending()).toBe(0);

  const again = await openForAgents(saved.bytes);
  const path = again.opened.file.visuals.find(({ kind }) => kind === "chart")?.chartPath ?? "";
  await again.change(
    {
      op: "edit_chart",
      chartPath: path,
      chartType: "line",
      seriesColors: { 0: "#FF0000" },
      seriesData: [{ index: 0, valuesRange: "D2:D3" }],
    },
    { op: "delete_visual", visualId: again.opened.file.visuals.find(({ kind }) => kind === "shape")?.id ?? "" },
  );
  const { file } = await again.save();
  expect(file.visuals).toMatchObject([
    { kind: "chart", chart: { chartTypes: ["lineChart"], series: [{ color: "#FF0000", values: [4, 1.5] }] } },
  ]);
});

test("dates beside the numbers become a chart's categories, and the X values of a scatter chart", async () => {
  const book = await openForAgents(SALES);
  await book.change(
    {
      op: "set_range",
      sheetId,
      start: "H1",
      values: [["Day", "Sold"], ...[45292, 45293, 45294].map((day) => [day, day % 7])],
    },
    { op: "format_range", sheetId, range: "H2:H4", format: { numberFormat: "yyyy-mm-dd" } },
    { op: "add_chart", sheetId, chartType: "line", dataRange: "H1:I4" },
    { op: "add_chart", sheetId, chartType: "scatter", dataRange: "H1:I4" },
    {
      op: "set_range",
      sheetId,
      start: "H7",
      values: [
        ["", 45292, 45293, 45294],
        ["Sold", 3, 1, 2],
      ],
    },
    { op: "format_range", sheetId, range: "I7:K7", format: { numberFormat: "yyyy-mm-dd" } },
    { op: "add_chart", sheetId, chartType: "bar", dataRange: "H7:K8" },
  );
  const [line, scatter, across] = book.state.editJournal.visualAdds.map(({ chart }) => chart?.series);
  const categories = ["45292", "45293", "45294"];
  expect(line).toMatchObject([{ name: "Sold", categories, categoryFormat: "yyyy-mm-dd" }]);
  expect(scatter).toMatchObject([{ name: "Sold", categories }]);
  expect(across).toMatchObject([{ name: "Sold", categories, categoryFormat: "yyyy-mm-dd", values: [3, 1, 2] }]);
  const { file } = await book.save();
  expect(file.visuals[0]?.chart?.series).toMatchObject([{ name: "Sold", categories, categoryFormat: "yyyy-mm-dd" }]);
});

test("a pivot table is created, refreshed and saved", async () => {
  const book = await openForAgents(SALES);
  const pivot = {
    op: "add_pivot",
    sheetId,
    sourceRange: "A1:C4",
    targetCell: "A3",
    targetSheetId: report,
    rowFields: "Region",
    values: [
      { field: "Units", agg: "sum" },
      { field: "Revenue", agg: "sum", formula: "Units*Price", numFmt: "0.0" },
    ],
  } as const;
  expect(await book.propose({ ...pivot, values: [...pivot.values], targetCell: "A1" })).toMatchObject({
    message: expect.stringContaining("other cells are filled"),
  });
  await book.change({ ...pivot, values: [...pivot.values] });
  const insert = { op: "insert_cols", sheetId, column: "B", count: 1 } as const;
  expect(await book.propose(insert)).toMatchObject({ warnings: [expect.stringMatching(/no heading.*: [^:]+!B1$/)] });
  await book.runtime.api.undo();
  const named = { op: "set_cell", sheetId, address: "B1", value: "Note" } as const;
  expect(await book.propose(insert, named)).toMatchObject({ warnings: [] });
  await book.runtime.api.undo();
  await book.change({ op: "set_cell", sheetId, address: "B2", value: 1 }, { op: "refresh_pivot", sheetId: report });
  const saved = await book.save();
  expect(saved.file.sheets[1]?.pivotRanges).toEqual([{ startRow: 2, endRow: 6, startColumn: 0, endColumn: 2 }]);
  expect(cellsOf(saved, report)).toMatchObject({
    A3: "Region",
    B3: "求和项:Units",
    A4: "East",
    B4: 7,
    A5: "North",
    B5: 1,
    C5: 2.5,
    B7: 38,
  });
  await book.runtime.api.undo();
  await book.runtime.api.undo();
  expect(book.pending()).toBe(0);
});

test("deleting rows on a sheet that isn't shown adjusts the formulas that refer to it, and no others", async () => {
  const book = await openForAgents(SALES);
  const workbook = book.runtime.api.getActiveWorkbook();
  const formulas = () => [
    workbook?.getSheetBySheetId(sheetId)?.getRange("A5:C6").getFormulas().flat().join(""),
    workbook?.getSheetBySheetId(report)?.getRange("A1:C2").getFormulas().flat().join(),
  ];
  await book.change({ op: "set_range", sheetId: report, start: "C1", values: [["=A1+A2"]] });
  workbook?.setActiveSheet(report);
  await book.change(
    { op: "merge_cells", sheetId, range: "A9:C9" },
    { op: "delete_rows", sheetId, row: 3, count: 1 },
    { op: "delete_cols", sheetId, column: "A", count: 1 },
  );
  expect(formulas()).toEqual(["=SUM(A2:A3)", "=Sales!A5,,=A1+A2,,,"]);
  expect(
    workbook
      ?.getSheetBySheetId(sheetId)
      ?.getMergedRanges()
      .map((range) => range.getA1Notation()),
  ).toEqual(["A8:B8"]);
  await book.runtime.api.undo();
  expect(formulas()).toEqual(["=SUM(B2:B4)", "=Sales!B6,,=A1+A2,,,"]);
});

test("a plan that deletes cells reports the formulas that it has broken, but not those that were broken before", async () => {
  const book = await openForAgents(SALES);
  await book.change({ op: "set_range", sheetId: report, start: "A2", values: [["=Sales!B3+Sales!B4"], ["=#REF!+1"]] });
  const outcome = await book.change(
    { op: "insert_rows", sheetId: report, row: 1, count: 1 },
    { op: "delete_rows", sheetId, row: 3, count: 1 },
  );
  expect(outcome.warnings).toEqual([expect.stringMatching(/Mend them: Report!A3: =#REF!\+Sales!B3$/)]);
  expect((await book.change({ op: "delete_rows", sheetId, row: 2, count: 1 })).warnings).toEqual([]);
});

test("columns can be inserted in a sheet with a validation rule far outside its used cells", async () => {
  const rule =
    '<dataValidation type="whole" sqref="IW28"><formula1>1</formula1><formula2>9</formula2></dataValidation>';
  const book = await openWhole(smallWorkbook([{ after: `<dataValidations count="1">${rule}</dataValidations>` }]));
  expect(await book.propose({ op: "insert_cols", sheetId, column: "C", count: 1 })).toMatchObject({ ok: true });
  expect(sheetXml(await book.save())).toContain('sqref="IX28"');
});

test("a table keeps its range if deleting its row is refused because of an array formula", async () => {
  const array = '<c r="D2"><f t="array" ref="D2:D4">B2:B4*2</f><v>2</v></c>';
  const rows = row(1, text("A1", "Region")) + row(2, text("A2", "North"), array) + row(3, number("D3", 4));
  const bytes = smallWorkbook([{ rows: rows + row(4, number("D4", 6)) }]);
  const book = await openWhole(bytes, installFormulaEngine);
  expect(await book.propose({ op: "add_table", sheetId, name: "Regions", range: "A1:B4" })).toMatchObject({ ok: true });
  const removal = { op: "delete_table_row", sheetId, tableName: "Regions", row: 2, count: 1 } as const;
  expect(await book.propose(removal)).toMatchObject({ message: expect.stringContaining("One array formula") });
  expect(book.state.editJournal.tableAdds[0]?.area).toMatchObject({ startRow: 0, endRow: 3 });
});

test("rows can be sorted after the same plan has replaced their formulas by values", async () => {
  const book = await openForAgents(SALES);
  const sort = { op: "sort_range", sheetId, range: "A2:D4", byColumn: "D", order: "desc" } as const;
  await book.change(
    { op: "set_formula", sheetId, address: "D2", formula: "=B2*C2" },
    { op: "fill_range", sheetId, source: "D2", target: "D2:D4" },
  );
  await expect(book.change(sort)).rejects.toThrow("contains a formula at D2");
  await book.change({ op: "convert_to_values", sheetId, range: "D2:D4" }, sort);
  expect(cellsOf(await book.save())).toMatchObject({ A2: "West", D2: 45, A3: "North", D3: 30, A4: "East", D4: 28 });
});

test("agents are told if merged cells hide new content or remove existing content", async () => {
  const book = await openForAgents(SALES);
  const refused = (...operations: WorkbookOperation[]) => expect(book.change(...operations)).rejects;
  await book.change({ op: "merge_cells", sheetId, range: "A8:C9" });
  const set = (address: string) => ({ op: "set_cell", sheetId, address, value: 1 }) as const;
  await refused(set("F1"), set("B9")).toThrow("B9 is hidden under the merged cells A8:C9, which show only A8.");
  await refused({ op: "copy_range", sheetId, source: "A2:B2", target: "A8" }).toThrow("B8 is hidden");
  await refused({ op: "sort_range", sheetId, range: "A8:C11", byColumn: "A", order: "asc" }).toThrow(
    "merged cells (A8:C9)",
  );
  await refused(set("F1"), { op: "merge_cells", sheetId, range: "A2:C2" }).toThrow("would drop B2: 12; C2: 2.5,");
  expect(book.sheet.getRange("F1").getValue()).toBe(null);
  await book.change(
    { op: "set_range", sheetId, start: "A8", values: [["Total", null, null]] },
    { op: "clear_range", sheetId, range: "B2:C2" },
    { op: "merge_cells", sheetId, range: "A2:C2" },
    { op: "unmerge_cells", sheetId, range: "A8:C9" },
    set("B9"),
  );
  expect(cellsOf(await book.save())).toMatchObject({ A2: "North", A8: "Total", B9: 1 });
});

test("a validation list that refers to cells is saved in the usual notation, also in a copy of its sheet", async () => {
  const book = await openForAgents(SALES);
  await book.change(
    { op: "set_data_validation", sheetId, range: "E2:E9", validation: { kind: "listRef", range: "A2:A4" } },
    { op: "duplicate_sheet", sheetId, name: "Copy" },
  );
  const saved = await book.save();
  const sources = ["Sales", "Copy"].map((name) => {
    const { id } = saved.file.sheets.find((sheet) => sheet.name === name) ?? {};
    return windowOf(saved, id).dataValidations.map(({ formulas }) => formulas);
  });
  expect(sources).toEqual([[["$A$2:$A$4"]], [["$A$2:$A$4"]]]);
});

test("times and durations are read and written as such, and agents are told which numbers are shown as ####", async () => {
  const book = await openForAgents(SALES);
  const values = [["8:45", "26:30", "16:9", 45_000]];
  await book.change(
    { op: "set_range", sheetId, start: "E1", values },
    { op: "format_range", sheetId, range: "H1", format: { numberFormat: "#,##0.00" } },
    { op: "set_formula", sheetId, address: "I1", formula: "=F1-E1" },
    { op: "format_range", sheetId, range: "I1", format: { numberFormat: "[h]:mm" } },
    { op: "set_col_width", sheetId, column: "H", count: 1, widthPx: 30 },
  );
  const read = (input: object) => callReadTool(book.tools, "read_range", { sheetId, ...input });
  expect(await read({ range: "E1:H1" })).toBe(
    'E1: 8:45\nF1: 26:30\nG1: "16:9"\nH1: 45000 (people see ####: the column is too narrow)',
  );
  expect(book.sheet.getRange("F1").getRawValue()).toBeCloseTo(26.5 / 24);
  expect((await book.tools.aggregateRange("E1:F1", sheetId)).sum).toBeCloseTo(35.25 / 24);
});

test("the colours of a table style aren't reported as formats of its cells, and not copied with them", async () => {
  const book = await openForAgents(SALES);
  await book.change(
    { op: "format_range", sheetId, range: "B2", format: { fillColor: "#FFEE00" } },
    { op: "add_table", sheetId, range: "A1:C4", name: "Regions" },
    { op: "copy_range", sheetId, source: "A1:B4", target: "F1" },
  );
  const formats = await book.tools.readFormats(["A1", "A2", "B2", "A3", "F1", "F2", "G2", "F3"], sheetId);
  expect(Object.fromEntries(formats)).toEqual({ B2: { fillColor: "#FFEE00" }, G2: { fillColor: "#FFEE00" } });
});

test("a format of only default values has priority over the column's format, before a save and after it", async () => {
  const font = '<sz val="11"/><name val="Calibri"/>';
  const ofColumn = '<xf numFmtId="14" applyNumberFormat="1"><alignment horizontal="center" vertical="top"/></xf>';
  const formats = `<xf/>${ofColumn}<xf fontId="1" applyFont="1"/>`;
  const fonts = `<font>${font}</font><font><b/>${font}</font>`;
  const styles = mainXml("styleSheet", `<fonts>${fonts}</fonts><cellXfs>${formats}</cellXfs>`);
  const before = '<cols><col min="1" max="1" width="9" style="1"/></cols>';
  const rows = `${row(1, '<c r="A1" s="2"><v>1</v></c>')}<row r="2" s="2" customFormat="1"/>`;
  const parts = [{ kind: "styles", path: "xl/styles.xml", content: styles }];
  const book = await openWhole(smallWorkbook([{ before, rows }], { parts }));
  // The new row looks like the one above it.
  expect(await book.propose({ op: "insert_rows", sheetId, row: 2, count: 1 })).toMatchObject({ ok: true });
  for (const { tools } of [book, await openWhole((await book.save()).bytes)])
    expect(Object.fromEntries(await tools.readFormats(["A2", "A3", "A4"], sheetId))).toEqual({
      A2: { bold: true },
      A3: { bold: true },
      A4: { numberFormat: "yyyy/m/d", horizontalAlign: "center", verticalAlign: "top" },
    });
});

test("cells without formats of their own have those of their row or column, before a save and after it", async () => {
  const fonts = '<font><sz val="11"/><name val="Arial"/></font><font><b/><sz val="14"/><name val="Tahoma"/></font>';
  const styles = {
    kind: "styles",
    path: "xl/styles.xml",
    content: mainXml(
      "styleSheet",
      `<fonts>${fonts}</fonts><cellXfs><xf fontId="0"/><xf fontId="1" applyFont="1"/></cellXfs>`,
    ),
  };
  const before = '<cols><col min="1" max="1" width="9" style="1"/></cols>';
  const rows = `<row r="1" s="1" customFormat="1"><c r="A1" s="1"><v>1</v></c><c r="B1" s="1"><v>1</v></c></row>${row(2, number("A2", 2))}`;
  const book = await openWhole(smallWorkbook([{ before, rows }], { parts: [styles] }));
  const outcome = await book.propose(
    { op: "clear_cell", sheetId, address: "A1" },
    { op: "set_cell", sheetId, address: "A3", value: 3 },
    { op: "format_range", sheetId, range: "A4", format: { fontColor: "#112233" } },
    { op: "insert_cols", sheetId, column: "B", count: 1 },
  );
  expect(outcome.ok).toBe(true);
  const addresses = ["A1", "A2", "A3", "A4", "A5", "B1", "B2", "C1"];
  const told = await book.tools.readFormats(addresses, sheetId);
  const heading = { bold: true, fontFamily: "Tahoma", fontSize: 14 };
  expect(Object.fromEntries(told)).toEqual({
    ...{ A1: heading, A3: heading, A4: { ...heading, fontColor: "#112233" }, A5: heading, B1: heading, C1: heading },
  });
  const reopened = await openWhole((await book.save()).bytes);
  expect(await reopened.tools.readFormats(addresses, sheetId)).toEqual(told);
});

test("a copied sheet has its pivot table before it is saved, and no table can be added over that", async () => {
  const made = await openForAgents(SALES);
  const pivot = { sourceRange: "A1:C4", rowFields: ["Region"], values: [{ field: "Units", agg: "sum" as const }] };
  await made.change({ op: "add_pivot", sheetId, targetSheetId: report, targetCell: "A3", ...pivot });
  const book = await openForAgents((await made.save()).bytes);
  const { created } = await book.change({ op: "duplicate_sheet", sheetId: report });
  const copy = created[0]?.id ?? "";
  const toldOf = async ({ tools }: typeof book, id: string) => [
    (await tools.readSheetFeatures(id)).pivotTables,
    [...(await tools.readFormats(["A3", "A4", "B3", "B7"], id))],
  ];
  const told = await toldOf(book, copy);
  expect(told).toEqual(await toldOf(book, report));
  const table = { op: "add_table", sheetId: copy, range: "A4:B6", name: "Regions" } as const;
  expect(await book.propose(table)).toMatchObject({ ok: false });
  const reopened = await openForAgents((await book.save()).bytes);
  expect(await toldOf(reopened, "Report (2)")).toEqual(told);
});
