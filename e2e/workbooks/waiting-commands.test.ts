import { afterAll, expect, test } from "vitest";
import { closeBrowser, gridHasKeyboard, openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { deferred } from "../../shared/index.ts";
import type { WorkbookClipboardContent } from "../../shared/workbook/index.ts";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { cellsOf } from "../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

afterAll(closeBrowser);

const ROWS = 1500;

test("an undo takes back the sort that still waits for results, and not what was typed before it", async () => {
  const rows = Array.from({ length: ROWS }, (_, at) => {
    const row = at + 1;
    const formula = `SUMPRODUCT(($A$1:$A$${ROWS}&gt;A${row})*($A$1:$A$${ROWS}&lt;A$1))`;
    return `<row r="${row}"><c r="A${row}"><v>${row}</v></c><c r="B${row}"><f>${formula}</f><v>0</v></c></row>`;
  });
  const opened = await openWorkbookPage({ bytes: smallWorkbook([{ rows: rows.join("") }]), name: "a.xlsx" });
  const { page, problems } = opened;
  const { keyboard } = page;
  await page.waitForFunction(() => performance.getEntriesByName("workbook loaded").length > 0);
  await gridHasKeyboard(page);
  await page.getByRole("tab", { name: "数据", exact: true }).click();
  await opened.goTo("A1");
  await keyboard.type("5000");
  await keyboard.press("Enter");
  await page.getByRole("button", { name: /^降序/ }).first().click();
  const waiting = page.getByText("公式还在计算，算完后继续…").first();
  await waiting.waitFor();
  await keyboard.press("ControlOrMeta+z");
  await waiting.waitFor({ state: "detached" });
  const { A1, A2, A3 } = cellsOf(await opened.save());
  expect([A1, A2, A3]).toEqual([5000, 2, 3]);
  expect(problems).toEqual([]);
  await opened.close();
});

test("an undo and a save that are asked for after a paste come after it", async () => {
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
