/** Tests with long lists, which the page processes in slices. The page's host runs in this process. */
import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { openHalfRead } from "../../renderer/workbook/testing/half-read.ts";
import { gridHasKeyboard, openWorkbookPage, type WorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { mainXml, smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

const ROWS = 15_000;

/** The column's numbers, each of which occurs once, in a mixed order. A text belongs to each. */
const numberAt = (row: number) => (row * 7919) % ROWS;
const list = () =>
  smallWorkbook([
    {
      rows: Array.from({ length: ROWS }, (_, row) => {
        const number = numberAt(row);
        return `<row r="${row + 1}"><c r="A${row + 1}"><v>${number}</v></c><c r="B${row + 1}" t="str"><v>n${number}</v></c></row>`;
      }).join(""),
    },
  ]);

async function openList(): Promise<WorkbookPage> {
  const opened = await openWorkbookPage({ bytes: list(), name: "长表.xlsx" });
  await opened.page.waitForFunction(() => performance.getEntriesByName("workbook loaded").length > 0);
  await gridHasKeyboard(opened.page);
  return opened;
}

async function goTo({ page }: WorkbookPage, address: string): Promise<void> {
  const nameBox = page.getByRole("textbox", { name: /名称框/ });
  await nameBox.fill(address);
  await nameBox.press("Enter");
}

async function savedCells({ page, host }: WorkbookPage, ...cells: (readonly [row: number, column: number])[]) {
  const before = host.saved.length;
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(before + 1);
  const saved = await openWorkbookBytes(host.saved.at(-1)!, "a.xlsx");
  return cells.map(([row, column]) => {
    const range = { startRow: row, endRow: row, startColumn: column, endColumn: column };
    return saved.readRange({ sheetId: "sheet-1", range }).cells[0]?.value;
  });
}

const undoButton = ({ page }: WorkbookPage) => page.getByRole("button", { name: /^撤消/ });
const atRest = ({ page }: WorkbookPage) => page.getByRole("progressbar").waitFor({ state: "detached" });

/** A text with three columns, as another program copies it. */
const textOf = (rows: number) => Array.from({ length: rows }, (_, row) => `${row}\t1,234.50\t2024/3/1`).join("\n");

const LONG = 150_000;

/** Pastes a long list. Resolves when the paste has begun and its progress bar is visible. */
async function pasteLongList(opened: WorkbookPage, cell: string): Promise<Locator> {
  const { page, host } = opened;
  host.clipboard = { text: textOf(LONG) };
  await goTo(opened, cell);
  await page.keyboard.press("ControlOrMeta+v");
  const progress = page.getByRole("progressbar", { name: "正在粘贴" });
  await progress.waitFor();
  return progress;
}

/** Keeps long work from its second slice until the returned function is called. Fast computers would soon be done. */
async function holdLongWork({ page }: WorkbookPage): Promise<() => Promise<void>> {
  // Each slice waits for a message over a channel of its own. Channels that exist already aren't affected.
  const held = await page.evaluateHandle(() => {
    const Channel = window.MessageChannel;
    const messages: (() => void)[] = [];
    window.MessageChannel = class extends Channel {
      constructor() {
        super();
        const post = this.port2.postMessage.bind(this.port2);
        this.port2.postMessage = (message: unknown) => void messages.push(() => post(message));
      }
    };
    return {
      release() {
        window.MessageChannel = Channel;
        for (const send of messages) send();
      },
    };
  });
  return () => held.evaluate(({ release }) => release());
}

test("a long list can be copied, pasted and sorted, and the sort can be undone", async () => {
  const opened = await openList();
  const { page, host, problems } = opened;
  await goTo(opened, `A1:B${ROWS}`);
  await page.keyboard.press("ControlOrMeta+c");
  await expect.poll(() => host.clipboard.text?.split("\n").length).toBe(ROWS);
  await goTo(opened, "D1");
  await page.keyboard.press("ControlOrMeta+v");
  await page.getByText(`计数: ${(2 * ROWS).toLocaleString("en-US")}`).waitFor();
  expect(await savedCells(opened, [0, 3], [ROWS - 1, 3], [ROWS - 1, 4])).toEqual([
    0,
    numberAt(ROWS - 1),
    `n${numberAt(ROWS - 1)}`,
  ]);
  await goTo(opened, "G1");
  await page.keyboard.type("=A2");
  await page.keyboard.press("Enter");
  await goTo(opened, "A1");
  await page.getByRole("tab", { name: "数据", exact: true }).click();
  await page.getByRole("button", { name: /^降序/ }).first().click();
  await atRest(opened);
  const [first, last] = [ROWS - 1, 0];
  expect(await savedCells(opened, [0, 0], [0, 1], [ROWS - 1, 0], [0, 6])).toEqual([
    first,
    `n${first}`,
    last,
    first - 1,
  ]);
  await undoButton(opened).click();
  await atRest(opened);
  const after = [7919, "n7919", numberAt(ROWS - 1), 7919];
  expect(await savedCells(opened, [1, 0], [1, 1], [ROWS - 1, 0], [0, 6])).toEqual(after);
  expect(problems).toEqual([]);
  await opened.close();
});

/**
 * Rows with formulas that refer to their own row, to others, to a fixed cell and to the other sheet. Some result in
 * errors.
 */
function rowsWithFormulas(count: number, other: string): string {
  const few = 30;
  return Array.from({ length: count }, (_, at) => {
    const row = at + 1;
    const key = at < few ? (at * 7 + 3) % few : few + ((at * 7919) % (count - few));
    const formulas = [
      `A${row}*2`,
      `$A$1+A${row}`,
      `A${Math.max(1, at)}+1`,
      `${other}!A${row}`,
      `SUM(A$1:$A${row})`,
      at % 3 ? `1/0` : `IF(A${row}&gt;5,"a ""b"" A1",0)`,
    ].map((formula, column) => `<c r="${"BCDEFG"[column]}${row}"><f>${formula}</f></c>`);
    const group = at === 0 ? `<f t="shared" si="0" ref="H1:H${count}">A1*3</f>` : `<f t="shared" si="0"/>`;
    return `<row r="${row}"><c r="A${row}"><v>${key}</v></c>${formulas.join("")}<c r="H${row}">${group}</c></row>`;
  }).join("");
}

test("sorting a long list adjusts its formulas as sorting a short one does", async () => {
  const bytes = smallWorkbook([
    { name: "long", rows: rowsWithFormulas(4000, "data") },
    { name: "short", rows: rowsWithFormulas(30, "data") },
    { name: "data", rows: '<row r="1"><c r="A1"><v>5</v></c></row><row r="9"><c r="A9"><v>7</v></c></row>' },
  ]);
  const opened = await openWorkbookPage({ bytes, name: "公式.xlsx" });
  const { page, host, problems } = opened;
  await page.waitForFunction(() => performance.getEntriesByName("workbook loaded").length > 0);
  await gridHasKeyboard(page);
  const range = { startRow: 0, endRow: 29, startColumn: 0, endColumn: 7 };
  const cellsOf = async (sheetId: string, file: Uint8Array) =>
    (await openWorkbookBytes(file, "a.xlsx")).readRange({ sheetId, range }).cells;
  async function saved() {
    const before = host.saved.length;
    await page.keyboard.press("ControlOrMeta+s");
    await expect.poll(() => host.saved.length).toBe(before + 1);
    return host.saved.at(-1)!;
  }
  await page.getByRole("tab", { name: "数据", exact: true }).click();
  for (const address of ["long!A1", "short!A1"]) {
    await goTo(opened, address);
    await page.getByRole("button", { name: /^升序/ }).first().click();
    await atRest(opened);
  }
  for (const address of ["short!H1:H30", "long!H1:H30"]) {
    await goTo(opened, address);
    await page.getByText("求和: 1,305").waitFor();
  }
  const sorted = await saved();
  expect(await cellsOf("sheet-1", sorted)).toEqual(await cellsOf("sheet-2", sorted));
  for (let step = 0; step < 2; step++) {
    await undoButton(opened).click();
    await atRest(opened);
  }
  const back = await saved();
  const contents = async (sheetId: string, file: Uint8Array) =>
    (await cellsOf(sheetId, file)).map(({ formula, value }) => formula ?? value);
  for (const sheetId of ["sheet-1", "sheet-2"])
    expect(await contents(sheetId, back)).toEqual(await contents(sheetId, bytes));
  expect(problems).toEqual([]);
  await opened.close();
});

test("a formula that was filled down a long list is adjusted when cells are inserted, and both can be undone", async () => {
  const opened = await openList();
  const { page, problems } = opened;
  await goTo(opened, "D1");
  await page.keyboard.type("=A1*2");
  await page.keyboard.press("Enter");
  await goTo(opened, `D1:D${ROWS}`);
  await page.keyboard.press("ControlOrMeta+d");
  await page.getByText(`计数: ${ROWS.toLocaleString("en-US")}`).waitFor();
  await atRest(opened);
  await goTo(opened, "A3");
  await page.keyboard.press("ControlOrMeta+Shift+Equal");
  await page.getByRole("radio", { name: "活动单元格下移" }).click();
  await page.getByRole("button", { name: "确定" }).click();
  await atRest(opened);
  const last = 2 * numberAt(ROWS - 1);
  await expect
    .poll(() => savedCells(opened, [1, 3], [ROWS - 1, 3], [ROWS, 0]))
    .toEqual([2 * numberAt(1), last, last / 2]);
  await undoButton(opened).click();
  await atRest(opened);
  await undoButton(opened).click();
  await atRest(opened);
  expect(await savedCells(opened, [0, 3], [1, 3], [2, 0])).toEqual([0, undefined, numberAt(2)]);
  await goTo(opened, "D1");
  await page.keyboard.press("ControlOrMeta+c");
  await goTo(opened, `E2:F${ROWS}`);
  await page.keyboard.press("ControlOrMeta+v");
  await page.getByText(`计数: ${(2 * (ROWS - 1)).toLocaleString("en-US")}`).waitFor();
  await atRest(opened);
  // Column B contains texts, so the calculation fails.
  await expect.poll(() => savedCells(opened, [1, 4], [ROWS - 1, 5])).toEqual(["#VALUE!", 0]);
  expect(problems).toEqual([]);
  await opened.close();
});

test("a long paste that is cancelled changes nothing", async () => {
  const opened = await openList();
  const { page, host, problems } = opened;
  const goOn = await holdLongWork(opened);
  await pasteLongList(opened, "D2");
  await page.getByRole("button", { name: "取消" }).click();
  await goOn();
  await atRest(opened);
  await page.getByText("有未保存的更改").waitFor({ state: "detached" });
  await expect.poll(() => undoButton(opened).isDisabled()).toBe(true);
  host.clipboard = { text: textOf(12_000) };
  await page.keyboard.press("ControlOrMeta+v");
  await page.getByText("计数: 36,000").waitFor();
  expect(await savedCells(opened, [12_000, 3], [12_000, 4], [12_000, 5], [12_001, 3])).toEqual([
    11_999,
    1234.5,
    45_352,
    undefined,
  ]);
  expect(problems).toEqual([]);
  await opened.close();
});

test("a save during a long paste waits for it, and includes all of it", async () => {
  const opened = await openList();
  const { page, host, problems } = opened;
  await pasteLongList(opened, "D1");
  expect(await savedCells(opened, [0, 3], [LONG - 1, 3], [LONG - 1, 5])).toEqual([0, LONG - 1, 45_352]);
  // Here, the paste begins while the workbook is being saved.
  await page.getByText("有未保存的更改").waitFor({ state: "detached" });
  await goTo(opened, "A1");
  await page.keyboard.type("7");
  await page.keyboard.press("Enter");
  await page.keyboard.press("ControlOrMeta+s");
  await goTo(opened, "H1");
  await page.keyboard.press("ControlOrMeta+v");
  await expect.poll(() => host.saved.length).toBe(2);
  const saved = await openWorkbookBytes(host.saved[1]!, "a.xlsx");
  const isThere = [0, LONG - 1].map((row) => {
    const range = { startRow: row, endRow: row, startColumn: 7, endColumn: 7 };
    return saved.readRange({ sheetId: "sheet-1", range }).cells.length > 0;
  });
  expect(isThere[0]).toBe(isThere[1]);
  expect(problems).toEqual([]);
  await opened.close();
});

test("keys and clicks in the sheet during a long paste are handled after it, in their order", async () => {
  const opened = await openList();
  const { page, problems } = opened;
  const progress = await pasteLongList(opened, "D1");
  await page.keyboard.type("first");
  await page.keyboard.press("Enter");
  const { x = 0, y = 0 } = (await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox()) ?? {};
  await page.mouse.click(x + 260, y + 150);
  await page.mouse.click(x + 60, y + 50);
  let typed = "n";
  await page.keyboard.type(typed);
  while (await progress.isVisible()) {
    await page.keyboard.press("5");
    typed += "5";
  }
  await page.keyboard.type("end");
  await page.keyboard.press("Enter");
  const cells = await savedCells(opened, [0, 3], [1, 3], [1, 0], [2, 0], [LONG - 1, 3]);
  expect(cells).toEqual(["first", 1, `${typed}end`, numberAt(2), LONG - 1]);
  expect(problems).toEqual([]);
  await opened.close();
});

test("text that was typed during a long paste is entered completely, even if a message appears", async () => {
  const opened = await openList();
  const { page, problems } = opened;
  await page.getByRole("tab", { name: "公式", exact: true }).click();
  const { x = 0, y = 0 } = (await page.getByRole("button", { name: /^开始计算/ }).boundingBox()) ?? {};
  await pasteLongList(opened, "D1");
  await page.mouse.click(x + 5, y + 5);
  for (const text of ["first", "second"]) {
    await page.keyboard.type(text);
    await page.keyboard.press("Enter");
  }
  await page.getByText("已重新计算").first().waitFor();
  await gridHasKeyboard(page);
  expect(await savedCells(opened, [0, 3], [1, 3], [2, 3])).toEqual(["first", "second", 2]);
  expect(problems).toEqual([]);
  await opened.close();
});

test("clicks on tabs, buttons and fields during a long paste are handled after it, in their order", async () => {
  const opened = await openList();
  const { page, host, problems } = opened;
  const { keyboard } = page;
  // Clicks without waiting for the page's response, as Playwright's own function would.
  const press = async (control: Locator) => {
    const { x = 0, y = 0, width = 0, height = 0 } = (await control.boundingBox()) ?? {};
    await page.mouse.click(x + width / 2, y + height / 2);
  };
  await pasteLongList(opened, "D1");
  await press(page.getByRole("button", { name: "新建工作表" }));
  host.clipboard = { text: "short" };
  await keyboard.press("ControlOrMeta+v");
  await press(page.getByRole("textbox", { name: /名称框/ }));
  await keyboard.type("B3");
  await keyboard.press("Enter");
  await press(page.getByRole("button", { name: /^加粗/ }));
  await keyboard.type("last");
  await keyboard.press("Enter");
  await keyboard.press("ControlOrMeta+f");
  await keyboard.type("for the dialog");
  await keyboard.press("Enter");
  await page.getByRole("dialog", { name: /查找/ }).waitFor();
  await keyboard.press("Escape");
  const saved = await opened.save();
  const range = { startRow: 0, startColumn: 0, endRow: 9, endColumn: 9 };
  const { cells } = saved.readRange({ sheetId: saved.file.sheets[1]?.id ?? "", range });
  expect(cells.map(({ row, column, value }) => [row, column, value])).toEqual([
    [0, 0, "short"],
    [2, 1, "last"],
  ]);
  expect(saved.file.styles[cells[1]?.styleIndex ?? 0]).toMatchObject({ bold: true });
  expect(problems).toEqual([]);
  await opened.close();
});

test("text that was typed into a field during a long paste comes before later text", async () => {
  const opened = await openList();
  const { page, problems } = opened;
  const nameBox = page.getByRole("textbox", { name: /名称框/ });
  const { x = 0, y = 0 } = (await nameBox.boundingBox()) ?? {};
  // The next keys are pressed as soon as the field has the focus.
  await nameBox.evaluate((field) =>
    field.addEventListener("focus", () => {
      if (document.querySelector("[data-waiting]")) setTimeout(() => document.execCommand("insertText", false, "10"));
    }),
  );
  const goOn = await holdLongWork(opened);
  await pasteLongList(opened, "D1");
  await page.mouse.click(x + 10, y + 10);
  await page.keyboard.press("ControlOrMeta+a");
  await page.keyboard.type("A");
  await goOn();
  await expect.poll(() => nameBox.inputValue()).toHaveLength(3);
  expect(await nameBox.inputValue()).toBe("A10");
  expect(problems).toEqual([]);
  await opened.close();
});

test("loading the rest of a workbook can be stopped, and its cells can still be copied", async () => {
  const opened = await openHalfRead(list());
  const { page, host, problems, readOn } = opened;
  await page.getByRole("progressbar", { name: "正在读取其余内容" }).waitFor();
  await page.getByRole("button", { name: "停止" }).click();
  readOn();
  await page.getByText("已停止读取").first().waitFor();
  await atRest(opened);
  await goTo(opened, `A${ROWS}`);
  await page.keyboard.press("ControlOrMeta+c");
  await expect.poll(() => host.clipboard.text).toBe(String(numberAt(ROWS - 1)));
  expect(problems).toEqual([]);
  await opened.close();
});

test("a long list that is copied into another workbook keeps its values, formats and merged cells", async () => {
  const count = 8000;
  const rows = Array.from({ length: count }, (_, at) => {
    const [row, number] = [at + 1, at === 1 ? "" : `<v>${at + 0.123456}</v>`];
    const date = `<c r="B${row}" s="2"><v>45000</v></c>`;
    const rich = `<c r="B${row}" t="inlineStr"><is><r><rPr><b/></rPr><t>粗</t></r><r><t>细</t></r></is></c>`;
    return `<row r="${row}"><c r="A${row}" s="1">${number}</c>${at === 1 ? rich : date}<c r="C${row}"><f>A${row}*2</f></c></row>`;
  }).join("");
  const styles = mainXml(
    "styleSheet",
    `<fonts count="2"><font><sz val="11"/><name val="Arial"/></font><font><b/><sz val="11"/><name val="Arial"/></font></fonts>
    <fills count="1"><fill/></fills><borders count="1"><border/></borders><cellStyleXfs count="1"><xf/></cellStyleXfs>
    <cellXfs count="3"><xf/><xf numFmtId="1" fontId="1" applyNumberFormat="1" applyFont="1"/><xf numFmtId="14" applyNumberFormat="1"/></cellXfs>`,
  );
  const source = await openWorkbookPage({
    bytes: smallWorkbook([{ rows, after: '<mergeCells count="1"><mergeCell ref="A1:A2"/></mergeCells>' }], {
      parts: [{ kind: "styles", path: "xl/styles.xml", content: styles }],
    }),
    name: "来源.xlsx",
  });
  await source.page.waitForFunction(() => performance.getEntriesByName("workbook loaded").length > 0);
  await gridHasKeyboard(source.page);
  await goTo(source, `C1:C${count}`);
  await source.page.getByText(`计数: ${count.toLocaleString("en-US")}`).waitFor();
  await goTo(source, `A1:C${count}`);
  await source.page.keyboard.press("ControlOrMeta+c");
  await expect.poll(() => source.host.clipboard.text?.split("\n").length).toBe(count);
  // In this workbook, dates are counted from 1904.
  const bytes = smallWorkbook([{}], { before: '<workbookPr date1904="1"/>' });
  const target = await openWorkbookPage({ bytes, name: "目标.xlsx" });
  await target.untilOpen();
  target.host.clipboard = source.host.clipboard;
  await goTo(target, "B3");
  await target.page.keyboard.press("ControlOrMeta+v");
  await target.page.getByText(`计数: ${(3 * count - 1).toLocaleString("en-US")}`).waitFor();
  expect(await savedCells(target, [2, 1], [4, 1], [count + 1, 2], [count + 1, 3])).toEqual([
    0.123456,
    2.123456,
    45_000 - 1462,
    2 * (count - 1) + 0.246912,
  ]);
  const saved = await openWorkbookBytes(target.host.saved.at(-1)!, "a.xlsx");
  const first = saved.readRange({
    sheetId: "sheet-1",
    range: { startRow: 2, endRow: 3, startColumn: 1, endColumn: 1 },
  });
  expect(first.merges).toEqual([{ startRow: 2, endRow: 3, startColumn: 1, endColumn: 1 }]);
  const second = saved.readRange({
    sheetId: "sheet-1",
    range: { startRow: 3, endRow: 3, startColumn: 2, endColumn: 2 },
  });
  expect(second.cells[0]?.rich).toMatchObject([
    { text: "粗", bold: true },
    { text: "细", bold: false },
  ]);
  expect(saved.file.styles[first.cells[0]?.styleIndex ?? 0]).toMatchObject({ bold: true, numberFormat: "0" });
  expect([...source.problems, ...target.problems]).toEqual([]);
  await source.close();
  await target.close();
});
