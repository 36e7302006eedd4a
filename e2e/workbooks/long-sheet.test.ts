/** These tests load the workbook's page without the rest of the program. Its host runs in this process. */
import { expect, test } from "vitest";
import { openHalfRead } from "../../renderer/workbook/testing/half-read.ts";
import { gridHasKeyboard, openWorkbookPage, type WorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { mainXml, smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";
import { chooseColumnChart } from "../driver/index.ts";

const ROWS = 40_000;

/** A column of numbers, and their sum beside the first one. */
function longWorkbook(): Uint8Array {
  const rows = Array.from({ length: ROWS }, (_, at) => {
    const sum = at === 0 ? `<c r="B1"><f>SUM(A1:A${ROWS})</f><v>${(ROWS * (ROWS + 1)) / 2}</v></c>` : "";
    return `<row r="${at + 1}"><c r="A${at + 1}"><v>${at + 1}</v></c>${sum}</row>`;
  });
  return smallWorkbook([{ name: "数据", rows: rows.join("") }]);
}

const nameBox = ({ page }: WorkbookPage) => page.getByRole("textbox", { name: /名称框/ });

async function goTo(opened: WorkbookPage, address: string): Promise<void> {
  await gridHasKeyboard(opened.page);
  await nameBox(opened).fill(address);
  await nameBox(opened).press("Enter");
}

test("an edit at the end of a long sheet is saved with the formulas that depend on it", async () => {
  const opened = await openWorkbookPage({ bytes: longWorkbook(), name: "长表.xlsx" });
  const { page, host, problems } = opened;
  await page.waitForFunction(() => performance.getEntriesByName("workbook loaded").length > 0);
  await goTo(opened, `A1:A${ROWS}`);
  await page.getByRole("button", { name: "求和: 800,020,000" }).waitFor();
  await goTo(opened, `A${ROWS}`);
  await page.keyboard.type("0");
  await page.keyboard.press("Enter");
  await expect.poll(() => nameBox(opened).inputValue()).toBe(`A${ROWS + 1}`);
  await page.getByText("有未保存的更改").waitFor();
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  const saved = await openWorkbookBytes(host.saved[0]!, "a.xlsx");
  const valueAt = (row: number, column: number) =>
    saved.readRange({
      sheetId: "sheet-1",
      range: { startRow: row, endRow: row, startColumn: column, endColumn: column },
    }).cells[0]?.value;
  expect(valueAt(ROWS - 1, 0)).toBe(0);
  expect(valueAt(0, 1)).toBe((ROWS * (ROWS - 1)) / 2);
  expect(problems).toEqual([]);
  await opened.close();
});

test("a jump to the end of a list that is still loading leads to its last row, and so does text that is typed next", async () => {
  const { page, host, problems, readOn, close } = await openHalfRead(longWorkbook());
  await page.keyboard.press("ControlOrMeta+ArrowDown");
  await page.keyboard.type("5");
  await page.keyboard.press("Enter");
  await page.getByText("列表还在读取").first().waitFor();
  readOn();
  await page.getByText("有未保存的更改").waitFor();
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  const saved = await openWorkbookBytes(host.saved[0]!, "a.xlsx");
  const valueAt = (row: number) => {
    const range = { startRow: row, endRow: row, startColumn: 0, endColumn: 0 };
    return saved.readRange({ sheetId: "sheet-1", range }).cells[0]?.value;
  };
  expect([valueAt(0), valueAt(ROWS - 1)]).toEqual([1, 5]);
  expect(problems).toEqual([]);
  await close();
});

test.each(["ControlOrMeta+Shift+End", "ControlOrMeta+a"])(
  "%s selects all of a list that is still loading",
  async (keys) => {
    const { page, problems, readOn, close } = await openHalfRead(longWorkbook());
    await page.keyboard.press(keys);
    await page.getByText("列表还在读取").first().waitFor();
    readOn();
    await page.getByRole("button", { name: "求和: 1,600,040,000" }).waitFor();
    expect(problems).toEqual([]);
    await close();
  },
);

test("a sum below a list that is still loading includes all of it", async () => {
  const opened = await openHalfRead(longWorkbook());
  const { page, problems, readOn, close } = opened;
  await goTo(opened, `A${ROWS + 1}`);
  await page.keyboard.press("Alt+Equal");
  await page.keyboard.press("Enter");
  await page.getByText("列表还在读取").first().waitFor();
  readOn();
  await page.getByText("有未保存的更改").waitFor();
  const range = { startRow: ROWS, endRow: ROWS, startColumn: 0, endColumn: 0 };
  const { cells } = (await opened.save()).readRange({ sheetId: "sheet-1", range });
  expect(cells).toMatchObject([{ formula: `=SUM(A1:A${ROWS})` }]);
  expect(problems).toEqual([]);
  await close();
});

test("a filter on a list that is still loading includes all of it", async () => {
  const bytes = longWorkbook();
  const { page, host, problems, readOn, close } = await openHalfRead(bytes);
  await page.keyboard.press("ControlOrMeta+Shift+L");
  await page.getByText("列表还在读取").first().waitFor();
  readOn();
  await page.getByText("有未保存的更改").waitFor();
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  const saved = await openWorkbookBytes(host.saved[0]!, "a.xlsx");
  const range = { startRow: 0, endRow: 0, startColumn: 0, endColumn: 0 };
  expect(saved.readRange({ sheetId: "sheet-1", range }).autoFilter).toMatchObject({ startRow: 0, endRow: ROWS - 1 });
  expect(problems).toEqual([]);
  await close();
});

test("a wrapped heading with a filter arrow gets its full height when its sheet is loaded while another one is shown", async () => {
  const styles = '<cellXfs><xf/><xf applyAlignment="1"><alignment wrapText="1"/></xf></cellXfs>';
  const list = {
    rows: `<row r="1"><c r="A1" s="1" t="str"><v>Beleg Nr</v></c></row><row r="2"><c r="A2"><v>1</v></c></row>`,
    after: '<autoFilter ref="A1:A2"/>',
  };
  const bytes = smallWorkbook([list, { name: "汇总" }], {
    parts: [{ kind: "styles", path: "xl/styles.xml", content: mainXml("styleSheet", styles) }],
  });
  const opened = await openHalfRead(bytes);
  const { page, problems, readOn, close } = opened;
  await page.getByText("汇总", { exact: true }).click();
  readOn();
  await page.waitForFunction(() => performance.getEntriesByName("workbook loaded").length > 0);
  await page.getByText("Sheet1", { exact: true }).click();
  const { x = 0, y = 0 } = (await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox()) ?? {};
  // This is the second line of the heading. A row with a single line would end above it.
  await page.mouse.click(x + 60, y + 20 + 30);
  await expect.poll(() => nameBox(opened).inputValue()).toBe("A1");
  await page.mouse.click(x + 60, y + 20 + 50);
  await expect.poll(() => nameBox(opened).inputValue()).toBe("A2");
  expect(problems).toEqual([]);
  await close();
});

test("text that is typed while the recommended charts are loading doesn't get into a cell", async () => {
  const opened = await openHalfRead(longWorkbook());
  const { page, host, problems, readOn, close } = opened;
  await goTo(opened, "A2:A9");
  await page.getByRole("tab", { name: "插入" }).click();
  await page.getByRole("button", { name: "推荐的图表" }).click();
  await page.keyboard.type("7");
  await page.getByText("列表还在读取").first().waitFor();
  readOn();
  await chooseColumnChart(page);
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  const saved = await openWorkbookBytes(host.saved[0]!, "a.xlsx");
  expect(saved.file.visuals[0]?.chart?.series[0]?.values).toEqual([2, 3, 4, 5, 6, 7, 8, 9]);
  expect(problems).toEqual([]);
  await close();
});

test("in a workbook that is too large for the grid, cells that weren't loaded yet are also copied", async () => {
  const opened = await openWorkbookPage({
    bytes: longWorkbook(),
    name: "大表.xlsx",
    answers: ({ opened: book }) => ({
      selectWorkbook: () =>
        book && {
          ...book.file,
          sheets: book.file.sheets.map((sheet) => ({ ...sheet, storedCellCount: 10_000_000 })),
        },
    }),
  });
  const { page, host, untilOpen, problems, close } = opened;
  await untilOpen();
  await goTo(opened, "A1:A3000");
  await page.keyboard.press("ControlOrMeta+c");
  await expect.poll(() => host.clipboard.text?.trimEnd().split("\n").at(-1)).toBe("3000");
  expect(problems).toEqual([]);
  await close();
});
