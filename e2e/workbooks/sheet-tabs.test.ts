import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { cellsOf, windowOf } from "../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";
import { insertColumnChart } from "../driver/index.ts";

const rowWith = (value: number) => `<row r="1"><c r="A1"><v>${value}</v></c></row>`;

const QUARTERS = smallWorkbook([
  { name: "一季度", rows: rowWith(11) },
  { name: "二季度", rows: rowWith(22) },
  { name: "草稿", rows: rowWith(33) },
]);

/**
 * The position of a tab, for clicks with the mouse itself: a locator's own clicks would wait between the click and the
 * first key.
 */
async function middleOf(tab: Locator): Promise<readonly [number, number]> {
  const { x, y, width, height } = (await tab.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  return [x + width / 2, y + height / 2];
}

test("sheets are copied, renamed, coloured, hidden and deleted from their tabs", async () => {
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({ bytes: QUARTERS, name: "季度.xlsx" });
  await untilOpen();
  const tab = (name: string) => page.getByRole("tablist", { name: "Sheet tabs" }).getByText(name, { exact: true });
  async function pick(sheet: string, item: string) {
    await tab(sheet).click({ button: "right" });
    await page.getByRole("menuitem", { name: item, exact: true }).click();
  }

  await pick("草稿", "删除");
  await page.getByRole("alertdialog", { name: "删除工作表“草稿”？" }).getByRole("button", { name: "删除" }).click();
  await tab("草稿").waitFor({ state: "detached" });
  await pick("一季度", "重命名");
  await tab("一季度").and(page.locator(":focus")).waitFor();
  await page.keyboard.type("年初");
  await page.keyboard.press("Enter");
  await tab("年初").waitFor();
  await pick("年初", "工作表标签颜色");
  await page.getByRole("dialog", { name: "工作表标签颜色" }).getByRole("option", { name: "红色", exact: true }).click();
  await pick("二季度", "创建副本");
  await pick("二季度", "隐藏");
  await tab("二季度").waitFor({ state: "detached" });
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);

  const saved = await openWorkbookBytes(host.saved[0] ?? new Uint8Array(), "季度.xlsx");
  expect(saved.file.sheets).toMatchObject([
    { id: "sheet-1", name: "年初", tabColor: "#FF0000", hidden: false },
    { id: "sheet-2", name: "二季度", tabColor: null, hidden: true },
    { name: "二季度 （副本）", hidden: false, valueCellCount: 1 },
  ]);
  expect(problems).toEqual([]);
  await close();
});

test("a chart and a conditional format still refer to their renamed sheet when a new sheet gets its old name", async () => {
  const numbers = [1, 2, 3].map((value) => `<row r="${value}"><c r="A${value}"><v>${value}</v></c></row>`).join("");
  const rule = '<cfRule type="expression" dxfId="0" priority="1"><formula>Sheet1!$A$1=1</formula></cfRule>';
  const bytes = smallWorkbook([
    { name: "Sheet1", rows: numbers },
    { name: "Report", after: `<conditionalFormatting sqref="A1">${rule}</conditionalFormatting>` },
  ]);
  const { page, host, goTo, untilOpen, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  const tab = (name: string) => page.getByRole("tablist", { name: "Sheet tabs" }).getByText(name, { exact: true });
  await goTo("A1:A3");
  await insertColumnChart(page);
  await tab("Sheet1").click({ button: "right" });
  await page.getByRole("menuitem", { name: "重命名", exact: true }).click();
  await tab("Sheet1").and(page.locator(":focus")).waitFor();
  await page.keyboard.type("甲表");
  await page.keyboard.press("Enter");
  await tab("甲表").waitFor();
  await page.getByRole("button", { name: "新建工作表" }).click();
  await tab("Sheet1").waitFor();
  await goTo("A1");
  for (const value of ["70", "80", "90"]) {
    await page.keyboard.type(value);
    await page.keyboard.press("Enter");
  }
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  const saved = await openWorkbookBytes(host.saved[0] ?? new Uint8Array(), "a.xlsx");
  const [series] = saved.file.visuals[0]?.chart?.series ?? [];
  expect(series).toMatchObject({ valuesRef: expect.stringMatching(/^'?甲表'?!/), values: [1, 2, 3] });
  expect(windowOf(saved, "sheet-2").conditionalRules[0]?.formulas).toEqual(["甲表!$A$1=1"]);
  expect(problems).toEqual([]);
  await close();
});

test("formulas that refer to a deleted sheet show #REF! until the deletion is undone", async () => {
  const formulas = ["草稿!A1*2", "SUMIFS(草稿!A:A,草稿!A:A,33)", "SUM(草稿!A1:A3)", "VLOOKUP(33,草稿!A:B,1,0)"];
  const cells = formulas.map((formula, at) => `<c r="${"ABCD"[at]}1"><f>${formula}</f></c>`).join("");
  const bytes = smallWorkbook([{ rows: `<row r="1">${cells}</row>` }, { name: "草稿", rows: rowWith(33) }]);
  const { page, host, goTo, untilOpen, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  const tab = page.getByRole("tablist", { name: "Sheet tabs" }).getByText("草稿", { exact: true });
  /** The text of the cells, which is read by copying them. */
  async function shown(): Promise<string | undefined> {
    host.clipboard = {};
    await goTo("A1:D1");
    await page.keyboard.press("ControlOrMeta+c");
    await expect.poll(() => host.clipboard.text).toBeDefined();
    return host.clipboard.text;
  }
  const before = "66\t33\t33\t33";
  await expect.poll(shown).toBe(before);
  await tab.click({ button: "right" });
  await page.getByRole("menuitem", { name: "删除", exact: true }).click();
  await page.getByRole("alertdialog").getByRole("button", { name: "删除" }).click();
  await tab.waitFor({ state: "detached" });
  await expect.poll(shown).toBe("#REF!\t#REF!\t#REF!\t#REF!");
  await page.keyboard.press("ControlOrMeta+z");
  await tab.waitFor();
  await page.getByRole("tablist", { name: "Sheet tabs" }).getByRole("tab").first().click();
  await expect.poll(shown).toBe(before);
  expect(problems).toEqual([]);
  await close();
});

test("a double click on a sheet's tab renames the sheet, and all keys after it get into the name", async () => {
  const { page, save, untilOpen, problems, close } = await openWorkbookPage({ bytes: QUARTERS, name: "季度.xlsx" });
  await untilOpen();
  const { keyboard, mouse } = page;
  const input = await page.context().newCDPSession(page);
  const tabs = page.getByRole("tablist", { name: "Sheet tabs" }).getByRole("tab");
  const press = async (at: number, clickCount: number) =>
    mouse.click(...(await middleOf(tabs.nth(at))), { clickCount });
  await mouse.click(300, 400);
  await press(0, 2);
  await keyboard.type("H1");
  await press(1, 2);
  for (const text of ["n", "ni"])
    await input.send("Input.imeSetComposition", { text, selectionStart: 1, selectionEnd: 1 });
  await input.send("Input.insertText", { text: "年中" });
  await keyboard.press("Enter");
  await expect.poll(() => tabs.allTextContents()).toEqual(["H1", "年中", "草稿"]);

  // Renaming ends if the person presses Escape, or if they click another sheet's tab.
  await press(0, 2);
  await keyboard.type("no");
  await keyboard.press("Escape");
  await press(1, 2);
  await press(2, 1);
  await keyboard.type("5");
  await keyboard.press("Enter");

  await press(1, 1);
  await keyboard.type("=A1+");
  await press(2, 2);
  await keyboard.type("1");
  await keyboard.press("Enter");
  const saved = await save();
  expect(saved.file.sheets.map(({ name }) => name)).toEqual(["H1", "年中", "草稿"]);
  expect([undefined, "sheet-2", "sheet-3"].map((id) => cellsOf(saved, id))).toEqual([
    { A1: 11 },
    { A1: "=A1+1" },
    { A1: 5 },
  ]);
  expect(problems).toEqual([]);
  await close();
});

test("dragging a tab moves its sheet among the visible ones, and copies it with Ctrl", async () => {
  const bytes = smallWorkbook(["甲", "乙", "丙", "丁"].map((name) => ({ name })));
  const { page, save, untilOpen, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  const { keyboard, mouse } = page;
  const tabs = page.getByRole("tablist", { name: "Sheet tabs" }).getByRole("tab");
  async function drag(from: number, to: number, key?: string): Promise<void> {
    const [x, y] = await middleOf(tabs.nth(from));
    const [toX] = await middleOf(tabs.nth(to));
    await mouse.move(x, y);
    await mouse.down();
    if (key) await keyboard.down(key);
    await mouse.move(toX + Math.sign(toX - x) * 8, y, { steps: 3 });
    await mouse.up();
    if (key) await keyboard.up(key);
  }
  await tabs.nth(1).click({ button: "right" });
  await page.getByRole("menuitem", { name: "隐藏", exact: true }).click();
  await expect.poll(() => tabs.allTextContents()).toEqual(["甲", "丙", "丁"]);
  await drag(0, 1);
  await expect.poll(() => tabs.allTextContents()).toEqual(["丙", "甲", "丁"]);
  await drag(2, 0, process.platform === "darwin" ? "Alt" : "Control");
  await expect.poll(() => tabs.allTextContents()).toEqual(["丁 （副本）", "丙", "甲", "丁"]);
  const { file } = await save();
  expect(file.sheets.map(({ name }) => name)).toEqual(["乙", "丁 （副本）", "丙", "甲", "丁"]);
  await keyboard.press("ControlOrMeta+z");
  await expect.poll(() => tabs.allTextContents()).toEqual(["丙", "甲", "丁"]);
  expect(problems).toEqual([]);
  await close();
});

test("cells of other sheets can be clicked for a formula, and then again cells of its own sheet", async () => {
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({ bytes: QUARTERS, name: "季度.xlsx" });
  await untilOpen();
  const { keyboard } = page;
  const firstCell = () => page.mouse.click(90, 208);
  const byTab = (name: string) => page.getByRole("tab", { name, exact: true }).click();
  async function fromList(name: string) {
    await page.getByRole("button", { name: "所有工作表" }).click();
    await page.getByRole("menuitem", { name, exact: true }).click();
  }
  /** The cells of a sheet are drawn after its tab is selected. */
  async function shown(name: string) {
    await page.getByRole("tab", { name, exact: true, selected: true }).waitFor();
    const drawn = () => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done(true))));
    await page.evaluate(drawn);
  }
  for (const show of [byTab, fromList]) {
    await keyboard.press("ArrowRight");
    await keyboard.type("=SUM(");
    const other = show === byTab ? "二季度" : "草稿";
    await show(other);
    await shown(other);
    await firstCell();
    await keyboard.type(",");
    await show("一季度");
    await shown("一季度");
    await firstCell();
    await keyboard.press("F4");
    await keyboard.type(")");
    await keyboard.press("Tab");
  }
  // If a person only switches to another sheet, the keys go to its cells.
  await byTab("二季度");
  await keyboard.type("5");
  await keyboard.press("Enter");
  await keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  const saved = await openWorkbookBytes(host.saved[0] ?? new Uint8Array(), "季度.xlsx");
  expect(cellsOf(saved)).toEqual({ A1: 11, B1: "=SUM(二季度!A1,$A$1)", D1: "=SUM(草稿!A1,$A$1)" });
  expect(cellsOf(saved, "sheet-2")).toEqual({ A1: 5 });
  expect(problems).toEqual([]);
  await close();
});

test("the hint for a function's arguments doesn't cover the sheet tabs", async () => {
  const { page, untilOpen, goTo, close } = await openWorkbookPage({ bytes: QUARTERS, name: "季度.xlsx", height: 700 });
  await untilOpen();
  await goTo("B20");
  await page.keyboard.type("=SUMIFS(");
  await page.getByText("求和范围").first().waitFor();
  await page.getByRole("tablist", { name: "Sheet tabs" }).getByText("一季度").click();
  await page.getByRole("tablist", { name: "Sheet tabs" }).getByText("二季度").click();
  await close();
});

test("a range in a formula keeps its dollar signs when further ranges are selected", async () => {
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: QUARTERS,
    name: "季度.xlsx",
  });
  await untilOpen();
  const { keyboard, mouse } = page;
  const show = (name: string) => page.getByRole("tab", { name, exact: true }).click();
  /** Selects rows 4 and 5 of a column. */
  async function drag(column: number): Promise<void> {
    await mouse.move(78 + column * 64, 268);
    await mouse.down();
    await mouse.move(78 + column * 64, 288, { steps: 5 });
    await mouse.up();
  }
  await goTo("H1");
  await keyboard.type("=SUM(");
  await drag(3);
  await keyboard.press("F4");
  await keyboard.type(",");
  await drag(4);
  await keyboard.press("F4");
  await keyboard.press("F4");
  await keyboard.type(",");
  await drag(0);
  await keyboard.type(",");
  await show("二季度");
  await drag(1);
  await keyboard.press("F4");
  await keyboard.type(",");
  await drag(2);
  await keyboard.type(")");
  await keyboard.press("Enter");
  const inLine = "$D$4:$D$5,E$4:E$5,A4:A5,二季度!$B$4:$B$5,二季度!C4:C5";
  expect(cellsOf(await save()).H1).toBe(`=SUM(${inLine})`);

  // The other sheet's cell at the formula's own position can be selected like any other.
  await goTo("C5");
  await keyboard.type("=SUM(");
  await show("二季度");
  await drag(2);
  await keyboard.type(")");
  await keyboard.press("Enter");
  expect(cellsOf(await save()).C5).toBe("=SUM(二季度!C4:C5)");

  // After a formula for several cells, these are selected again, too.
  await goTo("J8:J9");
  await keyboard.type("=SUM(");
  await show("二季度");
  await drag(2);
  await keyboard.type(")");
  await keyboard.press("ControlOrMeta+Enter");
  expect(cellsOf(await save())).toMatchObject({ J8: "=SUM(二季度!C4:C5)", J9: "=SUM(二季度!C5:C6)" });
  await page.getByRole("tab", { name: "一季度", exact: true, selected: true }).waitFor();

  // If the formula is edited again, a range can be added on its own sheet.
  await goTo("H1");
  await keyboard.press("F2");
  await keyboard.press("ArrowLeft");
  await keyboard.type(",");
  await drag(5);
  await keyboard.press("Enter");
  expect(cellsOf(await save()).H1).toBe(`=SUM(${inLine},F4:F5)`);
  expect(problems).toEqual([]);
  await close();
});

test("a click on a HYPERLINK formula leads to its sheet, and a long click selects the cell", async () => {
  const formula = `<f>HYPERLINK("#'"&amp;B1&amp;"'!C3",B1)</f>`;
  const rows = `<row r="1"><c r="A1" t="str">${formula}<v>6月</v></c><c r="B1" t="str"><v>6月</v></c></row>`;
  const { page, untilOpen, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ name: "目录", rows }, { name: "6月" }]),
    name: "a.xlsx",
  });
  await untilOpen();
  const sheet = await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  const [x, y] = [(sheet?.x ?? 0) + 70, (sheet?.y ?? 0) + 30];
  await page.mouse.move(x, y);
  await page.getByTitle("单击可打开链接").waitFor();
  const place = page.getByRole("textbox", { name: "名称框" });

  // A long click selects the cell. In a formula, it inserts a reference.
  await page.mouse.click(x, y + 60);
  await expect.poll(() => place.inputValue()).toBe("A4");
  await page.mouse.click(x, y, { delay: 700 });
  await expect.poll(() => place.inputValue()).toBe("A1");
  await page.mouse.click(x, y + 60);
  await page.keyboard.type("=");
  await page.mouse.click(x, y);
  await page.keyboard.press("Enter");
  await expect.poll(() => place.inputValue()).toBe("A5");

  // The second click of a double click doesn't affect the cell to which the link leads.
  await page.mouse.dblclick(x, y);
  await expect.poll(() => place.inputValue()).toBe("C3");
  await page.keyboard.type("7");
  await page.keyboard.press("Enter");
  await expect.poll(() => place.inputValue()).toBe("C4");
  expect(problems).toEqual([]);
  await close();
});
