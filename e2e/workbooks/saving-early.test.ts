import { expect, test } from "vitest";
import { gridHasKeyboard, openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

const ROWS = 2000;

test("a save right after inserting a row includes the new results of all formulas", async () => {
  const rows = Array.from({ length: ROWS }, (_, at) => {
    const row = at + 1;
    return `<row r="${row}"><c r="A${row}"><v>${row}</v></c><c r="B${row}"><f>A${row}*2</f></c><c r="C${row}"><f>SUM(B$1:B${row})</f></c></row>`;
  });
  const { page, host, problems } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows: rows.join("") }]),
    name: "台账.xlsx",
  });
  await page.waitForFunction(() => performance.getEntriesByName("workbook loaded").length > 0);
  await gridHasKeyboard(page);
  const nameBox = page.getByRole("textbox", { name: /名称框/ });
  await nameBox.fill("6:6");
  await nameBox.press("Enter");
  await page.keyboard.press("ControlOrMeta+Shift+Equal");
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  const saved = await openWorkbookBytes(host.saved[0]!, "a.xlsx");
  const range = { startRow: 0, endRow: ROWS, startColumn: 1, endColumn: 2 };
  const { cells } = saved.readRange({ sheetId: "sheet-1", range });
  const results = cells.filter(({ formula }) => formula).map(({ value }) => value);
  expect(results).toEqual(rows.flatMap((_, at) => [2 * (at + 1), (at + 1) * (at + 2)]));
  expect(problems).toEqual([]);
});
