/** Tests of the workbook's page in a narrow window, which has little space for the ribbon. */
import { expect, test } from "vitest";
import { openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { cellsOf } from "../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

test("a folded group of the ribbon closes after a command, which applies to the whole selection", async () => {
  const rows = '<row r="2"><c r="B2"><v>3</v></c></row><row r="3"><c r="B3"><v>4</v></c></row>';
  const bytes = smallWorkbook([{ rows }]);
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({ bytes, name: "窄.xlsx", width: 640 });
  await page.waitForFunction(() => performance.getEntriesByName("workbook loaded").length > 0);
  await untilOpen();
  const nameBox = page.getByRole("textbox", { name: "名称框" });
  await nameBox.fill("B3");
  await nameBox.press("Enter");
  await expect.poll(() => nameBox.evaluate((box) => box === document.activeElement)).toBe(false);
  await page.keyboard.press("Shift+ArrowUp");

  const group = page.getByRole("dialog", { name: "编辑" });
  await page.getByRole("button", { name: "编辑", exact: true }).click();
  await group.getByRole("button", { name: /^清除/ }).first().click();
  await page.getByRole("menuitem", { name: /内容/ }).click();
  await group.waitFor({ state: "detached" });
  // The name box shows the cell that is being edited, and not the first selected one.
  await expect.poll(() => nameBox.inputValue()).toBe("B3");
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  expect(cellsOf(await openWorkbookBytes(host.saved[0] ?? new Uint8Array(), "窄.xlsx"), "sheet-1")).toEqual({});
  expect(problems).toEqual([]);
  await close();
});
