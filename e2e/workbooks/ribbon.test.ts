import { expect, test } from "vitest";
import { openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { deferred } from "../../shared/index.ts";
import { onlyTable, smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";
import { dialogClosed } from "../driver/index.ts";

const text = (address: string, value: string) => `<c r="${address}" t="str"><v>${value}</v></c>`;
const row = (number: number, name: string, sum: number | string) =>
  `<row r="${number}">${text(`A${number}`, name)}${
    typeof sum === "string" ? text(`B${number}`, sum) : `<c r="B${number}"><v>${sum}</v></c>`
  }</row>`;

const SALES = smallWorkbook([
  { name: "销售", rows: row(1, "姓名", "金额") + row(2, "张三", 120) + row(3, "李四", 455) + row(4, "王五", 98) },
]);

test("changes by the ribbon, the shortcuts and the dialogs are in the saved file", async () => {
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({ bytes: SALES, name: "销售.xlsx" });
  await untilOpen();
  const press = (name: string) => page.getByRole("button", { name, exact: true }).click();

  await goTo("B3");
  await page.getByRole("tab", { name: "数据" }).click();
  await press("降序");
  await page.getByRole("tab", { name: "开始" }).click();
  await goTo("A1:B1");
  await press("加粗");
  await goTo("B2:B4");
  await page.keyboard.press("ControlOrMeta+Shift+Digit4");
  await goTo("B5");
  await press("自动求和");
  await page.keyboard.press("Enter");
  await goTo("A2");
  await page.keyboard.press("ControlOrMeta+k");
  await page.getByRole("dialog").getByRole("textbox", { name: "地址" }).fill("example.com/li");
  await page.keyboard.press("Enter");
  await page.getByRole("tab", { name: "视图" }).click();
  await press("冻结窗格");
  await page.getByRole("menuitem", { name: "冻结首行" }).click();
  await press("标题");
  await press("从右到左显示");

  const saved = await save();
  const [sheet] = saved.file.sheets;
  const range = { startRow: 0, endRow: 4, startColumn: 0, endColumn: 1 };
  const { cells, hyperlinks } = saved.readRange({ sheetId: sheet?.id ?? "", range });
  const styleAt = (at: number, column: number) =>
    saved.file.styles[cells.find((cell) => cell.row === at && cell.column === column)?.styleIndex ?? 0];
  expect(cells.filter(({ column }) => column === 0).map(({ value }) => value)).toEqual([
    "姓名",
    "李四",
    "张三",
    "王五",
  ]);
  expect(cells.find(({ formula }) => formula)).toMatchObject({ row: 4, column: 1, formula: "=SUM(B2:B4)", value: 673 });
  expect(styleAt(0, 1)?.bold).toBe(true);
  expect(styleAt(2, 1)?.numberFormat).toBe('"¥"#,##0.00');
  expect(hyperlinks).toMatchObject([{ row: 1, column: 0, target: "https://example.com/li" }]);
  expect(sheet).toMatchObject({
    freeze: { frozenRows: 1, frozenColumns: 0 },
    showRowColHeaders: false,
    rightToLeft: true,
  });
  expect(problems).toEqual([]);
  await close();
});

test("a click outside the workbook's page closes an open menu, but not a dialog", async () => {
  const { page, emit, close, untilOpen } = await openWorkbookPage({ bytes: SALES, name: "销售.xlsx" });
  await untilOpen();
  await page.getByRole("button", { name: "文件", exact: true }).click();
  await page.getByRole("menu").waitFor();
  await emit("onChromePressed");
  await page.getByRole("menu").waitFor({ state: "detached" });
  await page.keyboard.press("ControlOrMeta+1");
  await page.getByRole("dialog").waitFor();
  await emit("onChromePressed");
  await page.keyboard.press("Escape");
  await dialogClosed(page);
  // The dialog's tabs have the focus at first.
  await page.keyboard.press("ControlOrMeta+1");
  await page.getByRole("tab", { name: "数字", exact: true }).and(page.locator(":focus")).waitFor();
  await page.keyboard.press("Enter");
  await dialogClosed(page);
  await close();
});

test("after a double click, the format painter stays active until Escape", async () => {
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({ bytes: SALES, name: "销售.xlsx" });
  await untilOpen();
  await goTo("A1");
  await page.getByRole("button", { name: "加粗", exact: true }).click();
  const painter = page.getByRole("button", { name: "格式刷", exact: true, pressed: true });
  await page.getByRole("button", { name: "格式刷", exact: true }).dblclick();
  await painter.waitFor();
  const grid = await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  const click = (at: number) => page.mouse.click((grid?.x ?? 0) + 80, (grid?.y ?? 0) + 10 + 20 * at);
  await click(2);
  await click(4);
  await page.keyboard.press("Escape");
  await painter.waitFor({ state: "detached" });
  await click(3);

  const { file, readRange } = await save();
  const range = { startRow: 0, endRow: 4, startColumn: 0, endColumn: 0 };
  const { cells } = readRange({ sheetId: file.sheets[0]?.id ?? "", range });
  expect(cells.map(({ styleIndex }) => file.styles[styleIndex ?? 0]?.bold === true)).toEqual([true, true, false, true]);
  expect(problems).toEqual([]);
  await close();
});

test("a new first row of a table gets the format of the other rows, and not that of the headings", async () => {
  const bytes = smallWorkbook([
    {
      rows: `<row r="1">${text("A1", "一季度")}</row>${row(2, "姓名", "金额")}${row(3, "张三", 120)}${row(4, "李四", 455)}`,
      ...onlyTable("业绩", "A2:B4", ["姓名", "金额"]),
    },
  ]);
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({ bytes, name: "业绩.xlsx" });
  await untilOpen();

  await goTo("A2:B2");
  await page.getByRole("button", { name: "加粗", exact: true }).click();
  await goTo("B3");
  await page.keyboard.press("Shift+Space");
  await page.keyboard.press("ControlOrMeta+Shift+Equal");

  const saved = await save();
  const [sheet] = saved.file.sheets;
  expect(sheet).toMatchObject({ tables: [{ range: { startRow: 1, endRow: 4 } }] });
  const range = { startRow: 1, endRow: 4, startColumn: 0, endColumn: 0 };
  const { cells } = saved.readRange({ sheetId: sheet?.id ?? "", range });
  const boldRows = cells.filter(({ styleIndex }) => saved.file.styles[styleIndex ?? 0]?.bold);
  expect(boldRows.map((cell) => cell.row)).toEqual([1]);
  expect(problems).toEqual([]);
  await close();
});

test("a theme that is chosen while the page still waits for its language is shown", async () => {
  const language = deferred<string>();
  const answers = { getTheme: () => "dark", getLanguage: () => language.promise };
  const { page, emit, untilOpen, close } = await openWorkbookPage({ bytes: SALES, name: "销售.xlsx", answers });
  const theme = () => page.locator("html").getAttribute("data-ui-theme");
  // The browser remembers the theme of the page before, so only the second one proves that the page listens.
  for (const [chosen, shown] of [
    ["dark", "dark"],
    ["light", "business"],
  ] as const) {
    await expect
      .poll(async () => {
        await emit("onThemeChanged", chosen);
        return theme();
      })
      .toBe(shown);
  }
  language.resolve("zh");
  await untilOpen();
  expect(await theme()).toBe("business");
  await close();
});
