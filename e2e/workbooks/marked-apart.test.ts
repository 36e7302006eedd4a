import { expect, test } from "vitest";
import { openWorkbookPage, type WorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { cellsOf, windowOf } from "../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

const HEADINGS = { width: 46, height: 20 };

const sheetOf = async ({ page }: WorkbookPage) => {
  const box = await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  return { x: box?.x ?? 0, y: box?.y ?? 0 };
};

test("Ctrl+Enter fills all selected ranges", async () => {
  const bold = '<fonts><font/><font><b/></font></fonts><cellXfs><xf/><xf fontId="1"/></cellXfs>';
  const bytes = smallWorkbook([{ rows: '<row r="1"><c r="D1" s="1"/></row>' }], {
    parts: [{ kind: "styles", path: "xl/styles.xml", content: mainXml("styleSheet", bold) }],
  });
  const book = await openWorkbookPage({ bytes, name: "a.xlsx" });
  const { mouse, keyboard } = book.page;
  await book.untilOpen();
  const sheet = await sheetOf(book);
  /** The lower right corner of a cell. With `inside`, a point that many cells before it, so 0.5 is the middle. */
  const corner = (column: number, row: number, inside = 0) =>
    [sheet.x + HEADINGS.width + 64 * (column - inside), sheet.y + HEADINGS.height + 20 * (row - inside)] as const;
  await mouse.click(...corner(1, 6, 0.5));
  await keyboard.down("Control");
  await mouse.move(...corner(2, 7, 0.5));
  await mouse.down();
  await mouse.move(...corner(2, 8, 0.5), { steps: 3 });
  await mouse.up();
  await mouse.click(...corner(4, 6, 0.5));
  await keyboard.up("Control");
  await keyboard.type("9");
  await keyboard.press("ControlOrMeta+Enter");
  await book.goTo("B1:B2,D1");
  await expect.poll(() => book.page.getByRole("textbox", { name: "名称框" }).inputValue()).toBe("B1");
  await keyboard.type("5%");
  await keyboard.press("ControlOrMeta+Enter");
  const saved = await book.save();
  expect(cellsOf(saved)).toEqual({ A6: 9, B7: 9, B8: 9, D6: 9, B1: 0.05, B2: 0.05, D1: 0.05 });
  // All cells are percentages now, and none has changed its other formats.
  const looks = windowOf(saved).cells.flatMap(({ row, styleIndex = 0 }) =>
    row < 2 ? saved.file.styles[styleIndex] : [],
  );
  expect(looks.map((look) => [look?.bold ?? false, look?.numberFormat])).toEqual([
    [false, "0%"],
    [true, "0%"],
    [false, "0%"],
  ]);
  expect(book.problems).toEqual([]);
  await book.close();
});

test("a formula is pasted into all selected ranges, and one undo removes it from all of them", async () => {
  const rows = [1, 2, 3].map((row) => `<row r="${row}"><c r="A${row}"><v>${row}</v></c></row>`).join("");
  const before = { A1: 1, A2: 2, A3: 3, B1: "=A1*2" };
  const book = await openWorkbookPage({
    bytes: smallWorkbook([{ rows: rows.replace("</row>", '<c r="B1"><f>A1*2</f></c></row>') }]),
    name: "a.xlsx",
  });
  const { mouse, keyboard } = book.page;
  await book.untilOpen();
  const sheet = await sheetOf(book);
  const cell = (column: number, row: number) =>
    [sheet.x + HEADINGS.width + 64 * (column - 0.5), sheet.y + HEADINGS.height + 20 * (row - 0.5)] as const;
  const mark = async (from: readonly [number, number], to: readonly [number, number]) => {
    await mouse.move(...cell(...from));
    await mouse.down();
    await mouse.move(...cell(...to), { steps: 3 });
    await mouse.up();
  };
  await mouse.click(...cell(2, 1));
  await keyboard.press("ControlOrMeta+c");
  await mark([2, 2], [3, 3]);
  await keyboard.down("Control");
  await mark([2, 5], [2, 6]);
  await keyboard.up("Control");
  await keyboard.press("ControlOrMeta+v");
  const filled = { ...before, B2: "=A2*2", C2: "=B2*2", B3: "=A3*2", C3: "=B3*2", B5: "=A5*2", B6: "=A6*2" };
  await expect.poll(async () => cellsOf(await book.save())).toEqual(filled);
  await keyboard.press("ControlOrMeta+z");
  await expect.poll(async () => cellsOf(await book.save())).toEqual(before);
  expect(book.problems).toEqual([]);
  await book.close();
});

test("arrow keys move from the active cell, and not from the edge of the selection", async () => {
  const rows = [4, 5, 6, 7, 8, 9, 10, 11].map((row) => `<row r="${row}"><c r="D${row}"><v>1</v></c></row>`).join("");
  const book = await openWorkbookPage({ bytes: smallWorkbook([{ rows }]), name: "a.xlsx" });
  await book.untilOpen();
  const place = book.page.getByRole("textbox", { name: "名称框" });
  const { x, y } = await sheetOf(book);
  const { mouse, keyboard } = book.page;
  await mouse.move(x + HEADINGS.width + 64 * 3.5, y + HEADINGS.height + 20 * 3.5);
  await mouse.down();
  await mouse.move(x + HEADINGS.width + 64 * 4.5, y + HEADINGS.height + 20 * 8.5, { steps: 3 });
  await mouse.up();
  await keyboard.press("ArrowDown");
  await expect.poll(() => place.inputValue()).toBe("D5");
  for (const [keys, cell] of [
    [["ArrowRight"], "E4"],
    [["ArrowUp"], "D3"],
    [["ArrowLeft"], "C4"],
    [["ControlOrMeta+ArrowDown"], "D11"],
    [["Shift+ArrowDown", "Shift+ArrowDown", "ArrowRight"], "E4"],
  ] as const) {
    await book.goTo("D4:E9");
    for (const key of keys) await keyboard.press(key);
    await expect.poll(() => place.inputValue(), { message: keys.join() }).toBe(cell);
  }
  expect(book.problems).toEqual([]);
  await book.close();
});

const FORMATS = ["#,##0;[Red]-#,##0", "0.0%", "yyyy-mm-dd hh:mm", "#,##0.00_);(#,##0.00)"];
const STYLES = `<numFmts>${FORMATS.map((code, at) => `<numFmt numFmtId="${at + 200}" formatCode="${code}"/>`).join("")}</numFmts>
  <fonts><font><sz val="11"/><name val="Calibri"/></font><font><b/><sz val="11"/><name val="微软雅黑"/></font></fonts>
  <cellXfs><xf/>${FORMATS.map((_, at) => `<xf numFmtId="${at + 200}" fontId="1" applyNumberFormat="1" applyFont="1"/>`).join("")}</cellXfs>`;

test("a double click on a heading's border fits the widths of all selected columns, also if they aren't adjacent", async () => {
  const values = [-542_700, -1.909, 45_000.5, -1_234_567];
  const formatted = values.map((value, at) => `<c r="${"ACEG"[at]}2" s="${at + 1}"><v>${value}</v></c>`).join("");
  const cells = `${formatted}<c r="H2"><v>21558.4</v></c>`;
  const sheet = {
    before: '<cols><col min="1" max="8" width="5" customWidth="1"/></cols>',
    rows: `<row r="1"><c r="A1" t="str"><v>Title</v></c></row><row r="2">${cells}</row>`,
    after: '<mergeCells count="1"><mergeCell ref="A1:H1"/></mergeCells>',
  };
  const parts = [{ kind: "styles", path: "xl/styles.xml", content: mainXml("styleSheet", STYLES) }];
  const book = await openWorkbookPage({ bytes: smallWorkbook([sheet], { parts }), name: "a.xlsx" });
  await book.untilOpen();
  const { x, y } = await sheetOf(book);
  const width = 35;
  const heading = (column: number) => [x + HEADINGS.width + width * column, y + HEADINGS.height / 2] as const;
  await book.page.mouse.click(...heading(0.5));
  await book.page.keyboard.down("Control");
  for (const column of [2.5, 4.5, 6.5, 7.5]) await book.page.mouse.click(...heading(column));
  await book.page.keyboard.up("Control");
  await book.frame.evaluate(() => {
    const drawn: string[] = [];
    const contexts = CanvasRenderingContext2D.prototype;
    const { fillText } = contexts;
    contexts.fillText = function (...args) {
      drawn.push(args[0].trim());
      fillText.apply(this, args);
    };
    Object.assign(window, { drawn });
  });
  await book.page.mouse.dblclick(...heading(5));
  const drawn = () => book.frame.evaluate(() => Reflect.get(window, "drawn") as string[]);
  for (const text of ["-542,700", "-190.9%", "2023-03-15 12:00", "(1,234,567.00)", "21558.4"])
    await expect.poll(drawn).toContain(text);
  expect(book.problems).toEqual([]);
  await book.close();
});
