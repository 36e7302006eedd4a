import { expect, test } from "vitest";
import { openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { cellsOf } from "../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

const WIDTH = 64;
const HEIGHT = 20;

/** A title that is merged over seven columns, and a name that is merged over six rows. */
const MERGED = { after: '<mergeCells count="2"><mergeCell ref="A1:G1"/><mergeCell ref="A4:A9"/></mergeCells>' };

async function openSheets(sheets: Parameters<typeof smallWorkbook>[0]) {
  const book = await openWorkbookPage({ bytes: smallWorkbook(sheets), name: "a.xlsx" });
  await book.untilOpen();
  const { mouse, keyboard } = book.page;
  const sheet = await book.page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  const [left, top] = [sheet?.x ?? 0, sheet?.y ?? 0];
  /** The middle of a heading, such as "F" or "8", or a point `below` it. */
  const heading = (name: string, below = 0) => {
    const row = Number(name);
    return row
      ? ([left + 23, top + 20 + HEIGHT * (row - 0.5) + below] as const)
      : ([left + 46 + WIDTH * (name.charCodeAt(0) - 64.5), top + 10] as const);
  };
  return {
    ...book,
    heading,
    async press(name: string, key?: string) {
      if (key) await keyboard.down(key);
      await mouse.click(...heading(name));
      if (key) await keyboard.up(key);
    },
    async draw(from: string, to: string) {
      await mouse.move(...heading(from));
      await mouse.down();
      await mouse.move(...heading(to), { steps: 5 });
      await mouse.up();
    },
  };
}

test("clicking a heading while typing a formula inserts that column or row only, also if it has merged cells", async () => {
  const book = await openSheets([MERGED, { name: "二", ...MERGED }]);
  const { page, press, draw } = book;
  const pointed: [formula: string, point: () => Promise<void>][] = [
    ["=SUM(F:F)", () => press("F")],
    ["=SUM(B:D)", () => draw("B", "D")],
    ["=SUM(8:8)", () => press("8")],
    ["=SUM(6:8)", () => draw("8", "6")],
    [
      "=SUM(二!C:D)",
      async () => {
        await page.getByText("二", { exact: true }).click();
        await draw("C", "D");
      },
    ],
  ];
  for (const [at, [, point]] of pointed.entries()) {
    await book.goTo(`J${at + 20}`);
    await page.keyboard.type("=SUM(");
    await point();
    await page.keyboard.press("Enter");
  }
  const formulas = pointed.map(([formula], at) => [`J${at + 20}`, formula]);
  expect(cellsOf(await book.save())).toEqual(Object.fromEntries(formulas));
  expect(book.problems).toEqual([]);
  await book.close();
});

test("headings and the corner can be clicked for a formula, also if they are selected or in the formula already", async () => {
  const book = await openSheets([{}, { name: "二" }]);
  const { page, heading } = book;
  const tab = (name: string) => page.getByText(name, { exact: true }).click();
  const [middle, top] = heading("A");
  const steps: Readonly<Record<string, () => Promise<void>>> = {
    ",": () => page.keyboard.type(","),
    二: () => tab("二"),
    corner: () => page.mouse.click(middle - WIDTH, top),
  };
  await tab("二");
  await book.draw("A", "F");
  await tab("Sheet1");
  const pointed: [formula: string, ...steps: string[]][] = [
    ["=SUM(二!E:E,二!C:C,二!E:E)", "二", "E", ",", "C", ",", "E"],
    ["=SUM(8:8,8:8)", "8", ",", "8"],
    ["=SUM(B:B,1:1000)", "B", ",", "8", "corner"],
  ];
  for (const [at, [, ...taken]] of pointed.entries()) {
    await book.goTo(`J${at + 20}`);
    await page.keyboard.type("=SUM(");
    for (const step of taken) await (steps[step]?.() ?? book.press(step));
    await page.keyboard.press("Enter");
  }
  const formulas = pointed.map(([formula], at) => [`J${at + 20}`, formula]);
  expect(cellsOf(await book.save())).toEqual(Object.fromEntries(formulas));
  expect(book.problems).toEqual([]);
  await book.close();
});

test("a selected column or row isn't extended by merged cells, and typing fills it cell by cell", async () => {
  const columns = ["A", "B", "C", "D", "E", "F"];
  const cells = columns.map((column) => `<c r="${column}12" t="str"><v>${column}</v></c>`);
  const book = await openSheets([{ ...MERGED, rows: `<row r="12">${cells.join("")}</row>` }]);
  const { page, press } = book;
  const active = () => page.getByRole("textbox", { name: "名称框" }).inputValue();
  await press("B");
  await press("C", "Shift");
  await page.keyboard.press("ControlOrMeta+Minus");
  await press("B");
  await page.keyboard.press("Shift+ArrowRight");
  await page.keyboard.press("ControlOrMeta+Minus");
  await press("7");
  await page.keyboard.press("ControlOrMeta+Shift+Equal");
  await expect.poll(active).toBe("A7");
  await press("B");
  for (const text of ["标题", "一", "二"]) {
    await page.keyboard.type(text);
    await page.keyboard.press("Enter");
  }
  expect(cellsOf(await book.save())).toEqual({ A1: "标题", B2: "一", B3: "二", A13: "A", B13: "F" });
  expect(book.problems).toEqual([]);
  await book.close();
});

test("selecting a cell ends the highlight of its row's heading", async () => {
  const { page, heading, press, goTo, problems, close } = await openSheets([{}]);
  const [x, y] = heading("5");
  const look = async () => {
    await page.mouse.move(x + 400, y + 200);
    return (await page.screenshot({ clip: { x: x - 8, y: y - 8, width: 16, height: 16 } })).toString("base64");
  };
  const plain = await look();
  await goTo("C5");
  await expect.poll(look).not.toBe(plain);
  const ofCell = await look();
  await press("5");
  await expect.poll(look).not.toBe(ofCell);
  await goTo("C5");
  await expect.poll(look).toBe(ofCell);
  expect(problems).toEqual([]);
  await close();
});

test("dragging a row's heading selects rows, except at its border, where it changes the height", async () => {
  const book = await openSheets([
    { rows: '<row r="8"><c r="A8"><v>8</v></c></row><row r="9"><c r="A9"><v>9</v></c></row>' },
  ]);
  const { page, heading } = book;
  const { mouse } = page;
  await mouse.move(...heading("9", 9));
  await mouse.down();
  await mouse.move(...heading("9", 19), { steps: 4 });
  await mouse.up();
  await mouse.move(...heading("7", 5));
  await mouse.down();
  await mouse.move(...heading("8", 5), { steps: 4 });
  await mouse.up();
  await page.keyboard.press("ControlOrMeta+Minus");
  await book.goTo("D1");
  await mouse.move(...heading("7", 9), { steps: 4 });
  await mouse.click(...heading("7", 9), { button: "right" });
  await page.getByText("插入行", { exact: true }).click();
  const saved = await book.save();
  expect(cellsOf(saved)).toEqual({ A8: 9 });
  const range = { startRow: 0, endRow: 9, startColumn: 0, endColumn: 0 };
  const { rows } = saved.readRange({ sheetId: saved.file.sheets[0]?.id ?? "", range });
  expect(rows.filter(({ customHeight }) => customHeight)).toMatchObject([{ row: 7 }]);
  expect(book.problems).toEqual([]);
  await book.close();
});

test("a row gets the height to which its border is dragged, and a drag by one pixel changes nothing", async () => {
  const book = await openSheets([{ rows: '<row r="1"><c r="A1"><v>1</v></c></row>' }]);
  const { page, heading } = book;
  const draw = async (name: string, by: number) => {
    await page.mouse.move(...heading(name, 9));
    await page.mouse.down();
    await page.mouse.move(...heading(name, 9 + by));
    await page.mouse.up();
  };
  await draw("7", 12);
  await draw("3", -1);
  const saved = await book.save();
  const range = { startRow: 0, endRow: 9, startColumn: 0, endColumn: 0 };
  const { rows } = saved.readRange({ sheetId: saved.file.sheets[0]?.id ?? "", range });
  expect(rows.filter(({ customHeight }) => customHeight)).toMatchObject([{ row: 6, height: 24 }]);
  expect(book.problems).toEqual([]);
  await book.close();
});

test("dragging the border of the last frozen row or column changes its size, and not what is frozen", async () => {
  const pane = '<pane xSplit="1" ySplit="2" topLeftCell="B3" state="frozen"/>';
  const before = `<sheetViews><sheetView workbookViewId="0">${pane}</sheetView></sheetViews>`;
  const book = await openSheets([{ before }]);
  const { mouse } = book.page;
  const [[column, top], [left, row]] = [book.heading("A"), book.heading("2")];
  let [right, bottom] = [column + WIDTH / 2, row + HEIGHT / 2];
  /** Drags the line between two headings, from a point on either side of it. */
  async function widen(side: number): Promise<void> {
    await mouse.move(right + 20 * side, top);
    await mouse.move(right + side, top);
    await mouse.down();
    await mouse.move(right + side + 32, top, { steps: 4 });
    await mouse.up();
    await mouse.move(left, bottom + 9 * side);
    await mouse.move(left, bottom + side);
    await mouse.down();
    await mouse.move(left, bottom + side + 8, { steps: 4 });
    await mouse.up();
    [right, bottom] = [right + 32, bottom + 8];
  }
  await widen(-1);
  await book.goTo("AZ60");
  await widen(-1);
  await widen(1);
  const saved = await book.save();
  const [sheet] = saved.file.sheets;
  expect(sheet?.freeze).toMatchObject({ frozenColumns: 1, frozenRows: 2 });
  const width = (WIDTH + 3 * 32) / 7;
  expect(sheet?.columnWidths).toMatchObject([{ startColumn: 0, endColumn: 0, width: expect.closeTo(width, 1) }]);
  const range = { startRow: 0, endRow: 99, startColumn: 0, endColumn: 0 };
  const { rows } = saved.readRange({ sheetId: sheet?.id ?? "", range });
  expect(rows.filter(({ customHeight }) => customHeight)).toMatchObject([{ row: 1, height: 0.75 * (HEIGHT + 24) }]);
  expect(book.problems).toEqual([]);
  await book.close();
});

test("Enter and Tab continue from the first cell of merged ones, and arrow keys in the row or column that they came from", async () => {
  const book = await openSheets([
    { after: '<mergeCells count="2"><mergeCell ref="A1:G1"/><mergeCell ref="C4:E6"/></mergeCells>' },
  ]);
  const { page, heading } = book;
  const click = (column: string, row: string) => page.mouse.click(heading(column)[0], heading(row)[1]);
  // The cells differ, since two clicks in a row on the same cell would open it for editing.
  const ways: [column: string, row: string, ...keys: string[]][] = [
    ["D", "1", "标题", "Enter", "A2"],
    ["E", "6", "Tab", "F4"],
    ["D", "1", "Enter", "Enter", "A3"],
    ["E", "6", "Shift+Enter", "C3"],
    ["D", "7", "ArrowUp", "ArrowUp", "D3"],
    ["E", "2", "ArrowUp", "ArrowDown", "E2"],
    ["D", "7", "ArrowUp", "Enter", "C7"],
    ["B", "5", "ArrowRight", "ArrowRight", "F5"],
  ];
  for (const [column, row, ...keys] of ways) {
    await click(column, row);
    for (const key of keys.slice(0, -1)) await (key === "标题" ? page.keyboard.type(key) : page.keyboard.press(key));
    await page.keyboard.type(keys.at(-1) ?? "");
    await page.keyboard.press("Control+Enter");
  }
  const cells = ["A2", "A3", "C3", "C7", "D3", "E2", "F4", "F5"].map((name) => [name, name]);
  expect(cellsOf(await book.save())).toEqual({ A1: "标题", ...Object.fromEntries(cells) });
  expect(book.problems).toEqual([]);
  await book.close();
});

test("in a row of the default height, vertically centred text has the same baseline as bottom-aligned text", async () => {
  const styles = ["center", "bottom"].map(
    (vertical) => `<xf applyAlignment="1"><alignment vertical="${vertical}" wrapText="1"/></xf>`,
  );
  const cell = (at: string, style: number, text: string) => `<c r="${at}" s="${style}" t="str"><v>${text}</v></c>`;
  const bytes = smallWorkbook([{ rows: `<row r="1">${cell("A1", 1, "日期")}${cell("B1", 2, "金额")}</row>` }], {
    parts: [
      {
        kind: "styles",
        path: "xl/styles.xml",
        content: mainXml("styleSheet", `<cellXfs><xf/>${styles.join("")}</cellXfs>`),
      },
    ],
  });
  const book = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await book.untilOpen();
  await book.page.evaluate(() => {
    const drawn: Record<string, number> = {};
    const { fillText } = CanvasRenderingContext2D.prototype;
    CanvasRenderingContext2D.prototype.fillText = function (text, x, y, ...rest) {
      drawn[text] = y;
      fillText.call(this, text, x, y, ...rest);
    };
    Object.assign(window, { drawn });
  });
  // This makes the grid draw the cells again.
  await book.goTo("A1");
  await book.page.keyboard.press("ControlOrMeta+b");
  const lines = () => book.page.evaluate(() => Reflect.get(window, "drawn") as Record<string, number>);
  await expect.poll(lines).toMatchObject({ 日期: expect.any(Number), 金额: expect.any(Number) });
  const { 日期: centred = 0, 金额: atBottom = 0 } = await lines();
  expect(Math.abs(atBottom - centred)).toBeLessThan(1);
  expect(book.problems).toEqual([]);
  await book.close();
});
