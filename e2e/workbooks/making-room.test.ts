import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";
import { threadWithFiles } from "../conversation/preview-samples.ts";
import { panelTab, startChat, workbookInPanel, workbookWithKeys } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

const sheet = (value: number) => smallWorkbook([{ rows: `<row r="1"><c r="A1"><v>${value}</v></c></row>` }]);

test("a changed workbook isn't replaced by the next one before it is saved", async () => {
  const chat = await startChat(testHome(), { QUORVEL_XLSX_MAX_RESIDENT_SURFACES: "1" });
  const { open, pathOf } = await threadWithFiles(chat, { "一月.xlsx": sheet(1), "二月.xlsx": sheet(2) });
  const before = readFileSync(pathOf("一月.xlsx"));
  await open("一月.xlsx");
  const page = await workbookWithKeys(chat, "一月.xlsx");
  await page.getByRole("button", { name: "加粗" }).press("Enter");
  const unsaved = panelTab(chat.page, "一月.xlsx").locator("..").getByRole("img", { name: "有未保存的更改" });
  await unsaved.waitFor();
  await open("二月.xlsx");
  await chat.page.getByText("最多可同时打开 1 份 Excel 工作簿").first().waitFor();
  expect(readFileSync(pathOf("一月.xlsx"))).toEqual(before);
  await panelTab(chat.page, "一月.xlsx").click();
  await page.getByRole("button", { name: "保存", exact: true }).click();
  await unsaved.waitFor({ state: "detached" });
  await panelTab(chat.page, "二月.xlsx").click();
  const next = await workbookInPanel(chat, "二月.xlsx");
  const { file } = await openWorkbookBytes(readFileSync(pathOf("一月.xlsx")), "a.xlsx");
  expect(file.styles).toContainEqual(expect.objectContaining({ bold: true }));
  // A workbook that is still loading doesn't cause another one to be closed.
  await next.waitForFunction(() => performance.getEntriesByName("workbook loaded").length > 0);
  await panelTab(chat.page, "一月.xlsx").click();
  await workbookInPanel(chat, "一月.xlsx");
});
