import { afterEach, expect, test, vi } from "vitest";
import type { WorkbookOperation } from "../../../shared/workbook/index.ts";
import { ANCHOR } from "../../../xlsx-runtime/testing/full-workbook.ts";
import { cellsOf, savedAndReopened } from "../../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { countPendingEdits } from "../journal/index.ts";
import { openComputed } from "../saving/testing/edit-and-compare.ts";
import { agentsOf } from "./testing/agent-on-file.ts";

afterEach(() => vi.unstubAllGlobals());

const sheetId = "sheet-1";
const text = (at: string, value: string) => `<c r="${at}" t="str"><v>${value}</v></c>`;
const number = (at: string, value: number) => `<c r="${at}"><v>${value}</v></c>`;
const formula = (at: string, value: string) => `<c r="${at}"><f>${value}</f></c>`;

async function open(bytes: Uint8Array) {
  const book = await openComputed(bytes);
  const { propose } = agentsOf({ gridRef: { current: book.runtime }, lazyWorkbookRef: { current: book.state } });
  return { ...book, propose };
}

test("a table is extended by a record that an agent writes below it, and so are the sums of its columns", async () => {
  const columns =
    '<tableColumns count="3"><tableColumn id="1" name="Name"/><tableColumn id="2" name="Price"/><tableColumn id="3" name="Twice"/></tableColumns>';
  const content = mainXml("table", columns, 'id="1" name="Goods" displayName="Goods" ref="A1:C3"');
  const records = [2, 3].map(
    (row) =>
      `<row r="${row}">${text(`A${row}`, "pen")}${number(`B${row}`, row)}${formula(`C${row}`, `B${row}*2`)}</row>`,
  );
  const book = await open(
    smallWorkbook([
      {
        name: "Goods",
        rows: `<row r="1">${text("A1", "Name")}${text("B1", "Price")}${text("C1", "Twice")}</row>${records.join("")}`,
        after: '<tableParts count="1"><tablePart r:id="rId1"/></tableParts>',
        parts: [{ kind: "table", path: "xl/tables/table1.xml", content }],
      },
      {
        name: "Sum",
        rows: `<row r="1">${formula("A1", "SUM(Goods!B2:B3)")}${formula("B1", "SUM(Goods[Twice])")}</row>`,
      },
    ]),
  );
  const told = await book.propose(
    { op: "set_cell", sheetId, address: "A4", value: "cup" },
    { op: "set_cell", sheetId, address: "B4", value: 40 },
  );
  expect(told).toMatchObject({ changes: expect.stringMatching(/took in the cells.*: Goods is Goods!A1:C4$/) });
  const saved = await book.save();
  expect(saved.file.sheets[0]?.tables[0]?.range.endRow).toBe(3);
  expect(cellsOf(saved)).toMatchObject({ C4: "=B4*2" });
  expect(cellsOf(saved, "sheet-2")).toMatchObject({ A1: "=SUM(Goods!B2:B4)" });
  await book.runtime.api.undo();
  expect(countPendingEdits(book.state.editJournal)).toBe(0);
});

test("an agent deletes exactly the rows that it names, also if a filter hides them", async () => {
  const records = [2, 3, 4, 5].map(
    (row) => `<row r="${row}">${text(`A${row}`, `i${row}`)}${number(`B${row}`, row)}</row>`,
  );
  const total = `<row r="7">${formula("B7", "SUM(B2:B5)")}</row>`;
  const book = await open(
    smallWorkbook([{ rows: `<row r="1">${text("A1", "Item")}</row>${records.join("")}${total}` }]),
  );
  for (const operation of [
    { op: "set_filter", sheetId, range: "A1:B5" },
    { op: "set_filter_criteria", sheetId, column: "A", values: ["i2", "i5"] },
    { op: "delete_rows", sheetId, row: 3, count: 1 },
  ] satisfies WorkbookOperation[])
    expect(await book.propose(operation)).toMatchObject({ ok: true });
  const sheet = book.workbook.getActiveSheet();
  const hidden = () => [1, 2, 3, 4].filter((row) => sheet.getSheet().getRowFiltered(row));
  expect(hidden()).toEqual([2]);
  expect([sheet.getRange("B6").getFormula(), sheet.getRange("B6").getValue()]).toEqual(["=SUM(B2:B4)", 11]);
  expect(cellsOf(await book.save())).toMatchObject({ A2: "i2", A3: "i4", A4: "i5", B6: "=SUM(B2:B4)" });
  await book.runtime.api.undo();
  expect(hidden()).toEqual([2, 3]);
  expect(sheet.getRange("B7").getFormula()).toBe("=SUM(B2:B5)");
});

test("a new table's colours don't spread to an inserted column, and an undo removes them", async () => {
  const rows = [2, 3, 4].map((row) => `<row r="${row}">${number(`A${row}`, row)}</row>`);
  const book = await open(smallWorkbook([{ rows: rows.join("") }]));
  const sheet = book.workbook.getActiveSheet();
  const fills = () => ["A1", "A2", "B1", "B2"].map((cell) => Boolean(sheet.getRange(cell).getCellStyleData()?.bg?.rgb));
  await book.propose({ op: "add_table", sheetId, range: "A1:A4" });
  await book.propose({ op: "insert_cols", sheetId, column: "B", count: 1 });
  expect(fills()).toEqual([true, true, false, false]);
  await book.runtime.api.undo();
  await book.runtime.api.undo();
  expect(fills()).toEqual([false, false, false, false]);
});

test("totals are extended by an agent's new record, unless the same plan has written the total", async () => {
  const records = [2, 3, 4].map((row) => `<row r="${row}">${text(`A${row}`, "pen")}${number(`B${row}`, row)}</row>`);
  const book = await open(
    smallWorkbook([
      {
        rows: `<row r="1">${text("A1", "Name")}${text("B1", "Price")}</row>${records.join("")}<row r="5">${text("A5", "Total")}${formula("B5", "SUM(B2:B4)")}</row>`,
      },
    ]),
  );
  const insert = { op: "insert_rows", sheetId, row: 5, count: 1 } as const;
  const write = (row: number): WorkbookOperation => ({
    op: "set_range",
    sheetId,
    start: `A${row}`,
    values: [["cup", row * 10]],
  });
  expect(await book.propose(insert, write(5))).toMatchObject({
    changes: expect.stringMatching(/: Sheet1!B6 is =SUM\(B2:B5\)$/),
  });
  const own = { op: "set_formula", sheetId, address: "B7", formula: "=SUM(B2:B5)" } as const;
  await book.propose({ ...insert, row: 6 }, own, write(6));
  expect(cellsOf(await book.save())).toMatchObject({ B6: 60, B7: "=SUM(B2:B5)" });
});

test("an agent is told which formulas, names and sums over several sheets don't include its new record or sheet", async () => {
  const records = [2, 3, 4].map(
    (row) =>
      `<row r="${row}">${text(`A${row}`, "pen")}${number(`B${row}`, row)}${formula(`C${row}`, `SUM(B$2:B${row})`)}</row>`,
  );
  const sums = ['SUMIF(Jan!A$2:A$4,"pen",Jan!B$2:B$4)', "SUM(Jan!B:B)", "SUM(Jan:Feb!B2)", "SUM(Jan!B2:B3)"];
  const book = await open(
    smallWorkbook(
      [
        { name: "Jan", rows: records.join("") },
        { name: "Feb", rows: `<row r="2">${number("B2", 5)}</row>` },
        { name: "Year", rows: `<row r="1">${sums.map((sum, at) => formula(`${"ABCD"[at]}1`, sum)).join("")}</row>` },
      ],
      { after: '<definedNames><definedName name="Prices">Jan!$B$2:$B$4</definedName></definedNames>' },
    ),
  );
  const record: WorkbookOperation = { op: "set_range", sheetId, start: "A5", values: [["pen", 40]] };
  expect(await book.propose(record)).toMatchObject({
    warnings: [expect.stringMatching(/them: Year!A1: =SUMIF\(.*\); the name Prices: \S+$/)],
  });
  const total: WorkbookOperation = { op: "set_range", sheetId, start: "A6", values: [["Total", "=SUM(B2:B5)"]] };
  expect(await book.propose(total)).toMatchObject({
    warnings: [expect.stringMatching(/twice.*: Year!B1: =SUM\(Jan!B:B\)$/)],
  });
  expect(await book.propose({ op: "duplicate_sheet", sheetId: "Feb", name: "Mar" })).toMatchObject({
    warnings: [expect.stringMatching(/it: Year!C1: =SUM\(Jan:Feb!B2\)$/)],
  });
});

test("agents are told if rows no longer match in a sum over several sheets, and if a sort left out columns", async () => {
  const record = (at: number, name: string) =>
    `<row r="${at}">${number(`A${at}`, at)}${text(`B${at}`, name)}${number(`C${at}`, 9 - at)}${formula(`D${at}`, `C${at}*2`)}${text(`E${at}`, `on ${name}`)}</row>`;
  const total = `<row r="1">${formula("A1", "SUM(Jan:Feb!C3)")}${formula("B1", "SUM(Jan:Feb!C1)")}</row>`;
  const rows = [1, 2, 3].map((at) => record(at, ["pen", "cup", "ink"][at - 1] ?? "")).join("");
  const names = ["Jan", "Feb"].map((name) => ({ name, rows }));
  const book = await open(smallWorkbook([...names, { name: "Year", rows: total }]));
  const insert = (id: string) => ({ op: "insert_rows", sheetId: id, row: 2, count: 1 }) as const;
  const apart = [expect.stringMatching(/some of them only.*: Year!A1: =SUM\(Jan:Feb!C3\)$/)];
  expect(await book.propose(insert("sheet-1"))).toMatchObject({ warnings: apart });
  expect(await book.propose(insert("sheet-2"))).toMatchObject({ warnings: [] });
  await book.runtime.api.undo();
  await book.runtime.api.undo();
  const sort = { op: "sort_range", sheetId, range: "B1:C3", byColumn: "C", order: "asc" } as const;
  expect(await book.propose(sort)).toMatchObject({
    warnings: [expect.stringMatching(/kept their order.*: Jan!E1:E3$/)],
  });
  expect(await book.propose(sort)).toMatchObject({ warnings: [] });
});

test("agents are told if a moved sheet or inserted row changes what a sum over sheets or an INDIRECT reads", async () => {
  const rows = (value: number) => [1, 2].map((at) => `<row r="${at}">${number(`A${at}`, value * at)}</row>`).join("");
  const sums = ["SUM(Jan:Mar!A1)", 'INDIRECT("Feb!A"&amp;2)*2', "SUM(Jan!A1,Feb!A1)"];
  const book = await open(
    smallWorkbook([
      { name: "Year", rows: `<row r="1">${sums.map((sum, at) => formula(`${"ABC"[at]}1`, sum)).join("")}</row>` },
      ...["Jan", "Feb", "Mar"].map((name, at) => ({ name, rows: rows(at + 1) })),
    ]),
  );
  const hears = async (operation: WorkbookOperation, ...warnings: RegExp[]) =>
    expect(await book.propose(operation)).toMatchObject({
      warnings: warnings.map((one) => expect.stringMatching(one)),
    });
  await hears({ op: "move_sheet", sheetId: "Feb", position: 4 }, /a sheet has moved.*: Year!A1: =SUM\(Jan:Mar!A1\)$/);
  await hears({ op: "move_sheet", sheetId: "Year", position: 4 });
  const inText = /address in a text.*: Year!B1: =INDIRECT\("Feb!A"&2\)\*2$/;
  await hears({ op: "insert_rows", sheetId: "Feb", row: 2, count: 1 }, inText);
  await book.runtime.api.undo();
  await hears({ op: "insert_rows", sheetId: "Feb", row: 3, count: 1 });
  await hears({ op: "rename_sheet", sheetId: "Feb", name: "February" }, inText);
});

test("agents are told of totals that don't include records inserted right below the headings", async () => {
  const record = (row: number) => `<row r="${row}">${text(`A${row}`, "pen")}${number(`B${row}`, row)}</row>`;
  const head = `<row r="1">${text("A1", "Name")}${text("B1", "Price")}</row>`;
  const rows = `${head}${[2, 3, 4].map(record).join("")}<row r="5">${formula("B5", "SUM(B2:B4)")}</row>`;
  const book = await open(smallWorkbook([{ name: "Jan", rows }]));
  const insert = { op: "insert_rows", sheetId, row: 2, count: 2 } as const;
  const put = (start: string, ...values: (string | number)[][]): WorkbookOperation => ({
    op: "set_range",
    sheetId,
    start,
    values,
  });
  expect(await book.propose(insert, put("A2", ["cup", 40], ["ink", 50]))).toMatchObject({
    warnings: [expect.stringMatching(/begin right below.*: Jan!B7: =SUM\(B4:B6\)$/)],
  });
  const records = [
    ["pen", 1],
    ["cup", 2],
    ["Sum", "=SUM(E2:E3)"],
  ];
  expect(await book.propose(put("D1", ["Year", 2026]), put("D2", ...records))).toMatchObject({ warnings: [] });
});

test("agents are told of formulas whose range doesn't include a column inserted at its end", async () => {
  const months = (row: number) => `${number(`A${row}`, row)}${number(`B${row}`, row)}${number(`C${row}`, row)}`;
  const sums = `${formula("D1", "SUM(A1:C1)")}${formula("E1", "MAX(A1:C1)")}`;
  const book = await open(
    smallWorkbook([
      { name: "Pay", rows: `<row r="1">${months(1)}${sums}</row><row r="2">${months(2)}</row>` },
      { name: "Year", rows: `<row r="1">${formula("A1", "SUM(Pay!A2:C2)")}${formula("B1", "SUM(Pay!A:C)")}</row>` },
    ]),
  );
  const insert = { op: "insert_cols", sheetId, column: "D", count: 1 } as const;
  const write = (...values: string[]): WorkbookOperation => ({
    op: "set_range",
    sheetId,
    start: "D1",
    values: values.map((value) => [value]),
  });
  expect(await book.propose(insert, write("=A1*0.1", "=SUM(A2:C2)"))).toMatchObject({
    warnings: [expect.stringMatching(/right before the columns.*: Pay!E1: =SUM\(A1:C1\); Pay!F1: =MAX\(A1:C1\)$/)],
  });
  await book.runtime.api.undo();
  expect(await book.propose(insert, { op: "set_range", sheetId, start: "D1", values: [[4], [5]] })).toMatchObject({
    changes: expect.stringMatching(/took in the cells.*: Pay!E1 is =SUM\(A1:D1\)$/),
    warnings: [expect.stringMatching(/: Pay!F1: =MAX\(A1:C1\); Year!A1: =SUM\(Pay!A2:C2\)$/)],
  });
});

test("agents are told of ranks and shares that don't include a new record or month, but not of running totals", async () => {
  const ofRecord = (row: number) =>
    `${formula(`C${row}`, `RANK(B${row},$B$2:$B$4)`)}${formula(`D${row}`, `SUM(B$2:B${row})`)}`;
  const records = [2, 3, 4].map(
    (row) => `<row r="${row}">${text(`A${row}`, "pen")}${number(`B${row}`, row)}${ofRecord(row)}</row>`,
  );
  const months = ["A", "B", "C"];
  const lines = [
    months.map((column, at) => number(`${column}1`, at + 1)),
    months.map((column) => formula(`${column}2`, `${column}1/SUM($A$1:$C$1)`)),
    months.map((column) => formula(`${column}3`, `SUM($A1:${column}1)`)),
  ].map((cells, at) => `<row r="${at + 1}">${cells.join("")}</row>`);
  const book = await open(
    smallWorkbook([
      { name: "List", rows: records.join("") },
      { name: "Year", rows: lines.join("") },
    ]),
  );
  const put = (start: string, ...row: (string | number)[]): WorkbookOperation => ({
    op: "set_range",
    sheetId,
    start,
    values: [row],
  });
  expect(await book.propose(put("A5", "Total", "=SUM(B2:B4)"))).toMatchObject({ warnings: [] });
  await book.runtime.api.undo();
  const ranks = /right above.*: List!C2:C4: =RANK\(B2,\$B\$2:\$B\$4\)$/;
  expect(await book.propose(put("A5", "cup", 40))).toMatchObject({ warnings: [expect.stringMatching(ranks)] });
  const shares = /right before.*: Year!A2:C2: =A1\/SUM\(\$A\$1:\$C\$1\)$/;
  expect(await book.propose({ op: "set_cell", sheetId: "sheet-2", address: "D1", value: 4 })).toMatchObject({
    warnings: [expect.stringMatching(shares)],
  });
});

test("agents are told of totals that count subtotals twice, and of numbers that were entered as text", async () => {
  const year = `<row r="1">${number("A1", 1)}${number("B1", 2)}${number("C1", 3)}${formula("D1", "SUM(A1:C1)")}</row>`;
  const list = [1, 2, 3].map((row) => `<row r="${row}">${number(`A${row}`, row)}</row>`).join("");
  const sums = ["SUM(List!A:A)", "SUM(List!A1:A9)/2", "SUM(List!A1:A9)-List!A4", "SUBTOTAL(9,List!A1:A9)"];
  const book = await open(
    smallWorkbook([
      { name: "Year", rows: year },
      { name: "List", rows: list },
      { name: "Sums", rows: `<row r="1">${sums.map((sum, at) => formula(`${"ABCD"[at]}1`, sum)).join("")}</row>` },
    ]),
  );
  const write = (sheetId: string, address: string, value: string) =>
    ({ op: "set_cell", sheetId, address, value }) as const;
  const insert = { op: "insert_cols", sheetId: "Year", column: "C", count: 1 } as const;
  expect(await book.propose(insert, write("Year", "C1", "=SUM(A1:B1)"))).toMatchObject({
    warnings: [expect.stringMatching(/count cells twice.*: Year!E1: =SUM\(A1:D1\)$/)],
  });
  expect(await book.propose(write("List", "A4", "=SUBTOTAL(9,A1:A3)"))).toMatchObject({
    warnings: [expect.stringMatching(/count cells twice.*: Sums!A1: =SUM\(List!A:A\)$/)],
  });

  expect(await book.propose(write("List", "A2", "20"))).toMatchObject({ changes: "A2: 2 → 20", warnings: [] });
  expect(await book.propose(write("List", "A6", "50"), write("List", "C6", "60"))).toMatchObject({
    warnings: [expect.stringMatching(/as texts.*: List!A6$/)],
  });
  expect(cellsOf(await book.save(), "sheet-2")).toMatchObject({ A2: 20, A6: "50" });
});

test("agents are told if a record replaces a table's totals row, and a record above that row is included", async () => {
  const columns =
    '<tableColumns count="2"><tableColumn id="1" name="Name" totalsRowLabel="Total"/><tableColumn id="2" name="Price" totalsRowFunction="sum"/></tableColumns>';
  const content = mainXml("table", columns, 'id="1" name="Goods" displayName="Goods" ref="A1:B5" totalsRowCount="1"');
  const records = [2, 3, 4].map((row) => `<row r="${row}">${text(`A${row}`, "pen")}${number(`B${row}`, row)}</row>`);
  const rows = `<row r="1">${text("A1", "Name")}${text("B1", "Price")}</row>${records.join("")}<row r="5">${text("A5", "Total")}${formula("B5", "SUBTOTAL(109,Goods[Price])")}</row>`;
  const after = '<tableParts count="1"><tablePart r:id="rId1"/></tableParts>';
  const book = await open(
    smallWorkbook([{ rows, after, parts: [{ kind: "table", path: "xl/tables/table1.xml", content }] }]),
  );
  const record: WorkbookOperation = { op: "set_range", sheetId, start: "A5", values: [["cup", 40]] };
  expect(await book.propose(record)).toMatchObject({
    warnings: [expect.stringMatching(/totals row.*: Goods in Sheet1!A5:B5$/)],
  });
  await book.runtime.api.undo();
  expect(await book.propose({ op: "insert_rows", sheetId, row: 5, count: 1 }, record)).toMatchObject({ warnings: [] });
  expect(cellsOf(await book.save())).toMatchObject({ B5: 40, B6: "=SUBTOTAL(109,Goods[Price])" });
  expect(book.sheet.getRange("B6").getValue()).toBe(49);
});

test("after inserting or deleting columns, agents are told which lookups, names, rules and charts are affected", async () => {
  const rows = [1, 2, 3].map(
    (row) =>
      `<row r="${row}">${["A", "B", "C", "D"].map((column, at) => number(`${column}${row}`, row * 10 + at))}</row>`,
  );
  const rules = `<dataValidations count="1"><dataValidation type="list" sqref="B1:B9"><formula1>Data!$B$1:$B$3</formula1></dataValidation></dataValidations>`;
  const lookups = [
    "VLOOKUP(10,Data!A:D,3,0)",
    "INDEX(Prices,2,1)",
    "VLOOKUP(10,Data!A:D,1,0)",
    "HLOOKUP(10,Data!A:D,2,0)",
  ];
  const names =
    '<definedName name="Prices">Data!$B$1:$C$3</definedName><definedName name="Bs">Data!$B$1:$B$3</definedName>';
  const series = {
    name: "Bs",
    values: [1],
    valuesRef: "Data!$B$1:$B$3",
    categories: [],
    categoriesRef: "Data!$A$1:$A$3",
  };
  const chart = {
    sheetId: "sheet-2",
    anchor: ANCHOR,
    chart: { chartType: "column" as const, title: "B", series: [series] },
  };
  const bytes = smallWorkbook(
    [
      { name: "Data", rows: rows.join("") },
      {
        name: "Report",
        rows: `<row r="1">${lookups.map((one, at) => formula(`${"CDEF"[at]}1`, one)).join("")}</row>`,
        after: rules,
      },
    ],
    { after: `<definedNames>${names}</definedNames>` },
  );
  const book = await open((await savedAndReopened(bytes, { visualAdditions: [chart] })).bytes);
  const insert = { op: "insert_cols", sheetId, column: "B", count: 1 } as const;
  expect(await book.propose(insert)).toMatchObject({
    warnings: [expect.stringMatching(/by its number.*: Report!C1: =VLOOKUP\(10,Data!A:E,3,0\)$/)],
  });
  await book.runtime.api.undo();
  expect(await book.propose({ ...insert, op: "delete_cols" })).toMatchObject({
    warnings: [
      expect.stringMatching(/: the name Bs; the validation of Report!B1:B9; the chart "B" on Report$/),
      expect.stringMatching(/: Report!C1: =VLOOKUP\(10,Data!A:C,3,0\); Report!D1: =INDEX\(Prices,2,1\)$/),
    ],
  });
});

test("a table shows its filter arrows after an agent has removed the filter of the list beside it", async () => {
  const content = mainXml(
    "table",
    '<autoFilter ref="D1:D3"/><tableColumns count="1"><tableColumn id="1" name="Town"/></tableColumns>',
    'id="1" name="Towns" displayName="Towns" ref="D1:D3"',
  );
  const rows = ["Kind,Town", "pen,Bonn", "ink,Ulm"].map((line, at) => {
    const [kind = "", town = ""] = line.split(",");
    return `<row r="${at + 1}">${text(`A${at + 1}`, kind)}${text(`D${at + 1}`, town)}</row>`;
  });
  const after = '<autoFilter ref="A1:A3"/><tableParts count="1"><tablePart r:id="rId1"/></tableParts>';
  const parts = [{ kind: "table", path: "xl/tables/table1.xml", content }];
  const book = await open(smallWorkbook([{ rows: rows.join(""), after, parts }]));
  const filtered = () => book.sheet.getFilter()?.getRange().getA1Notation();
  expect(filtered()).toBe("A1:A3");
  expect(await book.propose({ op: "clear_filter", sheetId })).toMatchObject({ changes: "Remove the filter of Sheet1" });
  expect(filtered()).toBe("D1:D3");
  await book.runtime.api.undo();
  expect(filtered()).toBe("A1:A3");
});

test("a year that is entered as a table heading is stored as text, like the column's name", async () => {
  const book = await open(smallWorkbook([{}]));
  await book.propose(
    { op: "add_table", sheetId, range: "A1:B3" },
    { op: "set_cell", sheetId, address: "B1", value: 2027 },
    { op: "format_range", sheetId, range: "A1:B1", format: { italic: true } },
  );
  expect(book.sheet.getRange("B1").getCellData()).toMatchObject({ v: "2027" });
});

test("a new table right below another one doesn't extend that", async () => {
  const book = await open(smallWorkbook([{}]));
  await book.propose({ op: "add_table", sheetId, name: "One", range: "A1:C3" });
  const told = await book.propose({ op: "add_table", sheetId, name: "Two", range: "C4:D6" });
  expect(told).toMatchObject({ changes: "Make C4:D6 a table named Two" });
  const { tables = [] } = (await book.save()).file.sheets[0] ?? {};
  expect(tables.map(({ name, range }) => `${name} ${range.endRow + 1}`).sort()).toEqual(["One 3", "Two 6"]);
});

test("a table heading that an agent clears gets a default name, also on a protected sheet", async () => {
  const book = await open(smallWorkbook([{}]));
  await book.propose({ op: "add_table", sheetId, range: "A1:B3" }, { op: "protect_sheet", sheetId, protected: true });
  await book.propose({ op: "clear_cell", sheetId, address: "B1" });
  await expect.poll(() => book.sheet.getRange("B1").getValue()).toMatch(/^Column\d$/);
});

test("formulas keep a deleted name, and are calculated again once it is defined again", async () => {
  const name = '<definedName name="税率">Sheet1!$A$1</definedName>';
  const rows = `<row r="1">${number("A1", 2)}${formula("B1", "税率*2")}</row>`;
  const book = await open(smallWorkbook([{ rows }], { after: `<definedNames>${name}</definedNames>` }));
  const outcome = await book.propose({ op: "delete_defined_name", name: "税率" });
  expect(outcome).toMatchObject({ warnings: [expect.stringMatching(/a name that is gone.*: Sheet1!B1: =税率\*2$/)] });
  const result = () => book.sheet.getRange("B1").getValue();
  await expect.poll(result).toBe("#NAME?");
  await book.propose({ op: "add_defined_name", name: "税率", ref: "Sheet1!$A$1" });
  await expect.poll(result).toBe(4);
  expect(cellsOf(await book.save())).toEqual({ A1: 2, B1: "=税率*2" });
});
