import type { CDPSession } from "playwright-core";
import { expect, test } from "vitest";
import { openHalfRead } from "../../renderer/workbook/testing/half-read.ts";
import { gridHasKeyboard, openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { deferred } from "../../shared/index.ts";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { cellsOf, sheetXml, windowOf } from "../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";
import { dialogClosed } from "../driver/index.ts";

/** Types a word with an input method: first letters, which then become the word. */
async function compose(devTools: CDPSession, word: string): Promise<void> {
  await devTools.send("Input.imeSetComposition", { text: "fu", selectionStart: 2, selectionEnd: 2 });
  await devTools.send("Input.insertText", { text: word });
}

test("arrow keys and shortcuts that are pressed before the workbook is visible aren't lost", async () => {
  const rows = ["one", "two", "three"].map(
    (word, at) => `<row r="${at + 1}"><c r="A${at + 1}" t="str"><v>${word}</v></c></row>`,
  );
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows: rows.join("") }]),
    name: "a.xlsx",
  });
  for (const key of ["ArrowRight", "ArrowDown", ..."new", "Enter", "Shift+Space", "ControlOrMeta+Shift+Equal"])
    await page.keyboard.press(key);
  await untilOpen();
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  const cells = cellsOf(await openWorkbookBytes(host.saved[0] ?? new Uint8Array(), "a.xlsx"));
  expect(cells).toEqual({ A1: "one", A2: "two", B2: "new", A4: "three" });
  expect(problems).toEqual([]);
  await close();
});

test("text and formulas that are typed before the workbook is visible get into its cells", async () => {
  const bytes = smallWorkbook([
    { rows: `<row r="1"><c r="A1" t="str"><v>Angle</v></c><c r="D1"><f>IF(A1=0,0,A1+C1)</f></c></row>` },
  ]);
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await page.keyboard.type("41");
  await page.keyboard.press("Tab");
  await page.keyboard.type("=A1+1", { delay: 100 });
  await page.keyboard.press("Enter");
  await compose(await page.context().newCDPSession(page), "已付款");
  await page.keyboard.press("Enter");
  await untilOpen();
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  expect(cellsOf(await openWorkbookBytes(host.saved[0] ?? new Uint8Array(), "a.xlsx"))).toEqual({
    A1: 41,
    B1: "=A1+1",
    D1: "=IF(A1=0,0,A1+C1)",
    A2: "已付款",
  });
  expect(problems).toEqual([]);
  await close();
});

test("the name box keeps the focus if people click it before the grid is ready", async () => {
  const bytes = smallWorkbook([{ rows: `<row r="1"><c r="A1"><v>7</v></c></row>` }]);
  const { page, host, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  const nameBox = page.getByRole("textbox", { name: /名称框/ });
  // This cell is far below those that the grid shows for a small file.
  await nameBox.fill("C5000");
  // This is checked at once, since the grid is drawn a little later.
  const isLoaded = () => performance.getEntriesByName("workbook loaded").length > 0;
  await page.waitForFunction(isLoaded, undefined, { polling: 1 });
  await page.keyboard.press("Enter");
  await page.keyboard.type("3 3/4");
  await page.keyboard.press("Enter");
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  const saved = await openWorkbookBytes(host.saved[0] ?? new Uint8Array(), "a.xlsx");
  expect(cellsOf(saved)).toEqual({ A1: 7 });
  expect(sheetXml(saved)).toMatch(/r="C5000"[^>]*><v>3\.75</);
  expect(problems).toEqual([]);
  await close();
});

test("if people click another cell before the page has handled all keys, the typed text is still in the first cell", async () => {
  const bytes = smallWorkbook([{ rows: `<row r="1"><c r="F1"><v>7</v></c></row>` }]);
  const { page, host, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await gridHasKeyboard(page);
  await page.waitForFunction(() => performance.getEntriesByName("workbook loaded").length > 0);
  const type = async (keys: readonly string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  // These keys are pressed without waiting, while the page is still handling earlier ones.
  await type([..."8800", "Enter", ..."12345", "Tab", ..."678", "Enter"]);
  await page.mouse.click(700, 600);
  await type([..."44", "Enter"]);
  await page.getByRole("textbox", { name: "名称框" }).click();
  await page.keyboard.type("D9");
  await type(["Enter", ..."99", "Enter"]);
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  const cells = cellsOf(await openWorkbookBytes(host.saved[0] ?? new Uint8Array(), "a.xlsx"));
  expect(cells).toMatchObject({ A1: 8800, A2: 12345, B2: 678, D9: 99 });
  expect(Object.values(cells).toSorted()).toEqual([12345, 44, 678, 7, 8800, 99]);
  expect(problems).toEqual([]);
  await close();
});

test("all codes from a barcode scanner get into their cells, and a field that is clicked meanwhile keeps the focus", async () => {
  const rule = `<dataValidation type="custom" showErrorMessage="1" sqref="A1:D9"><formula1>LEN(A1)&lt;11</formula1></dataValidation>`;
  const bytes = smallWorkbook([{ after: `<dataValidations count="1">${rule}</dataValidations>` }]);
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({
    bytes,
    name: "a.xlsx",
    beside: true,
  });
  await untilOpen();
  const conversation = page.getByRole("textbox", { name: "对话" });
  const box = await conversation.boundingBox();
  await page.mouse.click(80, 205);
  const devTools = await page.context().newCDPSession(page);
  await devTools.send("Emulation.setCPUThrottlingRate", { rate: 4 });
  // None of these keys waits for the previous one.
  const keys = ["6901234062", "7005551118"].flatMap((code) => [...code, "Enter"]);
  const pressed = keys.map((key) => page.keyboard.press(key));
  await Promise.all([...pressed, page.mouse.click((box?.x ?? 0) + 20, 200)]);
  await page.keyboard.type("summary of both");
  expect(await conversation.inputValue()).toBe("summary of both");
  await page.mouse.click(80, 205);
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  const saved = await openWorkbookBytes(host.saved[0] ?? new Uint8Array(), "a.xlsx");
  expect(cellsOf(saved)).toEqual({ A1: 6901234062, A2: 7005551118 });
  expect(problems).toEqual([]);
  await close();
});

test("Tab, Enter, Ctrl+Enter and the name box select the right cells, and typed text gets into them", async () => {
  const rows = `<row r="1"><c r="C1"><v>3</v></c><c r="D1"><v>4</v></c><c r="E1"><v>5</v></c></row>`;
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows, after: '<mergeCells count="1"><mergeCell ref="A1:B1"/></mergeCells>' }]),
    name: "a.xlsx",
  });
  await untilOpen();
  const place = page.getByRole("textbox", { name: "名称框" });
  const goTo = async (cell: string, shown = cell.split(":")[0]) => {
    await place.fill(cell);
    await place.press("Enter");
    await expect.poll(() => place.inputValue()).toBe(shown);
  };
  await goTo("D4");
  await goTo("B1", "A1");
  await goTo("D4");
  await page.keyboard.press("ControlOrMeta+Home");
  await expect.poll(() => place.inputValue()).toBe("A1");
  await goTo("A5");
  for (const key of ["1", "Tab", "2", "Tab"]) await page.keyboard.press(key);
  await expect.poll(() => place.inputValue()).toBe("C5");
  await page.mouse.click(700, 600);
  await expect.poll(() => place.inputValue()).not.toBe("C5");
  const chosen = await place.inputValue();
  await page.keyboard.press("Enter");
  await expect.poll(() => place.inputValue()).toBe(chosen.replace(/\d+/, (row) => String(Number(row) + 1)));

  await goTo("D12");
  for (const entry of [
    ["43", "Shift+Tab"],
    ["44", "Shift+Enter"],
    ["=1+2", "Shift+Tab"],
    ["9", "Enter"],
  ] as const) {
    await page.keyboard.type(entry[0]);
    await page.keyboard.press(entry[1]);
  }

  await goTo("C2:E2");
  await page.keyboard.type("=C1*2");
  await page.keyboard.press("ControlOrMeta+Enter");
  await page.getByText("Sheet1", { exact: true }).click();
  await place.click();
  await page.keyboard.type("B9");
  await page.keyboard.press("Enter");
  await compose(await page.context().newCDPSession(page), "已付款");
  await page.keyboard.press("Enter");
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  const cells = cellsOf(await openWorkbookBytes(host.saved[0] ?? new Uint8Array(), "a.xlsx"));
  expect(cells).toMatchObject({ A5: 1, B5: 2, C2: "=C1*2", D2: "=D1*2", E2: "=E1*2", B9: "已付款" });
  expect(cells).toMatchObject({ D12: 43, C12: 44, C11: "=1+2", B11: 9 });
  expect(problems).toEqual([]);
  await close();
});

test("loading the rest of a file doesn't interrupt typing", async () => {
  const bytes = smallWorkbook([{ rows: `<row r="1"><c r="A1"><v>7</v></c></row>` }]);
  const { page, host, problems, readOn, close } = await openHalfRead(bytes);
  await page.keyboard.type("4");
  readOn();
  await page.waitForFunction(() => performance.getEntriesByName("workbook loaded").length > 0);
  await page.keyboard.type("2");
  await page.keyboard.press("Enter");
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  expect(cellsOf(await openWorkbookBytes(host.saved[0] ?? new Uint8Array(), "a.xlsx"))).toEqual({ A1: 42 });
  expect(problems).toEqual([]);
  await close();
});

test("text that is typed after a click on the formula bar gets into its cell, and the next text into the next cell", async () => {
  const rows = `<row r="1"><c r="A1"><v>7</v></c></row>`;
  const { page, host, problems, close } = await openWorkbookPage({ bytes: smallWorkbook([{ rows }]), name: "a.xlsx" });
  await page.locator("main [contenteditable=true]:focus").waitFor({ state: "attached" });
  await page.locator("[data-u-comp=formula-bar]").click({ position: { x: 400, y: 14 } });
  await page.locator("[id$=FORMULA_BAR]:focus").waitFor({ state: "attached" });
  await page.keyboard.type("0");
  await page.keyboard.press("Enter");
  await compose(await page.context().newCDPSession(page), "已付款");
  await page.keyboard.press("Enter");
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  const saved = await openWorkbookBytes(host.saved[0] ?? new Uint8Array(), "a.xlsx");
  expect(cellsOf(saved)).toEqual({ A1: 70, A2: "已付款" });
  expect(problems).toEqual([]);
  await close();
});

test("the cell editor shows the present content after rows, columns or the history have changed", async () => {
  const rows = [1, 2, 3, 4].map(
    (row) =>
      `<row r="${row}">${["A", "B", "C"].map((at) => `<c r="${at}${row}"><v>${at}${row}</v></c>`).join("")}</row>`,
  );
  const bytes = smallWorkbook([{ rows: rows.join("").replaceAll("<c ", '<c t="str" ') }]);
  const { page, host, untilOpen, emit, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  const place = page.getByRole("textbox", { name: "名称框" });
  async function addTo(cell: string, more: string, ...changes: readonly string[]) {
    await place.fill(cell);
    await place.press("Enter");
    for (const change of changes) await emit("onMenuAction", change);
    await page.keyboard.press("F2");
    await page.keyboard.type(more);
    await page.keyboard.press("Enter");
  }
  await addTo("A2", "+", "delete-rows");
  await addTo("A2", "-", "undo", "undo");
  await addTo("B3", "*", "delete-columns");
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  const saved = await openWorkbookBytes(host.saved[0] ?? new Uint8Array(), "a.xlsx");
  expect(Object.values(cellsOf(saved))).toEqual(["A1", "C1", "A2-", "C2", "A3", "C3*", "A4", "C4"]);
  expect(problems).toEqual([]);
  await close();
});

test("Enter inserts a suggested function only while the formula still ends with the text that it was suggested for", async () => {
  const bytes = smallWorkbook([{ rows: `<row r="1"><c r="A1"><v>7</v></c></row>` }]);
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  await page.getByRole("textbox", { name: "名称框" }).fill("C1");
  await page.keyboard.press("Enter");
  await page.keyboard.type("=SUM(A1:A");
  await page.getByText("ACCRINT", { exact: true }).waitFor();
  await page.keyboard.type("9)");
  await page.keyboard.press("Enter");
  await page.keyboard.type("=AVERAG");
  await page.getByText("AVERAGEA", { exact: true }).waitFor();
  await page.keyboard.press("Enter");
  await page.keyboard.type("A1)");
  await page.keyboard.press("Enter");
  await page.keyboard.type('=sumif(a:a,"<9 a",a1)');
  await page.keyboard.press("Enter");
  await page.keyboard.type("=sumif(a:a，“a”，a1）");
  await page.keyboard.press("Enter");
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  const saved = await openWorkbookBytes(host.saved[0] ?? new Uint8Array(), "a.xlsx");
  expect(cellsOf(saved)).toEqual({
    A1: 7,
    C1: "=SUM(A1:A9)",
    C2: "=AVERAGE(A1)",
    C3: '=SUMIF(A:A,"<9 a",A1)',
    C4: '=SUMIF(A:A,"a",A1)',
  });
  expect(problems).toEqual([]);
  await close();
});

const ROWS = `<row r="2"><c r="B2"><v>1</v></c><c r="C2"><v>2</v></c></row><row r="9"><c r="D9"><v>3</v></c></row>`;
const HIDDEN_ROWS = [1, 2, 4, 5, 6, 8].map((row) => `<row r="${row}" hidden="1"><c r="B${row}"><v>1</v></c></row>`);

test.each<[string, string, readonly (readonly [key: string, cell: string])[]]>([
  [
    "keys lead to the cells that people of other spreadsheets expect",
    ROWS,
    [
      ["ControlOrMeta+End", "D9"],
      ["Shift+Tab", "C9"],
      ["Shift+Enter", "C8"],
      ["Home", "A8"],
      ["Shift+Tab", "A8"],
      ["Tab", "B8"],
      ["Tab", "C8"],
      ["Enter", "A9"],
      ["ControlOrMeta+Home", "A1"],
    ],
  ],
  [
    "no key leads to a hidden cell",
    HIDDEN_ROWS.join(""),
    [
      ["ControlOrMeta+Home", "A3"],
      ["ControlOrMeta+End", "B7"],
      ["PageUp", "B3"],
    ],
  ],
])("%s", async (_, rows, walk) => {
  const { page, untilOpen, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows }]),
    name: "a.xlsx",
  });
  await untilOpen();
  const place = page.getByRole("textbox", { name: "名称框" });
  for (const [key, cell] of walk) {
    await page.keyboard.press(key);
    await expect.poll(() => place.inputValue(), { message: key }).toBe(cell);
  }
  expect(problems).toEqual([]);
  await close();
});

test("the first record below a frozen heading stays visible while it is selected, also if rows above it are hidden", async () => {
  const rows = Array.from({ length: 60 }, (_, at) => {
    const isHidden = at > 0 && at < 6;
    return `<row r="${at + 1}"${isHidden ? ' hidden="1"' : ""}><c r="A${at + 1}"><v>${at}</v></c></row>`;
  });
  const before = `<sheetViews><sheetView workbookViewId="0"><pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/></sheetView></sheetViews>`;
  const bytes = smallWorkbook([{ before, rows: rows.join("") }]);
  const { page, untilOpen, goTo, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  const place = page.getByRole("textbox", { name: "名称框" });
  const press = async (key: string, cell: string) => {
    await page.keyboard.press(key);
    await expect.poll(() => place.inputValue(), { message: key }).toBe(cell);
  };
  /**
   * The sheet only scrolls in the next frames, so this may take several clicks. Two in a row on the same cell would open
   * it.
   */
  const clickFirst = () =>
    expect
      .poll(async () => {
        await page.mouse.click(400, 400);
        await page.mouse.click(80, 228);
        return place.inputValue();
      })
      .toBe("A7");
  await press("ControlOrMeta+Home", "A7");
  await page.keyboard.type("5");
  await press("Enter", "A8");
  await clickFirst();
  await press("ControlOrMeta+ArrowDown", "A60");
  await press("ControlOrMeta+Home", "A7");
  await press("ArrowDown", "A8");
  await clickFirst();
  // A jump to another column doesn't scroll the rows.
  for (const cell of ["AZ12", "A12"]) await goTo(cell);
  await clickFirst();
  expect(problems).toEqual([]);
  await close();
});

test("a cell with a list validation accepts a typed item, and refuses a text that isn't in the list", async () => {
  const list = `<dataValidation type="list" showErrorMessage="1" sqref="A1:A9"><formula1>"Paid,Open"</formula1></dataValidation>`;
  const merges = '<mergeCells count="2"><mergeCell ref="A2:C2"/><mergeCell ref="A3:C3"/></mergeCells>';
  const bytes = smallWorkbook([{ after: `${merges}<dataValidations count="1">${list}</dataValidations>` }]);
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  // On a slow machine, the check can end before its message can be shown.
  const devTools = await page.context().newCDPSession(page);
  await devTools.send("Emulation.setCPUThrottlingRate", { rate: 8 });
  await page.keyboard.type("Paid", { delay: 100 });
  await page.keyboard.press("Enter");
  await page.keyboard.type("Lost", { delay: 100 });
  await page.keyboard.press("Enter");
  await page.getByRole("dialog").getByRole("button", { name: "确定" }).click();
  await dialogClosed(page);
  for (const word of ["Open", "Paid"]) {
    await page.keyboard.type(word, { delay: 100 });
    await page.keyboard.press("Enter");
  }
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  expect(cellsOf(await openWorkbookBytes(host.saved[0] ?? new Uint8Array(), "a.xlsx"))).toEqual({
    A1: "Paid",
    A2: "Open",
    A3: "Paid",
  });
  expect(problems).toEqual([]);
  await close();
});

test("a click on the arrow of the selected cell opens its list each time", async () => {
  const list = `<dataValidation type="list" sqref="B1:B9"><formula1>"Paid,Open"</formula1></dataValidation>`;
  const bytes = smallWorkbook([{ after: `<dataValidations count="1">${list}</dataValidations>` }]);
  const { page, untilOpen, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  const option = page.getByText("Paid", { exact: true });
  for (const y of [209, 249, 249]) {
    await page.mouse.click(130, y);
    await page.mouse.click(186, y);
    await option.waitFor();
    await page.keyboard.press("Escape");
    await option.waitFor({ state: "hidden" });
    await page.mouse.click(400, 300);
  }
  expect(problems).toEqual([]);
  await close();
});

test("no typed text is lost while a validation's formula still checks the previous cell", async () => {
  const rule = `<dataValidation type="custom" showErrorMessage="1" sqref="A1:D9"><formula1>LEN(A1)&lt;9</formula1></dataValidation>`;
  const bytes = smallWorkbook([{ after: `<dataValidations count="1">${rule}</dataValidations>` }]);
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  const devTools = await page.context().newCDPSession(page);
  await devTools.send("Emulation.setCPUThrottlingRate", { rate: 4 });
  for (const [word, key] of [
    ["Paid", "Enter"],
    ["Open", "Tab"],
    ["Next", "ArrowDown"],
  ] as const) {
    await page.keyboard.type(word);
    await page.keyboard.press(key);
  }
  for (const word of ["已付款", "未付款"]) {
    await compose(devTools, word);
    await page.keyboard.press("Enter");
  }
  await page.keyboard.type("much too long");
  await page.keyboard.press("Enter");
  // If the person is already typing into the next cell when an entry is refused, the message appears after that cell.
  await page.keyboard.type("ahead");
  await page.keyboard.press("Enter");
  await page.getByRole("dialog").getByRole("button", { name: "确定" }).click();
  await dialogClosed(page);
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  expect(cellsOf(await openWorkbookBytes(host.saved[0] ?? new Uint8Array(), "a.xlsx"))).toEqual({
    A1: "Paid",
    A2: "Open",
    B2: "Next",
    B3: "已付款",
    B4: "未付款",
    B6: "ahead",
  });
  expect(problems).toEqual([]);
  await close();
});

test("the keyboard can choose from a cell's list, filter a column and enter today's date", async () => {
  const list = `<dataValidation type="list" sqref="C1:C9"><formula1>"Paid,Open"</formula1></dataValidation>`;
  const rows = [5, 70, 76]
    .map((value, at) => `<row r="${at + 1}"><c r="A${at + 1}"><v>${value}</v></c></row>`)
    .join("");
  const after = `<autoFilter ref="A1:A3"/><dataValidations count="1">${list}</dataValidations>`;
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows, after }]),
    name: "a.xlsx",
  });
  await untilOpen();
  await page.keyboard.press("Alt+ArrowDown");
  await page.getByPlaceholder("使用空格分隔关键字").click();
  await page.keyboard.type("76");
  await page.keyboard.press("Enter");
  await page.getByPlaceholder("使用空格分隔关键字").waitFor({ state: "hidden" });

  const place = page.getByRole("textbox", { name: "名称框" });
  await place.fill("C1");
  await place.press("Enter");
  await expect.poll(() => place.inputValue()).toBe("C1");
  // The list begins with the cell's present value. At the third time, that is the last item.
  for (let time = 0; time < 3; time++) {
    await page.keyboard.press("Alt+ArrowDown");
    await page.getByText("Open", { exact: true }).waitFor();
    for (const key of ["ArrowDown", "Enter"]) await page.keyboard.press(key);
    await page.getByText("Open", { exact: true }).waitFor({ state: "hidden" });
  }
  await page.keyboard.press("Tab");
  await page.keyboard.press("ControlOrMeta+;");
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  const saved = await openWorkbookBytes(host.saved[0] ?? new Uint8Array(), "a.xlsx");
  expect(cellsOf(saved)).toMatchObject({ C1: "Open", D1: expect.any(Number) });
  expect(saved.file.sheets[0]?.filterColumns).toMatchObject([{ colId: 0, values: ["76"] }]);
  expect(problems).toEqual([]);
  await close();
});

test("text is pasted where it was requested, also if the selection has moved before the clipboard answers", async () => {
  const answers = [deferred<{ text: string }>(), deferred<{ text: string }>()];
  let asked = 0;
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({
    ...{ bytes: smallWorkbook([{ rows: '<row r="1"><c r="A1"><v>7</v></c></row>' }]), name: "a.xlsx" },
    answers: { readClipboard: () => answers[asked++]?.promise },
  });
  await untilOpen();
  for (const key of ["ArrowDown", "ControlOrMeta+v", "ArrowDown", "ControlOrMeta+v", "ArrowDown"])
    await page.keyboard.press(key);
  await expect.poll(() => asked).toBe(2);
  answers[1]?.resolve({ text: "42" });
  answers[0]?.resolve({ text: "41" });
  await page.getByText("有未保存的更改").waitFor();
  const place = page.getByRole("textbox", { name: "名称框" });
  await expect.poll(() => place.inputValue()).toBe("A4");
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  const cells = cellsOf(await openWorkbookBytes(host.saved[0] ?? new Uint8Array(), "a.xlsx"));
  expect(cells).toEqual({ A1: 7, A2: 41, A3: 42 });
  expect(problems).toEqual([]);
  await close();
});

test("text that is typed after a paste isn't overwritten when the clipboard answers late", async () => {
  const answer = deferred<{ text: string }>();
  const { page, untilOpen, save, problems, close } = await openWorkbookPage({
    ...{ bytes: smallWorkbook([{ rows: '<row r="1"><c r="A1"><v>7</v></c></row>' }]), name: "a.xlsx" },
    answers: { readClipboard: () => answer.promise },
  });
  await untilOpen();
  const press = async (...keys: readonly string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  await press("ArrowDown", "ControlOrMeta+v", "ArrowRight", "5", "Tab", "6");
  answer.resolve({ text: "1\t2\t3\t4" });
  await press("7", "Enter");
  await expect.poll(async () => cellsOf(await save())).toEqual({ A1: 7, A2: 1, B2: 5, C2: 67, D2: 4 });
  await press("ControlOrMeta+z", "ControlOrMeta+z", "ControlOrMeta+z");
  expect(cellsOf(await save())).toEqual({ A1: 7 });
  expect(problems).toEqual([]);
  await close();
});

test("a sort includes what was pasted before it, also when the clipboard answers late", async () => {
  const rows = [3, 2, 1].map((value, at) => `<row r="${at + 1}"><c r="A${at + 1}"><v>${value}</v></c></row>`);
  const answer = deferred<{ text: string }>();
  const { page, goTo, untilOpen, save, problems, close } = await openWorkbookPage({
    ...{ bytes: smallWorkbook([{ rows: rows.join("") }]), name: "a.xlsx" },
    answers: { readClipboard: () => answer.promise },
  });
  await untilOpen();
  await page.getByRole("tab", { name: "数据", exact: true }).click();
  await goTo("A2");
  await page.keyboard.press("ControlOrMeta+v");
  await page.getByRole("button", { name: /^升序/ }).first().click();
  await page.keyboard.press("ArrowDown");
  await page.keyboard.type("9\n");
  answer.resolve({ text: "0" });
  expect(cellsOf(await save())).toEqual({ A1: 0, A2: 1, A3: 9 });
  await page.keyboard.press("ControlOrMeta+z");
  await page.keyboard.press("ControlOrMeta+z");
  expect(cellsOf(await save())).toEqual({ A1: 3, A2: 0, A3: 1 });
  expect(problems).toEqual([]);
  await close();
});

test("copying a text that looks like a date changes the format of no cell", async () => {
  const styles = mainXml(
    "styleSheet",
    `<numFmts count="1"><numFmt numFmtId="164" formatCode="General"/></numFmts><fonts count="1"><font/></fonts>
    <fills count="1"><fill/></fills><borders count="1"><border/></borders><cellStyleXfs count="1"><xf/></cellStyleXfs>
    <cellXfs count="2"><xf/><xf numFmtId="164" applyNumberFormat="1"/></cellXfs>`,
  );
  const cells =
    '<c r="A1" s="1"><v>12</v></c><c r="B1" s="1" t="str"><v>2026.8.27</v></c><c r="C1" t="str"><v>1/2</v></c>';
  const bytes = smallWorkbook([{ rows: `<row r="1">${cells}</row>` }], {
    parts: [{ kind: "styles", path: "xl/styles.xml", content: styles }],
  });
  const { page, host, untilOpen, goTo, save, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  await goTo("A1:C1");
  await page.keyboard.press("ControlOrMeta+c");
  await expect.poll(() => host.clipboard.text).toBe("12\t2026.8.27\t1/2");
  await goTo("A2");
  await page.keyboard.press("ControlOrMeta+v");
  await page.getByText("有未保存的更改").waitFor();
  await goTo("A1");
  for (const key of ["1", "3", "Enter"]) await page.keyboard.press(key);
  const saved = await save();
  expect(cellsOf(saved)).toEqual({ A1: 13, B1: "2026.8.27", C1: "1/2", A2: 12, B2: "2026.8.27", C2: "1/2" });
  const formats = windowOf(saved).cells.map(({ styleIndex = 0 }) => saved.file.styles[styleIndex]?.numberFormat);
  expect(formats.filter((format = "General") => format !== "General")).toEqual([]);
  expect(problems).toEqual([]);
  await close();
});

const TOTAL = `<row r="1"><c r="A1"><v>7</v></c><c r="B1"><v>3</v></c><c r="C1"><f>SUM(A1:B1)</f><v>10</v></c></row>`;

test("a dialog has the keyboard focus before the page is drawn", async () => {
  const rows = [1, 2].map((value) => `<row r="${value}"><c r="A${value}"><v>${value}</v></c></row>`).join("");
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows }]),
    name: "a.xlsx",
  });
  await untilOpen();
  await goTo("A1");
  await page.evaluate("requestAnimationFrame = (draw) => setTimeout(() => draw(performance.now()), 1000)");
  await page.keyboard.press("ControlOrMeta+Minus");
  await page.keyboard.press("Enter");
  await dialogClosed(page);
  expect(cellsOf(await save())).toEqual({ A1: 2 });
  expect(problems).toEqual([]);
  await close();
});

test("after an invalid formula, the cell editor stays open, and the error is explained", async () => {
  const bytes = smallWorkbook([{ rows: TOTAL }, {}]);
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  const { keyboard } = page;
  const nameBox = page.getByRole("textbox", { name: /名称框/ });
  async function enter(cell: string, text: string) {
    await nameBox.fill(cell);
    await keyboard.press("Enter");
    await gridHasKeyboard(page);
    await keyboard.type(text);
    await keyboard.press("Enter");
  }
  await enter("A3", '="ab');
  await page.getByText("少了结尾的英文引号").first().waitFor();
  await page.mouse.click(500, 400);
  await page.getByText("Sheet2", { exact: true }).click();
  await keyboard.press("ControlOrMeta+s");
  await keyboard.type('c"');
  await keyboard.press("Enter");
  await expect.poll(() => nameBox.inputValue()).toBe("A4");

  await enter("A5", "=2*");
  await page.getByText("后面少了内容").first().waitFor();
  // Cells can still be selected for it.
  await page.mouse.click(90, 208);
  await keyboard.press("Enter");
  await expect.poll(() => nameBox.inputValue()).toBe("A6");
  await enter("B5", "=IF(A1>1;2;3)");
  await page.getByText("不要用分号").first().waitFor();
  await keyboard.press("Escape");
  // Clicking the tab works again after the sheet couldn't be shown.
  await page.getByText("Sheet2", { exact: true }).click();
  await page.getByRole("tab", { name: "Sheet2", selected: true }).waitFor();
  await page.getByText("Sheet1", { exact: true }).click();
  await enter("C5", "=SUM（A1，B1");

  await enter("D7", "9");
  host.clipboard = { text: "=1+\t=SUM（A1：B1" };
  await nameBox.fill("A7");
  await keyboard.press("Enter");
  await gridHasKeyboard(page);
  await keyboard.press("ControlOrMeta+v");
  await keyboard.press("ArrowRight");
  await keyboard.press("ArrowDown");
  const lastSaved = () => openWorkbookBytes(host.saved.at(-1) ?? bytes, "a.xlsx");
  await expect
    .poll(async () => {
      await keyboard.press("ControlOrMeta+s");
      return cellsOf(await lastSaved());
    })
    .toEqual({
      ...{ A1: 7, B1: 3, C1: "=SUM(A1:B1)", A3: '="abc"', A5: "=2*A1", C5: "=SUM(A1,B1)" },
      ...{ A7: "=1+", B7: "=SUM(A1:B1)", D7: 9 },
    });
  const saved = await lastSaved();
  expect(sheetXml(saved)).not.toContain("<f>1+");
  expect(problems).toEqual([]);
  await close();
});

test("a save that waits for the previous one doesn't interrupt typing", async () => {
  const written = deferred<void>();
  const { page, host, untilOpen, save, problems, close } = await openWorkbookPage({
    ...{ bytes: smallWorkbook([{}]), name: "a.xlsx" },
    answers: ({ answers }) => ({
      async acceptSavedBaseline(...request: never[]) {
        await written.promise;
        return answers.acceptSavedBaseline?.(...request);
      },
    }),
  });
  await untilOpen();
  await page.keyboard.type("11\n");
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  await page.keyboard.type("2");
  await page.keyboard.press("ControlOrMeta+s");
  await page.keyboard.type("22\n6");
  written.resolve();
  await expect.poll(() => host.saved.length).toBe(2);
  await page.keyboard.type("4\n7\n");
  expect(cellsOf(await save())).toEqual({ A1: 11, A2: 22, A3: 64, A4: 7 });
  expect(problems).toEqual([]);
  await close();
});

test("text in the cell editor is saved only when the workbook closes, and Escape still discards it", async () => {
  const told: boolean[] = [];
  const answers = { reportCloseSaveResult: (saved: boolean) => told.push(saved) };
  const { page, host, untilOpen, problems, emit, close } = await openWorkbookPage({
    ...{ bytes: smallWorkbook([{ rows: TOTAL }]), name: "a.xlsx", answers },
  });
  await untilOpen();
  const { keyboard } = page;
  const devTools = await page.context().newCDPSession(page);
  const saved = async () => cellsOf(await openWorkbookBytes(host.saved.at(-1) ?? new Uint8Array(), "a.xlsx"));
  async function hostSaves(staysOpen: boolean) {
    const count = told.length;
    await emit("onCloseSaveRequest", staysOpen);
    await expect.poll(() => told.length).toBe(count + 1);
    return saved();
  }
  await keyboard.type("8");
  await keyboard.press("Tab");
  await keyboard.press("Tab");
  await keyboard.type("77");
  const before = { A1: 8, B1: 3, C1: "=SUM(A1:B1)" };
  expect(await hostSaves(true)).toEqual(before);
  await keyboard.press("Escape");

  await keyboard.type("=SUM(A1:");
  expect(await hostSaves(false)).toEqual({ ...before, C1: "=SUM(A1:" });
  expect(sheetXml(await openWorkbookBytes(host.saved.at(-1) ?? new Uint8Array(), "a.xlsx"))).not.toContain("<f>");
  await keyboard.press("Escape");
  expect(await hostSaves(true)).toEqual(before);

  await keyboard.press("Tab");
  await devTools.send("Input.imeSetComposition", { text: "bei'zhu", selectionStart: 7, selectionEnd: 7 });
  const count = host.saved.length;
  await hostSaves(true);
  expect(host.saved.length).toBe(count);
  await devTools.send("Input.insertText", { text: "备注" });
  await keyboard.press("Enter");
  expect(await hostSaves(true)).toEqual({ ...before, D1: "备注" });
  expect([told.includes(false), problems]).toEqual([false, []]);
  await close();
});

test("text from another program is pasted as if it was typed, and keeps the formats of the cells", async () => {
  const styles = mainXml(
    "styleSheet",
    `<numFmts count="1"><numFmt numFmtId="170" formatCode="0.000"/></numFmts>
    <fonts count="2"><font><sz val="12"/><name val="宋体"/></font><font><b/><sz val="14"/><name val="宋体"/></font></fonts>
    <fills count="3"><fill/><fill/><fill><patternFill patternType="solid"><fgColor rgb="FFFFFF00"/></patternFill></fill></fills>
    <borders count="1"><border/></borders><cellStyleXfs count="1"><xf/></cellStyleXfs><cellXfs count="2"><xf/>
    <xf numFmtId="170" fontId="1" fillId="2" applyNumberFormat="1" applyFont="1" applyFill="1"/></cellXfs>`,
  );
  const bytes = smallWorkbook([{ rows: '<row r="1"><c r="A1" s="1"/><c r="B1" s="1"><v>7</v></c></row>' }], {
    parts: [{ kind: "styles", path: "xl/styles.xml", content: styles }],
  });
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  host.clipboard = { text: "甲\t1,234.5\t=B1*2\n乙\t50%" };
  await page.keyboard.press("ControlOrMeta+v");
  const lastSaved = () => openWorkbookBytes(host.saved.at(-1) ?? bytes, "a.xlsx");
  await expect
    .poll(async () => {
      await page.keyboard.press("ControlOrMeta+s");
      return cellsOf(await lastSaved());
    })
    .toEqual({ A1: "甲", B1: 1234.5, C1: "=B1*2", A2: "乙", B2: 0.5 });
  const saved = await lastSaved();
  const looks = windowOf(saved).cells.map(({ styleIndex = 0 }) => saved.file.styles[styleIndex]);
  const own = { bold: true, fontSize: 14, fillColor: "#FFFF00", numberFormat: "0.000" };
  const plain = { bold: false, fontFamily: "宋体", fontSize: 12 };
  expect(looks).toMatchObject([own, own, plain, plain, { ...plain, numberFormat: "0%" }]);
  expect(problems).toEqual([]);
  await close();
});

test("a text gets the same value and format if it is typed, pasted, or pasted in a web page's table", async () => {
  const bytes = smallWorkbook([{}], { before: '<workbookPr date1904="1"/>' });
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  const meanings = {
    "2024/3/15": 43904,
    "2024年4月1日": 43921,
    "￥88.8": 88.8,
    "1,234.5": 1234.5,
    "7.5%": 0.075,
    甲: "甲",
  };
  const texts = Object.keys(meanings);
  for (const text of texts) {
    await page.keyboard.type(text);
    await page.keyboard.press("Enter");
  }
  const rows = texts.map((text) => `<tr><td>${text}</td></tr>`).join("");
  const ways = [{ text: texts.join("\n") }, { text: "", html: `<table>${rows}</table>` }, { text: "2024/3/15\n" }];
  const saved = async () => {
    await page.keyboard.press("ControlOrMeta+s");
    return openWorkbookBytes(host.saved.at(-1) ?? bytes, "a.xlsx");
  };
  await page.keyboard.press("ControlOrMeta+Home");
  for (const [at, clipboard] of ways.entries()) {
    host.clipboard = clipboard;
    await page.keyboard.press("ArrowRight");
    await page.keyboard.press("ControlOrMeta+v");
    await expect.poll(async () => cellsOf(await saved())).toHaveProperty(`${"BCD"[at]}1`);
  }
  const expected = Object.values(meanings).flatMap((value, at) =>
    ["A", "B", "C"].map((column) => [`${column}${at + 1}`, value] as const),
  );
  const book = await saved();
  expect(cellsOf(book)).toEqual({ ...Object.fromEntries(expected), D1: meanings["2024/3/15"] });
  const formats = windowOf(book).cells.map(({ column, styleIndex = 0 }) => [
    column,
    book.file.styles[styleIndex]?.numberFormat,
  ]);
  const inColumn = (wanted: number) => formats.filter(([column]) => column === wanted).map(([, format]) => format);
  expect([inColumn(1), inColumn(2)]).toEqual([inColumn(0), inColumn(0)]);
  expect(problems).toEqual([]);
  await close();
});

test("a paste beyond the last row and column enlarges the sheet, and can be undone", async () => {
  const bytes = smallWorkbook([{ rows: '<row r="1500"><c r="A1500"><v>7</v></c></row>' }]);
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  const savedValues = async () => {
    const before = host.saved.length;
    await page.keyboard.press("ControlOrMeta+s");
    await expect.poll(() => host.saved.length).toBe(before + 1);
    const book = await openWorkbookBytes(host.saved.at(-1) ?? bytes, "a.xlsx");
    const range = { startRow: 1499, endRow: 1650, startColumn: 0, endColumn: 120 };
    return book.readRange({ sheetId: "sheet-1", range }).cells.map(({ row, column, value }) => [row, column, value]);
  };
  const [rows, columns] = [Array.from({ length: 150 }, (_, at) => at), Array.from({ length: 120 }, (_, at) => at)];
  host.clipboard = { text: rows.map((row) => columns.map((column) => row + column).join("\t")).join("\n") };
  const nameBox = page.getByRole("textbox", { name: "名称框" });
  await nameBox.fill("A1501");
  await nameBox.press("Enter");
  await page.keyboard.press("ControlOrMeta+v");
  await page.getByText("计数: 18,000").waitFor();
  const pasted = rows.flatMap((row) => columns.map((column) => [1500 + row, column, row + column]));
  expect(await savedValues()).toEqual([[1499, 0, 7], ...pasted]);
  await page.keyboard.press("ControlOrMeta+z");
  await page.getByText("计数: 18,000").waitFor({ state: "detached" });
  expect(await savedValues()).toEqual([[1499, 0, 7]]);
  expect(problems).toEqual([]);
  await close();
});

test("cells copied into another workbook keep their values, formats and formulas, but not conditional colours", async () => {
  const formats = ["#,##0.00", "0%", 'yyyy"年"m"月"d"日"', "@"];
  const styles = mainXml(
    "styleSheet",
    `<numFmts count="4">${formats.map((code, at) => `<numFmt numFmtId="${170 + at}" formatCode="${code.replaceAll('"', "&quot;")}"/>`).join("")}</numFmts>
    <fonts count="1"><font/></fonts><fills count="1"><fill/></fills><borders count="1"><border/></borders>
    <cellStyleXfs count="1"><xf/></cellStyleXfs>
    <cellXfs count="5"><xf/>${formats.map((_, at) => `<xf numFmtId="${170 + at}" applyNumberFormat="1"/>`).join("")}</cellXfs>
    <dxfs count="1"><dxf><fill><patternFill><bgColor rgb="FFFFC7CE"/></patternFill></fill></dxf></dxfs>`,
  );
  const rows = `<row r="1"><c r="A1" s="1"><v>1234.5678</v></c><c r="B1" s="2"><v>0.12345</v></c><c r="C1" s="3"><v>45383</v></c>
    <c r="D1" s="4" t="str"><v>2024-04-01</v></c><c r="E1"><f>A1*2</f><v>2469.1356</v></c></row>`;
  const rule = '<cfRule type="cellIs" dxfId="0" priority="1" operator="greaterThan"><formula>100</formula></cfRule>';
  const after = `<conditionalFormatting sqref="A1">${rule}</conditionalFormatting>`;
  const from = await openWorkbookPage({
    bytes: smallWorkbook([{ rows, after }], { parts: [{ kind: "styles", path: "xl/styles.xml", content: styles }] }),
    name: "a.xlsx",
  });
  await from.untilOpen();
  for (const key of ["Shift+ArrowRight", "Shift+ArrowRight", "Shift+ArrowRight", "Shift+ArrowRight", "ControlOrMeta+c"])
    await from.page.keyboard.press(key);
  await expect.poll(() => from.host.clipboard.html).toBeTruthy();
  const { clipboard } = from.host;
  await from.close();
  const bytes = smallWorkbook([{}], { before: '<workbookPr date1904="1"/>' });
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({ bytes, name: "b.xlsx" });
  await untilOpen();
  host.clipboard = clipboard;
  await page.keyboard.press("ControlOrMeta+v");
  const saved = () => openWorkbookBytes(host.saved.at(-1) ?? bytes, "b.xlsx");
  await expect
    .poll(async () => {
      await page.keyboard.press("ControlOrMeta+s");
      return cellsOf(await saved());
    })
    .toEqual({ A1: 1234.5678, B1: 0.12345, C1: 45383 - 1462, D1: "2024-04-01", E1: "=A1*2" });
  const book = await saved();
  expect(
    windowOf(book).cells.map(({ styleIndex = 0 }) => book.file.styles[styleIndex]?.numberFormat ?? "General"),
  ).toEqual([...formats, "General"]);
  expect(clipboard.html, "other programs get the rule's mark").toMatch(
    /background:\s*(?:#ffc7ce|rgb\(255, ?199, ?206\))/i,
  );
  expect(
    book.file.styles.flatMap(({ fillColor }) => fillColor ?? []),
    "it would stay for good",
  ).toEqual([]);
  expect(problems).toEqual([]);
  await close();
});

test("text that is typed before a filter's panel is ready gets into its search field, and Escape cancels the panel", async () => {
  const count = 5000;
  const records = Array.from({ length: count }, (_, at) => {
    const cells = `<c r="A${at + 2}"><v>${at}</v></c><c r="B${at + 2}"><f>COUNTIF(A$2:A$${count + 1},A${at + 2})</f><v>1</v></c>`;
    return `<row r="${at + 2}">${cells}</row>`;
  });
  const heads = `<row r="1"><c r="A1" t="str"><v>Number</v></c><c r="B1" t="str"><v>Times</v></c></row>`;
  const book = await openWorkbookPage({
    bytes: smallWorkbook([{ rows: heads + records.join(""), after: `<autoFilter ref="A1:B${count + 1}"/>` }]),
    name: "a.xlsx",
  });
  await book.untilOpen();
  const { page } = book;
  await page.waitForFunction(() => performance.getEntriesByName("workbook loaded").length > 0);
  const search = page.getByPlaceholder("使用空格分隔关键字");
  async function askForPanel(entry: string, heading: string) {
    await book.goTo("A2");
    for (const key of [entry, "Enter"]) await page.keyboard.press(key);
    await book.goTo(heading);
    await page.keyboard.press("Alt+ArrowDown");
    await page.keyboard.type("12");
  }
  await askForPanel("7", "B1");
  await expect.poll(() => search.inputValue()).toBe("12");
  await page.keyboard.press("Escape");
  await search.waitFor({ state: "detached" });
  await askForPanel("8", "B1");
  await page.keyboard.press("Escape");
  await book.goTo("D1");
  for (const key of ["3", "Enter"]) await page.keyboard.press(key);
  // The suggestions include the numbers that were just typed into this column.
  await askForPanel("9", "A1");
  await expect.poll(() => search.inputValue()).toBe("12");
  await page.keyboard.press("Escape");
  expect(cellsOf(await book.save())).toMatchObject({ A1: "Number", B1: "Times", A2: 9, D1: 3 });
  expect(book.problems).toEqual([]);
  await book.close();
});
