/** These tests load the workbook's page without the rest of the program. Its host runs in this process. */
import { expect, test } from "vitest";
import { budgetWorkbook } from "../../renderer/previews/workbook/testing/budget.ts";
import { openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { cellsOf } from "../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

const STYLES = mainXml(
  "styleSheet",
  `<fonts count="1"><font><sz val="11"/><name val="Calibri"/></font></fonts><fills count="1"><fill/></fills>
  <borders count="1"><border/></borders><cellXfs count="2"><xf/><xf><protection locked="0"/></xf></cellXfs>`,
);

test("typing into a locked cell shows a message at the first key, and Tab moves between unlocked cells", async () => {
  const sheet = {
    rows: '<row r="1"><c r="A1"><v>7</v></c><c r="B1" s="1"><v>8</v></c></row><row r="3"><c r="D3" s="1"/></row>',
    after: '<sheetProtection sheet="1"/>',
  };
  const bytes = smallWorkbook([sheet], { parts: [{ kind: "styles", path: "xl/styles.xml", content: STYLES }] });
  const { page, untilOpen, save, problems, close } = await openWorkbookPage({ bytes, name: "保护.xlsx" });
  await page.waitForFunction(() => performance.getEntriesByName("workbook loaded").length > 0);
  await untilOpen();
  await page.keyboard.type("42");
  await page.getByText("工作表受保护，锁定的单元格不能更改").first().waitFor();
  expect(await page.getByText("有未保存的更改").count()).toBe(0);
  for (const text of ["42", "43"]) {
    await page.keyboard.press("Tab");
    await page.keyboard.type(text);
  }
  await page.keyboard.press("Shift+Tab");
  await page.keyboard.type("44");
  await page.keyboard.press("Enter");
  await page.getByText("有未保存的更改").waitFor();
  expect(cellsOf(await save())).toEqual({ A1: 7, B1: 44, D3: 43 });
  expect(problems).toEqual([]);
  await close();
});

test("a chart on a protected sheet can't be deleted", async () => {
  const { page, untilOpen, problems, close } = await openWorkbookPage({ bytes: budgetWorkbook(), name: "预算.xlsx" });
  await page.waitForFunction(() => performance.getEntriesByName("workbook loaded").length > 0);
  await untilOpen();
  await page.getByRole("tab", { name: "审阅" }).click();
  await page.getByRole("button", { name: "保护工作表", exact: true }).click();
  const objects = page.locator("[data-visual]");
  await objects.first().click();
  await page.locator("[data-visual]:focus").waitFor();
  await page.keyboard.press("Delete");
  await page.getByText("工作表受保护，图表、图片和形状不能更改").first().waitFor();
  expect(await objects.count()).toBe(4);
  expect(problems).toEqual([]);
  await close();
});
