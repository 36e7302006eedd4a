import { expect, test } from "vitest";
import { openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

const text = (at: string, value: string) => `<c r="${at}" t="str"><v>${value}</v></c>`;
const row = (at: number, region: string, units: number) =>
  `<row r="${at}">${text(`A${at}`, region)}<c r="B${at}"><v>${units}</v></c></row>`;
const LIST = `<row r="1">${text("A1", "地区")}${text("B1", "数量")}</row>${row(2, "东", 1)}${row(3, "西", 2)}`;

test("a dialog returns after a range was selected for it with the mouse, also on a sheet that had no selection", async () => {
  const bytes = smallWorkbook([
    { name: "说明", rows: "" },
    { name: "数据", rows: LIST },
  ]);
  const { page, untilOpen, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  await page.getByText("数据", { exact: true }).last().click();
  await page.getByRole("tab", { name: "插入", exact: true }).click();
  await page.getByRole("button", { name: "数据透视表" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "在表格中选择" }).first().click();
  const grid = await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  if (!grid) throw new Error("The grid is not in sight.");
  // This selects the cells from A1 to B3, which begin after the headings.
  await page.mouse.move(grid.x + 46 + 20, grid.y + 20 + 10);
  await page.mouse.down();
  await page.mouse.move(grid.x + 46 + 84, grid.y + 20 + 50, { steps: 4 });
  await page.mouse.up();
  await page.getByRole("dialog").getByRole("button", { name: "确定" }).click();
  await expect
    .poll(() => page.getByRole("dialog").getByRole("textbox").first().inputValue())
    .toMatch(/^='?数据'?!\$A\$1:\$B\$3$/);
  // The cells that were selected when the dialog was opened are selected again.
  await page.keyboard.press("Escape");
  await expect.poll(() => page.getByRole("textbox", { name: "名称框" }).inputValue()).toBe("A1");
  expect(problems).toEqual([]);
  await close();
});
