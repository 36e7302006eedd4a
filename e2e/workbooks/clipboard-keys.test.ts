import { expect, test } from "vitest";
import { openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { cellAddress } from "../../shared/workbook/index.ts";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { cellsOf, windowOf } from "../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

const STYLES = `<numFmts><numFmt numFmtId="200" formatCode="#,##0.00_);(#,##0.00)"/></numFmts><fonts><font/></fonts>
  <cellXfs><xf/><xf numFmtId="200" applyNumberFormat="1"/></cellXfs>`;
const ROWS = `<row r="1"><c r="A1" s="1"><v>-21341.987</v></c></row><row r="2"><c r="A2" t="str"><v>0012</v></c></row>
  <row r="3"><c r="A3" s="1"><f>A1*2</f><v>-42683.974</v></c></row>`;
const COPIED = { A1: -21341.987, A2: "0012", A3: "=A1*2" };

async function open(before = "", rows = ROWS) {
  const parts = [{ kind: "styles", path: "xl/styles.xml", content: mainXml("styleSheet", STYLES) }];
  const bytes = smallWorkbook([{ before, rows }], { parts });
  const book = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await book.untilOpen();
  /** Reads the saved workbook. A paste is finished a moment after its keys, and until then there is nothing to save. */
  async function saved() {
    await book.page.keyboard.press("ControlOrMeta+s");
    return openWorkbookBytes(book.host.saved.at(-1) ?? bytes, "a.xlsx");
  }
  return { ...book, saved, cells: async () => cellsOf(await saved()) };
}

test("all clipboard keys copy the values of cells, and not their rounded texts", async () => {
  const book = await open();
  const { keyboard } = book.page;
  await book.goTo("A1:A3");
  await keyboard.press("ControlOrMeta+c");
  await book.goTo("C1");
  await keyboard.press("ControlOrMeta+Shift+v");
  await book.goTo("D1,F2");
  await keyboard.press("ControlOrMeta+Shift+v");
  await book.goTo("G1");
  await keyboard.press("ControlOrMeta+Alt+v");
  await book.page.getByRole("menuitem", { name: "粘贴数值" }).click();
  await book.goTo("H1");
  await keyboard.press("Shift+Insert");
  const values = (column: string, row = 1) => ({
    [`${column}${row}`]: -21341.987,
    [`${column}${row + 1}`]: "0012",
    [`${column}${row + 2}`]: -42683.974,
  });
  const pasted = { ...COPIED, ...values("C"), ...values("D"), ...values("F", 2), ...values("G") };
  await expect.poll(book.cells).toEqual({ ...pasted, H1: -21341.987, H2: "0012", H3: "=H1*2" });
  await book.goTo("C1");
  await keyboard.press("Shift+Delete");
  await book.goTo("J1");
  await keyboard.press("Shift+Insert");
  await expect.poll(book.cells).toMatchObject({ J1: -21341.987, C2: "0012" });
  expect(await book.cells()).not.toHaveProperty("C1");
  expect(book.problems).toEqual([]);
  await book.close();
});

test("copying and pasting from the browser's menu has the same results as the keys", async () => {
  const book = await open();
  /**
   * Pastes as from the system's menu. If the text is to match its surroundings, the clipboard only contains plain text
   * then.
   */
  const fromMenu = (event: string, types: readonly string[]) =>
    book.frame.evaluate(
      ([name, given]) => {
        const clipboardData = new DataTransfer();
        for (const type of given) clipboardData.setData(type, "(21,341.99)");
        document.activeElement?.dispatchEvent(
          new ClipboardEvent(name, { clipboardData, bubbles: true, cancelable: true }),
        );
      },
      [event, types] as const,
    );
  await book.goTo("A1:A3");
  await fromMenu("copy", []);
  await book.goTo("C1");
  await fromMenu("paste", ["text/plain"]);
  await book.goTo("D1");
  await fromMenu("paste", ["text/plain", "text/html"]);
  const pasted = { ...COPIED, C1: -21341.987, C2: "0012", C3: -42683.974, D1: -21341.987, D2: "0012", D3: "=D1*2" };
  await expect.poll(book.cells).toEqual(pasted);

  book.host.clipboard = { text: "2026/3/1\t(500)\n张三\t12" };
  await book.goTo("F1");
  await book.page.keyboard.press("ControlOrMeta+Shift+v");
  const typed = { F1: 46082, G1: -500, F2: "张三", G2: 12 };
  await expect.poll(book.cells).toEqual({ ...pasted, ...typed });
  const saved = await book.saved();
  const date = windowOf(saved).cells.find(({ row, column }) => row === 0 && column === 5);
  expect(saved.file.styles[date?.styleIndex ?? 0]?.numberFormat).toMatch(/^y+.m+.d+/);
  expect(book.problems).toEqual([]);
  await book.close();
});

test("text and tables from other programs get the values that they would get if they were typed", async () => {
  const book = await open();
  const { keyboard } = book.page;
  const TEXTS = ["28.3%", "1,234.57", "2026.3.5", "2026/3/5 14:30", "Feb-27"];
  await book.goTo("B1");
  for (const text of TEXTS) {
    await keyboard.insertText(text);
    await keyboard.press("Enter");
  }
  const column = async (name: string) => {
    const cells = await book.cells();
    return TEXTS.map((_, at) => cells[`${name}${at + 1}`]);
  };
  const sheet = `td {mso-number-format:General;} .share {mso-number-format:"0\\.0%";} .text {mso-number-format:"\\@";}
    .day {mso-number-format:"yyyy\\.m\\.d";}`;
  const table = (rows: readonly string[]) => `<style>${sheet}</style><table><tr>${rows.join("</tr><tr>")}</tr></table>`;
  const pasted: Readonly<Record<string, typeof book.host.clipboard>> = {
    C1: { text: TEXTS.join("\n"), html: table(TEXTS.map((text) => `<td>${text}</td>`)) },
    D1: { text: "2026.3.5" },
    E1: {
      text: "as shown",
      html: table([
        "<td class=text rowspan=2>007</td><td class=share>28.3%</td>",
        "<td class=day>2026.3.5</td>",
        "<td class=text><font color=red>3</font>-1</td><td class=text>5.7%</td>",
      ]),
    },
    // This cell contains a date.
    F2: { text: "as shown", html: table(["<td>2026.3.6</td>"]) },
  };
  for (const [cell, content] of Object.entries(pasted)) {
    await book.goTo(cell);
    book.host.clipboard = content;
    await keyboard.press("ControlOrMeta+v");
    await expect.poll(book.cells).toHaveProperty(cell);
  }
  const others = { D1: "2026.3.5", E1: "007", F1: 0.283, F2: 46087, E3: "3-1", F3: "5.7%" };
  await expect.poll(book.cells).toMatchObject(others);
  const typed = await column("B");
  expect(typed.slice(0, 3)).toEqual([0.283, 1234.57, "2026.3.5"]);
  expect(await column("C")).toEqual(typed);
  expect(book.problems).toEqual([]);
  await book.close();
});

test("each line of a text from a web page is pasted into a cell of its own", async () => {
  const book = await open();
  const texts = ["91", "缺考", "", "76"];
  const marks = (tag: string) => texts.map((text) => `<${tag}>${text || "<br>"}</${tag}>`).join("");
  const lines = texts.join("\n");
  const pages = {
    C1: { text: texts.join("\n\n"), html: marks("p") },
    D1: { text: lines, html: `<div>${marks("div")}</div>` },
    E1: { text: lines, html: `<span style="white-space: pre-wrap">${lines}</span>` },
    F1: { text: "One  line\n", html: "<p>One <b>line</b></p>" },
  };
  for (const [cell, clipboard] of Object.entries(pages)) {
    await book.goTo(cell);
    book.host.clipboard = clipboard;
    await book.page.keyboard.press("ControlOrMeta+v");
    await expect.poll(book.cells).toHaveProperty(cell);
  }
  const column = (name: string) => ({ [`${name}1`]: 91, [`${name}2`]: "缺考", [`${name}4`]: 76 });
  const pasted = { ...column("C"), ...column("D"), ...column("E"), F1: "One line" };
  await expect.poll(book.cells).toEqual({ ...COPIED, ...pasted });
  expect(book.problems).toEqual([]);
  await book.close();
});

test("pasted numbers replace formulas, whatever their format", async () => {
  const book = await open();
  const { keyboard } = book.page;
  const TEXTS = ["1,250.50", "12.5%", "¥300", "2026-12-01", "3000"];
  await book.goTo("B1:F2");
  await keyboard.insertText("=1+1");
  await keyboard.press("ControlOrMeta+Enter");
  await expect.poll(book.cells).toMatchObject({ F2: "=1+1" });
  const ways = { B1: { text: `${TEXTS.join("\t")}\n` }, B2: { html: `<table><tr><td>${TEXTS.join("<td>")}</table>` } };
  for (const [cell, clipboard] of Object.entries(ways)) {
    await book.goTo(cell);
    book.host.clipboard = { text: TEXTS.join("\t"), ...clipboard };
    await keyboard.press("ControlOrMeta+v");
  }
  const row = (at: number) => ({
    [`B${at}`]: 1250.5,
    [`C${at}`]: 0.125,
    [`D${at}`]: 300,
    [`E${at}`]: 46357,
    [`F${at}`]: 3000,
  });
  await expect.poll(book.cells).toMatchObject({ ...row(1), ...row(2) });
  expect(book.problems).toEqual([]);
  await book.close();
});

test("pasting a copied row clears the cells in its place, and adds no cells beyond the row's own", async () => {
  const book = await open();
  const { keyboard } = book.page;
  await book.goTo("B5");
  await keyboard.insertText("gone");
  await keyboard.press("Enter");
  await book.goTo("1:1");
  await keyboard.press("ControlOrMeta+c");
  await book.goTo("A5");
  await keyboard.press("ControlOrMeta+v");
  await expect.poll(book.cells).toMatchObject({ A5: COPIED.A1, B5: null });
  const columns = windowOf(await book.saved()).cells.map(({ column }) => column);
  expect(Math.max(...columns)).toBe(1);
  expect(book.problems).toEqual([]);
  await book.close();
});

test("copied columns keep their widths, in the same workbook and in another one", async () => {
  const column = (at: number, width: number) => `<col min="${at}" max="${at}" width="${width}" customWidth="1"/>`;
  const from = await open(`<cols>${column(1, 30)}${column(2, 5)}</cols>`);
  const to = await open("", "");
  const paste = async (book: typeof from, cell: string) => {
    await book.goTo(cell);
    await book.page.keyboard.press("ControlOrMeta+v");
  };
  const widths = async (book: typeof from) => {
    const [sheet] = (await book.saved()).file.sheets;
    return sheet?.columnWidths.map(({ startColumn, width }) => [startColumn, width]);
  };
  const own = [
    [0, 30],
    [1, 5],
  ];
  // The second copy has so many cells that it is transferred in another way.
  for (const [columns, there, elsewhere] of [
    ["A:B", 3, 1],
    ["A:U", 30, 40],
  ] as const) {
    await from.goTo(columns);
    await from.page.keyboard.press("ControlOrMeta+c");
    await paste(from, cellAddress(0, there));
    const pasted = (first: number) => [
      [first, 30],
      [first + 1, 5],
    ];
    await expect.poll(() => widths(from)).toEqual(expect.arrayContaining([...own, ...pasted(there)]));
    to.host.clipboard = from.host.clipboard;
    await paste(to, cellAddress(0, elsewhere));
    await expect.poll(() => widths(to)).toEqual(expect.arrayContaining(pasted(elsewhere)));
    for (const book of [from, to]) await book.page.keyboard.press("ControlOrMeta+z");
    await expect.poll(() => widths(from)).not.toContainEqual([there, 30]);
    await expect.poll(() => widths(to)).not.toContainEqual([elsewhere, 30]);
  }
  // If only cells are copied, the column widths don't change.
  await from.goTo("A1:B3");
  await from.page.keyboard.press("ControlOrMeta+c");
  await paste(from, "D1");
  await expect.poll(from.cells).toMatchObject({ D2: "0012" });
  expect(await widths(from)).not.toContainEqual([3, 30]);
  expect([...from.problems, ...to.problems]).toEqual([]);
  await Promise.all([from.close(), to.close()]);
});

test("copied rows keep their custom heights, in the same workbook and in another one", async () => {
  const from = await open("", '<row r="2" ht="30" customHeight="1"><c r="A2"><v>2</v></c></row>');
  const to = await open("", "");
  const heights = async (book: typeof from) => {
    const saved = await book.saved();
    const range = { startRow: 0, endRow: 20, startColumn: 0, endColumn: 0 };
    const { rows } = saved.readRange({ sheetId: saved.file.sheets[0]?.id ?? "", range });
    return rows.flatMap(({ row, height, customHeight }) => (customHeight ? [[row, height]] : []));
  };
  // The second copy has so many cells that it is transferred in another way.
  for (const [rows, there, elsewhere] of [
    ["2:3", 5, 7],
    ["2:1000", 9, 11],
  ] as const) {
    await from.goTo(rows);
    await from.page.keyboard.press("ControlOrMeta+c");
    await from.goTo(cellAddress(there, 0));
    await from.page.keyboard.press("ControlOrMeta+v");
    await expect.poll(() => heights(from)).toContainEqual([there, 30]);
    to.host.clipboard = from.host.clipboard;
    await to.goTo(cellAddress(elsewhere, 0));
    await to.page.keyboard.press("ControlOrMeta+v");
    await expect.poll(() => heights(to)).toContainEqual([elsewhere, 30]);
  }
  expect([...from.problems, ...to.problems]).toEqual([]);
  await Promise.all([from.close(), to.close()]);
});

test("a merged title that is copied to another workbook keeps its own font, and not that of the cells under it", async () => {
  const styles = `<fonts><font/><font><b/><sz val="18"/><name val="SimHei"/></font></fonts>
    <cellXfs><xf/><xf fontId="1" applyFont="1"/><xf fontId="0" applyFont="1"/></cellXfs>`;
  const rows = `<row r="1"><c r="A1" s="1" t="str"><v>3月</v></c><c r="B1" s="2"/></row>`;
  const bytes = smallWorkbook([{ rows, after: '<mergeCells><mergeCell ref="A1:B1"/></mergeCells>' }], {
    parts: [{ kind: "styles", path: "xl/styles.xml", content: mainXml("styleSheet", styles) }],
  });
  const from = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await from.untilOpen();
  await from.goTo("A1");
  await from.page.keyboard.press("ControlOrMeta+c");
  const to = await open("", "");
  to.host.clipboard = from.host.clipboard;
  await to.goTo("C2");
  await to.page.keyboard.press("ControlOrMeta+v");
  await expect.poll(to.cells).toMatchObject({ C2: "3月" });
  const saved = await to.saved();
  const title = windowOf(saved).cells.find(({ value }) => value === "3月");
  expect(saved.file.styles[title?.styleIndex ?? 0]).toMatchObject({ fontFamily: "SimHei", fontSize: 18, bold: true });
  expect([...from.problems, ...to.problems]).toEqual([]);
  await Promise.all([from.close(), to.close()]);
});

test("text from another program is pasted completely, also after a single cell was cut and pasted", async () => {
  const book = await open();
  const { keyboard } = book.page;
  await book.goTo("A1");
  await keyboard.press("ControlOrMeta+x");
  await book.goTo("F1");
  await keyboard.press("ControlOrMeta+v");
  await expect.poll(book.cells).toMatchObject({ F1: -21341.987 });
  book.host.clipboard = { text: "甲\t1\n乙\t2" };
  await book.goTo("F5");
  await keyboard.press("ControlOrMeta+v");
  await expect.poll(book.cells).toMatchObject({ F5: "甲", G5: 1, F6: "乙", G6: 2 });
  expect(book.problems).toEqual([]);
  await book.close();
});

test("a paste before the workbook is visible isn't lost", async () => {
  const book = await openWorkbookPage({ bytes: smallWorkbook([{ rows: ROWS }]), name: "a.xlsx" });
  book.host.clipboard = { text: "17" };
  for (const key of ["ArrowRight", "ControlOrMeta+v", "Enter", "8", "Enter"]) await book.page.keyboard.press(key);
  await book.untilOpen();
  expect(cellsOf(await book.save())).toEqual({ ...COPIED, B1: 17, B2: 8 });
  expect(book.problems).toEqual([]);
  await book.close();
});

test("copied cells have a border until something else is copied, also in another program", async () => {
  const { page, host, goTo, problems, close } = await open();
  const grid = await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  const clip = { x: (grid?.x ?? 0) + 46, y: (grid?.y ?? 0) + 20, width: 100, height: 70 };
  const look = async () => (await page.screenshot({ clip })).toString("base64");
  const comeBack = () => page.evaluate(() => void window.dispatchEvent(new Event("focus")));
  await goTo("E9");
  const unmarked = await look();
  await goTo("A1:A3");
  await page.keyboard.press("ControlOrMeta+c");
  await expect.poll(() => host.clipboard.text).toContain("0012");
  await goTo("E9");
  await comeBack();
  await page.waitForTimeout(300);
  expect(await look()).not.toBe(unmarked);
  host.clipboard = { text: "other" };
  await comeBack();
  await expect.poll(look).toBe(unmarked);
  expect(problems).toEqual([]);
  await close();
});

test("diagonal borders are copied to another workbook, also those of empty cells", async () => {
  const styles = `<fonts><font/></fonts><fills><fill/></fills><borders><border/><border diagonalDown="1"><diagonal style="thin">
    <color rgb="FFC00000"/></diagonal></border></borders><cellXfs><xf/><xf borderId="1" applyBorder="1"/></cellXfs>`;
  const rows = '<row r="1"><c r="A1"><v>1</v></c><c r="B1" s="1"/></row><row r="2"><c r="A2" s="1"><v>2</v></c></row>';
  const bytes = smallWorkbook([{ rows }], {
    parts: [{ kind: "styles", path: "xl/styles.xml", content: mainXml("styleSheet", styles) }],
  });
  const from = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await from.untilOpen();
  await from.goTo("A1:B2");
  await from.page.keyboard.press("ControlOrMeta+c");
  const to = await open("", "");
  to.host.clipboard = from.host.clipboard;
  await to.goTo("C2");
  await to.page.keyboard.press("ControlOrMeta+v");
  await expect.poll(to.cells).toMatchObject({ C2: 1, C3: 2 });
  const saved = await to.saved();
  const crossed = windowOf(saved).cells.filter(({ styleIndex }) => saved.file.styles[styleIndex ?? 0]?.diagonalDown);
  expect(crossed.map(({ row, column }) => cellAddress(row, column))).toEqual(["D2", "C3"]);
  expect([...from.problems, ...to.problems]).toEqual([]);
  await Promise.all([from.close(), to.close()]);
});
