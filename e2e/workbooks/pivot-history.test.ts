import { expect, test } from "vitest";
import { openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { cellsOf, windowOf } from "../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

/**
 * The number of times that a key is pressed, which is more than there are steps. These are three: the sheet with the
 * table, a changed record and a refresh.
 */
const MAX_STEPS = 4;

const text = (at: string, value: string) => `<c r="${at}" t="str"><v>${value}</v></c>`;
const record = (row: number, region: string, units: number) =>
  `<row r="${row}">${text(`A${row}`, region)}<c r="B${row}"><v>${units}</v></c></row>`;

test("a pivot table is saved as it is shown after undo and redo, also across saves", async () => {
  const titles = `<row r="1">${text("A1", "Region")}${text("B1", "Units")}</row>`;
  const rows = [titles, record(2, "East", 1), record(3, "West", 2), record(4, "East", 4)].join("");
  const bytes = smallWorkbook([{ name: "Sales", rows }]);
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  const tab = (name: string) => page.getByRole("tab", { name, exact: true }).click();
  const sheetTab = (name: string) => page.getByText(name, { exact: true }).last().click();
  /** The pivot table's cells in the saved file, and the items that it shows according to the file. */
  async function saved() {
    const book = await save();
    const sheet = book.file.sheets[1];
    const pivots = sheet?.pivotTables.map(({ path, cachePath, outputRef }) => {
      const { fields, fieldItems, rowLines } = book.readPivotDefinition({ path, cachePath: cachePath ?? "" });
      const shown = rowLines.map(({ members: [at] }) => fieldItems[0]?.[at ?? -1]?.x ?? -1);
      return [outputRef, ...shown.map((item) => fields[0]?.sharedItems[item])];
    });
    // The colours come from the table's style, so the cells should have none.
    const fills =
      sheet && windowOf(book, sheet.id).cells.map((cell) => book.file.styles[cell.styleIndex ?? 0]?.fillColor);
    return sheet && { ...cellsOf(book, sheet.id), pivots, fills: fills?.filter((fill) => fill !== undefined) };
  }
  const press = async (keys: string) => {
    for (let step = 0; step < MAX_STEPS; step++) await page.keyboard.press(keys);
  };
  const header = { A3: "Region", B3: "求和项:Units", fills: [] };
  const made = {
    ...{ ...header, A4: "East", B4: 5, A5: "West", B5: 2, A6: "总计", B6: 7 },
    pivots: [["A3:B6", "East", "West", undefined]],
  };
  const refreshed = {
    ...{ ...header, A4: "East", B4: 5, A5: "North", B5: 2, A6: "总计", B6: 7 },
    pivots: [["A3:B6", "East", "North", undefined]],
  };

  await tab("插入");
  await page.getByRole("button", { name: "数据透视表" }).click();
  // Before that, the text names a source with a single field.
  await page.getByRole("dialog").getByRole("textbox").first().fill("");
  await page.keyboard.type("=Sales!$A$1:$B$4", { delay: 30 });
  await page.getByRole("dialog").getByRole("button", { name: "确定" }).click();
  await page.getByText("透视表1", { exact: true }).last().waitFor();
  expect(await saved()).toEqual(made);
  await sheetTab("Sales");
  await goTo("A3");
  await page.keyboard.type("North");
  await page.keyboard.press("Enter");
  await sheetTab("透视表1");
  await goTo("A4");
  await tab("数据透视表");
  await page.getByRole("button", { name: "刷新", exact: true }).click();
  expect(await saved()).toEqual(refreshed);

  // The keys are pressed before the page knows that its file was written.
  const devTools = await page.context().newCDPSession(page);
  await devTools.send("Emulation.setCPUThrottlingRate", { rate: 4 });
  await press("ControlOrMeta+z");
  await press("ControlOrMeta+y");
  expect(await saved()).toEqual(refreshed);
  await press("ControlOrMeta+z");
  expect(await saved()).toBeUndefined();
  await press("ControlOrMeta+y");
  expect(await saved()).toEqual(refreshed);
  await page.keyboard.press("ControlOrMeta+z");
  expect(await saved()).toEqual(made);
  expect(problems).toEqual([]);
  await close();
});
