import { expect, test } from "vitest";
import { openHalfRead } from "../../renderer/workbook/testing/half-read.ts";
import { gridHasKeyboard, openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { deferred } from "../../shared/index.ts";
import type { WorkbookClipboardContent } from "../../shared/workbook/index.ts";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { cellsOf } from "../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

const LIST = `<row r="1"><c r="A1"><v>1</v></c><c r="D1"><f>SUM(A1:A3)</f></c></row>
  <row r="2"><c r="A2"><v>2</v></c></row><row r="3"><c r="A3"><v>3</v></c></row>`;

/** A sort that waits for the result of the formula, which is only computed after `readOn`. */
async function sortEarly() {
  const opened = await openHalfRead(smallWorkbook([{ rows: LIST }]));
  const { page } = opened;
  await page.getByRole("tab", { name: "数据", exact: true }).click();
  await opened.goTo("A1");
  await page.keyboard.type("5000");
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: /^降序/ }).first().click();
  const waiting = page.getByText("公式还在计算，算完后继续…").first();
  await waiting.waitFor();
  return { ...opened, waiting };
}

test("an undo cancels a sort that still waits for results, and not what was typed before it", async () => {
  const { page, waiting, readOn, save, problems, close } = await sortEarly();
  await page.keyboard.press("ControlOrMeta+z");
  await waiting.waitFor({ state: "detached" });
  readOn();
  expect(cellsOf(await save())).toMatchObject({ A1: 5000, A2: 2, A3: 3 });
  expect(problems).toEqual([]);
  await close();
});

test("a save while a sort waits for results contains the sorted list", async () => {
  const { page, host, readOn, problems, close } = await sortEarly();
  await page.keyboard.press("ControlOrMeta+s");
  readOn();
  await expect.poll(() => host.saved.length).toBe(1);
  expect(cellsOf(await openWorkbookBytes(host.saved[0]!, "a.xlsx"))).toMatchObject({ A1: 5000, A2: 3, A3: 2 });
  expect(problems).toEqual([]);
  await close();
});

test("an undo and a save wait for a paste that was requested before them", async () => {
  let clipboard = deferred<WorkbookClipboardContent>();
  const opened = await openWorkbookPage({
    bytes: smallWorkbook([{}]),
    name: "a.xlsx",
    answers: { readClipboard: () => clipboard.promise },
  });
  const { page, host, problems } = opened;
  const { keyboard } = page;
  await opened.untilOpen();
  await keyboard.type("1");
  await keyboard.press("Enter");
  async function paste(text: string, next: string): Promise<void> {
    clipboard = deferred();
    await keyboard.press("ControlOrMeta+v");
    await keyboard.press(next);
    // By now, any command that was executed too early would have had an effect.
    await page.waitForTimeout(500);
    clipboard.resolve({ text });
  }
  await paste("taken back", "ControlOrMeta+z");
  await gridHasKeyboard(page);
  expect(cellsOf(await opened.save())).toEqual({ A1: 1 });
  await paste("saved", "ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(2);
  expect(cellsOf(await openWorkbookBytes(host.saved[1]!, "a.xlsx"))).toEqual({ A1: 1, A2: "saved" });
  expect(problems).toEqual([]);
  await opened.close();
});
