import { expect, test } from "vitest";
import { openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { columnLabel, parseCell } from "../../shared/workbook/index.ts";
import { cellsOf } from "../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

const ROWS = `<row r="1"><c r="A1"><v>1</v></c><c r="B1"><f>A1*10+$A$1</f><v>11</v></c><c r="D1"><v>7</v></c></row>
  <row r="2"><c r="A2"><v>2</v></c></row><row r="3"><c r="A3"><v>3</v></c></row>`;
const BEFORE = { A1: 1, A2: 2, A3: 3, B1: "=A1*10+$A$1", D1: 7 };

test("dragging cells by their border moves them, copies them with Ctrl, and inserts them with Shift", async () => {
  const bytes = smallWorkbook([{ rows: ROWS }]);
  const { page, goTo, save, untilOpen, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  const { keyboard, mouse } = page;
  const sheet = await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  const placeOf = (address: string) => {
    const { row = 0, column = 0 } = parseCell(address) ?? {};
    return [(sheet?.x ?? 0) + 46 + 64 * column, (sheet?.y ?? 0) + 20 + 20 * row] as const;
  };
  /** Drags cells by their left border. */
  async function drag(cells: string, from: string, to: string, key?: string): Promise<void> {
    await goTo(cells);
    const [[x, y], [toX, toY]] = [placeOf(from), placeOf(to)];
    await mouse.move(x + 20, y + 10);
    await mouse.move(x + 1, y + 10);
    await mouse.down();
    if (key) await keyboard.down(key);
    await mouse.move(toX + 20, toY + 10, { steps: 5 });
    await mouse.up();
    if (key) await keyboard.up(key);
  }
  const answer = (name: string) =>
    page.getByRole("alertdialog", { name: "此处已有数据。是否替换它？" }).getByRole("button", { name }).click();
  /** Returns the saved cells after this drop. */
  async function savedWith(dropped: string) {
    const nameBox = page.getByRole("textbox", { name: "名称框" });
    await expect.poll(() => nameBox.inputValue()).toBe(dropped);
    return cellsOf(await save());
  }
  const undo = () => keyboard.press("ControlOrMeta+z");

  await drag("A1:A3", "A1", "D1");
  await answer("取消");
  await drag("B1", "B1", "C2", process.platform === "darwin" ? "Alt" : "Control");
  expect(await savedWith("C2")).toEqual({ ...BEFORE, C2: "=B2*10+$A$1" });
  await undo();
  await drag("A1:A3", "A1", "D1");
  await answer("替换");
  expect(await savedWith("D1")).toEqual({ B1: "=D1*10+$D$1", D1: 1, D2: 2, D3: 3 });
  await undo();
  // The cells are dropped onto a part of themselves.
  await drag("A1:A3", "A1", "A2");
  expect(await savedWith("A2")).toEqual({ A2: 1, A3: 2, A4: 3, B1: "=A2*10+$A$2", D1: 7 });
  await undo();
  await drag("D:D", "D1", "A1", "Shift");
  expect(await savedWith("A1")).toEqual({ A1: 7, B1: 1, B2: 2, B3: 3, C1: "=B1*10+$B$1" });
  await undo();
  expect(cellsOf(await save())).toEqual(BEFORE);
  expect(problems).toEqual([]);
  await close();
});

test("dragging the fill handle copies numbers and continues dates, and with Ctrl the other way round", async () => {
  const date = {
    kind: "styles",
    path: "xl/styles.xml",
    content: mainXml("styleSheet", '<cellXfs><xf/><xf numFmtId="14"/></cellXfs>'),
  };
  const rows =
    '<row r="1"><c r="A1"><v>5</v></c><c r="B1" s="1"><v>46022</v></c><c r="C1" s="1"><v>46022</v></c></row>';
  const bytes = smallWorkbook([{ rows }], { parts: [date] });
  const { page, save, untilOpen, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  const { keyboard, mouse } = page;
  const sheet = await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  async function fill(column: number, lastRow: number, key?: string): Promise<void> {
    const [x, y] = [(sheet?.x ?? 0) + 46 + 64 * column, (sheet?.y ?? 0) + 20];
    await mouse.click(x + 32, y + 10);
    await mouse.move(x + 64, y + 20);
    await mouse.down();
    if (key) await keyboard.down(key);
    await mouse.move(x + 32, y + 20 * lastRow - 10, { steps: 3 });
    await mouse.up();
    if (key) await keyboard.up(key);
    await page.getByText(`计数: ${lastRow}`).waitFor();
  }
  await fill(0, 2, "Control");
  await fill(1, 3, "Control");
  await fill(2, 4);
  expect(cellsOf(await save())).toEqual({
    ...{ A1: 5, A2: 6 },
    ...{ B1: 46_022, B2: 46_022, B3: 46_022 },
    ...{ C1: 46_022, C2: 46_023, C3: 46_024, C4: 46_025 },
  });
  expect(problems).toEqual([]);
  await close();
});

test("the fill handle fills the last visible column downwards, and scrolls the sheet at its lower edge", async () => {
  const { page, goTo, save, untilOpen, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{}]),
    name: "a.xlsx",
  });
  await untilOpen();
  const { keyboard, mouse } = page;
  const sheet = await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  if (!sheet) throw new Error("There is no sheet.");
  // The last column that is completely visible, whose right end is as near to the edge as possible.
  const last = Math.floor((sheet.width - 46 - 16) / 64) - 1;
  const name = columnLabel(last);
  const right = sheet.x + 46 + 64 * (last + 1);
  await goTo(`${name}1`);
  await keyboard.type("5");
  await keyboard.press("Enter");
  await goTo(`${name}1`);
  /** Drags for this time. Returns the actual duration in seconds. */
  const drag = async (y: number, ms: number) => {
    await mouse.move(right, sheet.y + 40);
    await mouse.down();
    const begins = performance.now();
    await mouse.move(right - 5, y, { steps: 8 });
    await page.waitForTimeout(ms);
    await mouse.up();
    return (performance.now() - begins) / 1000;
  };
  await drag(sheet.y + 95, 400);
  await page.getByText("计数: 4").waitFor();
  expect(Object.keys(cellsOf(await save()))).toEqual([1, 2, 3, 4].map((row) => `${name}${row}`));
  const inSight = Math.floor((sheet.height - 20) / 20);
  let filled: string[] = [];
  // A busy page scrolls more slowly, so a longer drag is tried.
  for (let ms = 1000; filled.length <= inSight + 2; ms *= 2) {
    await goTo(`${name}1`);
    const seconds = await drag(sheet.y + sheet.height + 5, ms);
    filled = Object.keys(cellsOf(await save()));
    // The sheet must scroll so slowly that one can stop at the end of a list.
    expect(filled.length).toBeLessThan(inSight + 5 + 15 * seconds);
  }
  expect(filled.every((cell) => cell.startsWith(name))).toBe(true);
  expect(problems).toEqual([]);
  await close();
});

test("on a sheet that is scrolled to the right, the fill handle fills in the direction in which it is dragged", async () => {
  const { page, goTo, untilOpen, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{}]),
    name: "a.xlsx",
  });
  await untilOpen();
  const { keyboard, mouse } = page;
  const sheet = await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  const [left, top] = [(sheet?.x ?? 0) + 46, (sheet?.y ?? 0) + 20];
  await goTo("AZ1");
  await mouse.click(left + 64 * 3 + 32, top + 10);
  const nameBox = page.getByRole("textbox", { name: "名称框" });
  await expect.poll(() => nameBox.inputValue()).not.toBe("AZ1");
  const filled = await nameBox.inputValue();
  await keyboard.type("5");
  await keyboard.press("Enter");
  await goTo(filled);
  // The right half of the handle lies over the next column.
  await mouse.move(left + 64 * 4 + 2, top + 20);
  await mouse.down();
  await mouse.move(left + 64 * 4 + 2, top + 70, { steps: 8 });
  await mouse.up();
  await page.getByText("计数: 4").waitFor();
  expect(problems).toEqual([]);
  await close();
});

test("a double click on the fill handle fills down to the end of the list beside it, and replaces what is there", async () => {
  const below = ["<f>A2*2</f>", "<v>7</v>", "<v></v>", ""];
  const rows = ["<f>A1*3</f>", ...below].map((cell, at) => {
    const [row, type] = [at + 1, cell === "<v></v>" ? "str" : "n"];
    // The next column has a gap, and below the list a remark.
    const beside = row === 4 ? "" : `<c r="A${row}"><v>${row}</v></c>`;
    const remark = row === 4 ? `<c r="C${row}"><v>1</v></c>` : "";
    return `<row r="${row}">${beside}<c r="B${row}" t="${type}">${cell}</c>${remark}</row>`;
  });
  const bytes = smallWorkbook([{ rows: `${rows.join("")}<row r="7"><c r="B7"><v>9</v></c></row>` }]);
  const { page, goTo, save, untilOpen, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  const sheet = await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  await goTo("B1");
  await page.mouse.dblclick((sheet?.x ?? 0) + 46 + 128, (sheet?.y ?? 0) + 40);
  await page.getByText("计数: 5").waitFor();
  const filled = Object.fromEntries(
    [1, 2, 3, 4, 5].flatMap((row) => [
      [row === 4 ? "C4" : `A${row}`, row === 4 ? 1 : row],
      [`B${row}`, `=A${row}*3`],
    ]),
  );
  expect(cellsOf(await save())).toEqual({ ...filled, B7: 9 });
  expect(problems).toEqual([]);
  await close();
});

test("if the pointer is released outside the cells while selecting a reference, people can continue typing the formula", async () => {
  const { page, goTo, save, untilOpen, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows: ROWS }]),
    name: "a.xlsx",
  });
  await untilOpen();
  const { keyboard, mouse } = page;
  const sheet = await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  const [left, top] = [(sheet?.x ?? 0) + 46, (sheet?.y ?? 0) + 20];
  await goTo("B5");
  await keyboard.type("=SUM(");
  await page.locator('[data-u-comp="rect-popup"]').waitFor();
  await mouse.move(left + 64 * 8 + 20, top + 20 * 10 + 10);
  await mouse.down();
  // The sheet tabs are below the cells.
  await mouse.move(left + 64 * 6 + 20, top + (sheet?.height ?? 0) - 10, { steps: 8 });
  await mouse.up();
  await mouse.move(left + 64 * 2 + 20, top + 20 * 15 + 10, { steps: 4 });
  await keyboard.type(")");
  await keyboard.press("Enter");
  expect(cellsOf(await save())).toMatchObject({ B5: expect.stringMatching(/^=SUM\(G11:I\d+\)$/) });
  expect(problems).toEqual([]);
  await close();
});
