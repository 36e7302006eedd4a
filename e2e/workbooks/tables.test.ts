import { expect, test } from "vitest";
import { openFilter, openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { areaAddress } from "../../shared/workbook/index.ts";
import type { OpenedWorkbook } from "../../xlsx-runtime/file/index.ts";
import { cellsOf } from "../../xlsx-runtime/testing/saves.ts";
import { onlyTable, smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";
import { dialogClosed } from "../driver/index.ts";

const text = (at: string, value: string) => `<c r="${at}" t="str"><v>${value}</v></c>`;

/** A table of regions and their amounts, whose records begin in row 2. Their total is in E1. */
function salesTable(): Uint8Array {
  const records = ["East", "West", "East", "West", "East"].map((region, at) => {
    const row = at + 2;
    const amount = `<c r="C${row}"><f>Sales[[#This Row],[Units]]*2</f><v>${2 * (at + 1)}</v></c>`;
    return `<row r="${row}">${text(`A${row}`, region)}<c r="B${row}"><v>${at + 1}</v></c>${amount}</row>`;
  });
  const table = onlyTable("Sales", "A1:C6", ["Region", "Units", "Amount"], {
    before: '<autoFilter ref="A1:C6"/>',
    after: '<tableStyleInfo name="TableStyleMedium2" showRowStripes="1"/>',
  });
  const total = `<c r="E1"><f>SUM(Sales[Amount])</f><v>30</v></c>`;
  return smallWorkbook([
    {
      rows: `<row r="1">${text("A1", "Region")}${text("B1", "Units")}${text("C1", "Amount")}${total}</row>${records.join("")}`,
      ...table,
    },
  ]);
}

const totalOf = ({ readRange }: OpenedWorkbook) =>
  readRange({ sheetId: "sheet-1", range: { startRow: 0, endRow: 0, startColumn: 4, endColumn: 4 } }).cells[0]?.value;

test("a table's total includes records that were filled while filtered, inserted, and typed below the table", async () => {
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: salesTable(),
    name: "a.xlsx",
  });
  await untilOpen();

  const headerArrow = (column: number) => openFilter(page, 100 + 64 * column, 209);
  await headerArrow(0);
  const list = page.locator('[data-u-comp="sheets-filter-panel-values-container"]');
  await list.getByText("West", { exact: true }).click();
  await page.getByRole("button", { name: "确认" }).click();
  await goTo("B2:B6");
  await page.keyboard.type("10");
  await page.keyboard.press("ControlOrMeta+Enter");
  const filled = await save();
  expect(cellsOf(filled)).toMatchObject({ B2: 10, B3: 2, B4: 10, B5: 4, B6: 10 });
  expect(totalOf(filled)).toBe(72);

  // This is the row number of the last record. A new one is inserted above it.
  await page.mouse.click(22, 268, { button: "right" });
  await page.getByRole("menuitem", { name: "插入行" }).click();
  await goTo("A6");
  for (const keys of ["East", "7"]) {
    await page.keyboard.type(keys);
    await page.keyboard.press("Tab");
  }
  await goTo("A8");
  for (const keys of ["合计", "1", "5000"]) {
    await page.keyboard.type(keys);
    await page.keyboard.press("Tab");
  }
  await headerArrow(1);
  await page.getByRole("button", { name: "升序" }).click();
  const grown = await save();
  expect(cellsOf(grown)).toMatchObject({ B2: 7, B3: 2, B5: 4, B7: 10, B8: 1, C8: 5000 });
  expect(totalOf(grown)).toBe(86);
  // The stripes belong to the table, so they don't move with its records.
  const range = { startRow: 0, endRow: 9, startColumn: 0, endColumn: 5 };
  const { cells } = grown.readRange({ sheetId: "sheet-1", range });
  const fillOf = (styleIndex = 0) => grown.file.styles[styleIndex]?.fillColor;
  expect(cells.flatMap(({ row, column, styleIndex }) => (fillOf(styleIndex) ? [[row, column]] : []))).toEqual([]);
  expect(problems).toEqual([]);
  await close();
});

test("inserting or deleting cells of a table affects whole records, and nothing beside the table", async () => {
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: salesTable(),
    name: "a.xlsx",
  });
  await untilOpen();
  const dialog = page.getByRole("dialog");
  const change = async (cells: string, keys: string) => {
    await goTo(cells);
    await page.keyboard.press(keys);
    await dialog.getByRole("radio", { name: "表格行", checked: true }).waitFor();
    await page.keyboard.press("Enter");
    await dialog.waitFor({ state: "detached" });
  };
  await goTo("E4");
  await page.keyboard.type("note");
  await page.keyboard.press("Enter");
  await change("A3:A4", "ControlOrMeta+Minus");
  const records = { A2: "East", B2: 1, A3: "West", B3: 4, A4: "East", B4: 5, E4: "note" };
  await expect.poll(async () => cellsOf(await save())).toMatchObject(records);
  await change("B3", "ControlOrMeta+Shift+Equal");
  await expect.poll(async () => cellsOf(await save())).toMatchObject({ A4: "West", B4: 4 });
  // The same cell is still selected.
  await page.keyboard.type("7");
  await page.keyboard.press("Enter");
  const longer = await save();
  const amount = "=Sales[[#This Row],[Units]]*2";
  expect(cellsOf(longer)).toMatchObject({ B2: 1, B3: 7, C3: amount, A5: "East", B5: 5, E4: "note" });
  expect(totalOf(longer)).toBe(34);
  // A heading isn't a record, and the cells below the table can only be moved separately.
  for (const [cell, choices] of [
    ["A1", 2],
    ["A6", 4],
  ] as const) {
    await goTo(cell);
    await page.keyboard.press("ControlOrMeta+Minus");
    await expect.poll(() => dialog.getByRole("radio").count()).toBe(choices);
    await page.keyboard.press("Escape");
    await dialog.waitFor({ state: "detached" });
  }
  expect(problems).toEqual([]);
  await close();
});

test("a reference to a table's own row is shown as [@Units], and stored as Sales[[#This Row],[Units]]", async () => {
  const { page, host, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: salesTable(),
    name: "a.xlsx",
  });
  await untilOpen();
  await goTo("C3");
  for (const key of ["F2", "ControlOrMeta+a", "ControlOrMeta+c"]) await page.keyboard.press(key);
  await expect.poll(() => host.clipboard.text?.trim()).toBe("=[@Units]*2");
  await page.keyboard.press("Enter");
  expect(await page.getByRole("button", { name: "撤消" }).getAttribute("aria-disabled")).toBe("true");
  await goTo("C3");
  await page.keyboard.press("F2");
  await page.keyboard.type("+1");
  await page.keyboard.press("Enter");
  const amount = "=Sales[[#This Row],[Units]]*2+1";
  const saved = await save();
  expect(cellsOf(saved)).toMatchObject({ C2: amount, C3: amount, C6: amount });
  expect(totalOf(saved)).toBe(35);
  expect(problems).toEqual([]);
  await close();
});

/** The parts of a sheet with two tables, to be added to it. */
const twoTables = (tables: readonly ReturnType<typeof onlyTable>[]) => ({
  after: '<tableParts count="2"><tablePart r:id="rId1"/><tablePart r:id="rId2"/></tableParts>',
  parts: tables.flatMap(({ parts }, at) => parts.map((part) => ({ ...part, path: `xl/tables/table${at + 1}.xml` }))),
});

test("inserting or deleting a record of one of two tables side by side doesn't change the other, and adjusts its sums", async () => {
  const names = ["a", "b", "c", "d"];
  const rows = names.map((name, at) => {
    const row = at + 2;
    const right = `${text(`D${row}`, name.toUpperCase())}<c r="E${row}"><v>${10 ** at}</v></c>`;
    return `<row r="${row}">${text(`A${row}`, name)}<c r="B${row}"><v>${at + 1}</v></c>${right}</row>`;
  });
  const headings = ["A1", "B1", "D1", "E1"].map((at) => text(at, `In ${at}`)).join("");
  const totals = `<row r="6">${text("D6", "Total")}<c r="E6"><f>SUBTOTAL(109,Right[In E1])</f><v>1111</v></c></row>`;
  const tables = twoTables([
    onlyTable("Left", "A1:B5", ["In A1", "In B1"]),
    onlyTable("Right", "D1:E6", ["In D1", "In E1"], {
      attributes: 'totalsRowCount="1"',
      after: '<tableStyleInfo name="TableStyleMedium9" showRowStripes="1"/>',
    }),
  ]);
  const color = `<conditionalFormatting sqref="E2:E5"><cfRule type="colorScale" priority="1"><colorScale><cfvo type="min"/>
    <cfvo type="max"/><color rgb="FFFF0000"/><color rgb="FF00FF00"/></colorScale></cfRule></conditionalFormatting>`;
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([
      {
        rows: `<row r="1">${headings}<c r="G1"><f>SUM(E2:E5)</f><v>1111</v></c></row>${rows.join("")}${totals}`,
        after: color + tables.after,
        parts: tables.parts,
      },
    ]),
    name: "a.xlsx",
  });
  await untilOpen();
  const change = async (cells: string, keys: string) => {
    await goTo(cells);
    await page.keyboard.press(keys);
    const choices = page.getByRole("dialog").getByRole("radio");
    await expect.poll(() => choices.count()).toBe(3);
    await page.keyboard.press("Enter");
    await choices.first().waitFor({ state: "detached" });
  };
  const state = (saved: OpenedWorkbook) => {
    const { A3, A4, D3, D4, D5, D6, E6, G1 } = cellsOf(saved);
    return [saved.file.sheets[0]?.tables.map(({ range }) => range.endRow), A3, A4, D3, D4, D5, D6, E6, G1];
  };
  const total = "=SUBTOTAL(109,Right[In E1])";
  const whole = [[4, 5], "b", "c", "B", "C", "D", "Total", total, "=SUM(E2:E5)"];
  await change("D3:E3", "ControlOrMeta+Minus");
  await expect
    .poll(async () => state(await save()))
    .toEqual([[4, 4], "b", "c", "C", "D", "Total", undefined, undefined, "=SUM(E2:E4)"]);
  await page.keyboard.press("ControlOrMeta+z");
  await expect.poll(async () => state(await save())).toEqual(whole);
  await change("D5:E5", "ControlOrMeta+Shift+Equal");
  await page.keyboard.type("new");
  await page.keyboard.press("Tab");
  await page.keyboard.type("5");
  await page.keyboard.press("Enter");
  const longer = await save();
  expect(state(longer)).toEqual([[4, 6], "b", "c", "B", "C", "new", "D", 1000, "=SUM(E2:E6)"]);
  // Neither the table's stripes nor the colours of its conditional formats have become formats of the cells.
  expect(longer.file.styles.filter(({ fillColor }) => fillColor)).toEqual([]);
  expect(problems).toEqual([]);
  await close();
});

test("a table moves down and up when records of the table above it are inserted and deleted", async () => {
  const record = (row: number, name: string) =>
    `<row r="${row}">${text(`A${row}`, name)}<c r="B${row}"><v>${row}</v></c></row>`;
  const headings = (row: number, more = "") =>
    `<row r="${row}">${text(`A${row}`, "Name")}${text(`B${row}`, "Units")}${more}</row>`;
  const sums = '<c r="D1"><f>SUM(Lower[Units])</f><v>13</v></c><c r="E1"><f>SUM(B6:B7)</f><v>13</v></c>';
  const tables = twoTables(
    [
      ["Upper", "A1:B3"],
      ["Lower", "A5:B7"],
    ].map(([name = "", range = ""]) =>
      onlyTable(name, range, ["Name", "Units"], {
        before: `<autoFilter ref="${range}"/>`,
        after: '<tableStyleInfo name="TableStyleMedium9" showRowStripes="1"/>',
      }),
    ),
  );
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([
      {
        rows: [headings(1, sums), record(2, "a"), record(3, "b"), headings(5), record(6, "c"), record(7, "d")].join(""),
        ...tables,
      },
    ]),
    name: "a.xlsx",
  });
  await untilOpen();
  const change = async (cells: string, keys: string) => {
    await goTo(cells);
    await page.keyboard.press(keys);
    await page.getByRole("dialog").getByRole("radio", { name: "表格行", checked: true }).waitFor();
    await page.keyboard.press("Enter");
    await dialogClosed(page);
  };
  const state = async () => {
    const saved = await save();
    const range = { startRow: 0, endRow: 0, startColumn: 3, endColumn: 4 };
    return {
      tables: saved.file.sheets[0]?.tables.map(({ range }) => areaAddress(range)),
      sums: saved.readRange({ sheetId: "sheet-1", range }).cells.map(({ formula, value }) => [formula, value]),
      names: Object.entries(cellsOf(saved)).flatMap(([at, value]) => (/^A/.test(at) ? [[at, value]] : [])),
      // Both tables keep their own formats.
      fills: saved.file.styles.filter(({ fillColor }) => fillColor),
    };
  };
  const names = (...rows: readonly (readonly [number, string])[]) => rows.map(([row, name]) => [`A${row}`, name]);
  const whole = {
    tables: ["A1:B3", "A5:B7"],
    sums: [
      ["=SUM(Lower[Units])", 13],
      ["=SUM(B6:B7)", 13],
    ],
    names: names([1, "Name"], [2, "a"], [3, "b"], [5, "Name"], [6, "c"], [7, "d"]),
    fills: [],
  };
  await change("B2:B3", "ControlOrMeta+Shift+Equal");
  await expect.poll(state).toEqual({
    tables: ["A1:B5", "A7:B9"],
    sums: [
      ["=SUM(Lower[Units])", 13],
      ["=SUM(B8:B9)", 13],
    ],
    names: names([1, "Name"], [4, "a"], [5, "b"], [7, "Name"], [8, "c"], [9, "d"]),
    fills: [],
  });
  await page.keyboard.press("ControlOrMeta+z");
  await expect.poll(state).toEqual(whole);
  await change("A2", "ControlOrMeta+Minus");
  await expect.poll(state).toEqual({
    tables: ["A1:B2", "A4:B6"],
    sums: [
      ["=SUM(Lower[Units])", 13],
      ["=SUM(B5:B6)", 13],
    ],
    names: names([1, "Name"], [2, "b"], [4, "Name"], [5, "c"], [6, "d"]),
    fills: [],
  });
  await page.keyboard.press("ControlOrMeta+z");
  await expect.poll(state).toEqual(whole);
  expect(problems).toEqual([]);
  await close();
});

test("deleting filtered cells deletes only the visible rows", async () => {
  const record = (row: number, name: string) =>
    `<row r="${row}"${name === "b" ? ' hidden="1"' : ""}>${text(`A${row}`, name)}<c r="B${row}"><v>${row}</v></c></row>`;
  const rows = `<row r="1">${text("A1", "Name")}${text("B1", "Units")}</row>${["a", "b", "a", "b"].map((name, at) => record(at + 2, name)).join("")}`;
  const filter = '<filterColumn colId="0"><filters><filter val="a"/></filters></filterColumn>';
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows, after: `<autoFilter ref="A1:B5">${filter}</autoFilter>` }]),
    name: "a.xlsx",
  });
  await untilOpen();
  await goTo("A2:B4");
  await page.keyboard.press("ControlOrMeta+Minus");
  const choices = page.getByRole("dialog").getByRole("radio");
  await expect.poll(() => choices.count()).toBe(3);
  await page.keyboard.press("Enter");
  await choices.first().waitFor({ state: "detached" });
  await expect
    .poll(async () => cellsOf(await save()))
    .toEqual({ A1: "Name", B1: "Units", A2: "b", B2: 3, A3: "b", B3: 5 });
  expect(problems).toEqual([]);
  await close();
});

test("the formulas of records that are copied out of their table refer to the copied cells", async () => {
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: salesTable(),
    name: "a.xlsx",
  });
  await untilOpen();
  const copy = async (from: string, to: string, taking = "c") => {
    for (const [cells, key] of [
      [from, taking],
      [to, "v"],
    ] as const) {
      await goTo(cells);
      await page.keyboard.press(`ControlOrMeta+${key}`);
    }
  };
  await copy("A1:C6", "G3");
  await copy("C4", "K2");
  const range = { startRow: 0, endRow: 9, startColumn: 0, endColumn: 12 };
  const pasted = await save();
  const { cells } = pasted.readRange({ sheetId: "sheet-1", range });
  const amounts = cells.flatMap(({ column, formula, value }) => (column > 5 && formula ? [[formula, value]] : []));
  expect(amounts).toEqual([1, 2, 3, 4, 5].map((units) => [`=H${units + 3}*2`, units * 2]));
  expect(cellsOf(pasted)).toMatchObject({ K2: 6 });

  const beside = "=Sales[[#This Row],[Units]]*E1";
  await goTo("E3");
  await page.keyboard.type(beside);
  await page.keyboard.press("Enter");
  await copy("E3", "M3", "x");
  await openFilter(page, 100, 209);
  const list = page.locator('[data-u-comp="sheets-filter-panel-values-container"]');
  await list.getByText("West", { exact: true }).click();
  await page.getByRole("button", { name: "确认" }).click();
  await copy("A1:C6", "A12");
  expect(cellsOf(await save())).toMatchObject({ C12: "Amount", C13: 2, C14: 6, C15: 10, M3: beside });

  const [name = ""] = pasted.file.sheets.map((one) => one.name);
  const tabs = page.getByRole("tablist", { name: "Sheet tabs" });
  await tabs.getByText(name, { exact: true }).click({ button: "right" });
  await page.getByRole("menuitem", { name: "创建副本", exact: true }).click();
  await goTo("B2");
  await page.keyboard.type("100");
  await page.keyboard.press("Enter");
  const copied = await save();
  const sheet = copied.file.sheets[1];
  const ofCopy = copied.readRange({ sheetId: sheet?.id ?? "", range }).cells;
  const at = (row: number, column: number) => ofCopy.find((cell) => cell.row === row && cell.column === column);
  expect(at(1, 2)).toMatchObject({ formula: "=Sales2[[#This Row],[Units]]*2", value: 200 });
  expect(at(0, 4)).toMatchObject({ formula: "=SUM(Sales2[Amount])", value: 228 });
  const total = { startRow: 0, endRow: 0, startColumn: 4, endColumn: 4 };
  expect(copied.readRange({ sheetId: "sheet-1", range: total }).cells[0]?.value).toBe(30);
  expect(problems).toEqual([]);
  await close();
});
