import { afterAll, expect, test } from "vitest";
import { budgetWorkbook } from "../../renderer/previews/workbook/testing/budget.ts";
import { closeBrowser, openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { workbookExportPdfRequestSchema } from "../../shared/workbook/index.ts";

afterAll(closeBrowser);

test("what lies over the cells is printed with them, on the pages where it lies", async () => {
  const sent: unknown[] = [];
  const exportPdf = (request: unknown) => {
    sent.push(request);
    return { canceled: true };
  };
  const { page, problems, close } = await openWorkbookPage({
    bytes: budgetWorkbook(),
    name: "预算.xlsx",
    answers: { exportPdf },
  });
  await page.getByText("已打开 预算.xlsx").first().waitFor();
  await page.getByRole("button", { name: "文件" }).first().click();
  await page.getByText("导出为 PDF…").click();
  await expect.poll(() => sent.length, { timeout: 20_000 }).toBe(1);
  const { html } = workbookExportPdfRequestSchema.parse(sent[0]);
  const pages = html.split("<table").slice(1);
  expect(pages.map((each) => [each.includes("108.00%"), each.includes("预算与实际")])).toEqual([
    [true, false],
    [false, true],
  ]);
  expect(problems).toEqual([]);
  await close();
});
