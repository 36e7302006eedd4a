import { expect, test } from "vitest";
import { openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { cellsOf } from "../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

/**
 * A list of numbers with formulas that use their own row and a cell beside the list. The filter hides the even numbers.
 */
function filteredList(count: number): Uint8Array {
  const records = Array.from({ length: count }, (_, at) => {
    const [row, number] = [at + 2, at + 1];
    const cells = `<c r="A${row}"><v>${number % 2}</v></c><c r="B${row}"><v>${number}</v></c>`;
    const formula = `<c r="C${row}"><f>B${row}*$E$1</f><v>${number * 10}</v></c>`;
    return `<row r="${row}"${number % 2 ? "" : ' hidden="1"'}>${cells}${formula}</row>`;
  });
  const heads = ["Odd", "Number", "Tenfold"].map((head, at) => `<c r="${"ABC"[at]}1" t="str"><v>${head}</v></c>`);
  return smallWorkbook([
    {
      rows: `<row r="1">${heads.join("")}<c r="E1"><v>10</v></c></row>${records.join("")}`,
      after: `<autoFilter ref="A1:C${count + 1}"><filterColumn colId="0"><filters><filter val="1"/></filters></filterColumn></autoFilter>`,
    },
    { name: "Copy" },
  ]);
}

test.each([
  ["short", 6],
  ["long", 7000],
])("the visible rows of a %s filtered list are pasted as values, and with formulas on request", async (_, count) => {
  const { page, host, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: filteredList(count),
    name: "a.xlsx",
  });
  await untilOpen();
  await page.waitForFunction(() => performance.getEntriesByName("workbook loaded").length > 0);
  await goTo(`A1:C${count + 1}`);
  await page.keyboard.press("ControlOrMeta+c");
  await expect.poll(() => host.clipboard.text?.split("\n").length).toBe(count / 2 + 1);
  await goTo("Copy!A1");
  await page.keyboard.press("ControlOrMeta+v");
  await page.getByText(`计数: ${(3 * (count / 2 + 1)).toLocaleString("en-US")}`).waitFor();
  const values = cellsOf(await save(), "sheet-2");
  expect(values).toMatchObject({ A1: "Odd", C1: "Tenfold", B2: 1, C2: 10, B3: 3, C3: 30, B4: 5, C4: 50 });
  await goTo("Copy!A1");
  await page.getByRole("button", { name: "粘贴选项" }).click();
  await page.getByRole("menuitem", { name: "粘贴公式" }).click();
  // The other sheet has no factor, so the sum of the last column is 0.
  await page.getByText(`求和: ${(count / 2 + (count / 2) ** 2).toLocaleString("en-US")}`).waitFor();
  expect(cellsOf(await save(), "sheet-2")).toMatchObject({ B3: 3, C3: "=B3*$E$1" });
  expect(problems).toEqual([]);
  await close();
});

test("cells that are cut from a filtered list are moved with the hidden ones, and stay in adjacent rows", async () => {
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: filteredList(6),
    name: "a.xlsx",
  });
  await untilOpen();
  await page.waitForFunction(() => performance.getEntriesByName("workbook loaded").length > 0);
  await goTo("B2:C7");
  await page.keyboard.press("ControlOrMeta+x");
  await goTo("G2");
  await page.keyboard.press("ControlOrMeta+v");
  await page.getByText("计数: 6", { exact: false }).waitFor();
  const numbers = [1, 2, 3, 4, 5, 6];
  const cells = Object.fromEntries(
    numbers.flatMap((number) => [
      [`G${number + 1}`, number],
      [`H${number + 1}`, `=G${number + 1}*$E$1`],
    ]),
  );
  const moved = cellsOf(await save());
  expect(moved).toMatchObject(cells);
  expect(moved).not.toHaveProperty("B7");
  expect(problems).toEqual([]);
  await close();
});

test("cells are pasted into the selected row and the next ones, also if a filter hides them", async () => {
  const bytes = filteredList(6);
  const { page, host, untilOpen, goTo, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  await page.waitForFunction(() => performance.getEntriesByName("workbook loaded").length > 0);
  async function cells() {
    await page.keyboard.press("ControlOrMeta+s");
    return cellsOf(await openWorkbookBytes(host.saved.at(-1) ?? bytes, "a.xlsx"));
  }
  await goTo("B4");
  await page.keyboard.press("ControlOrMeta+c");
  await goTo("G3");
  await page.keyboard.press("ControlOrMeta+v");
  await expect.poll(cells).toMatchObject({ G3: 3 });
  await goTo("B4:B6");
  await page.keyboard.press("ControlOrMeta+c");
  await goTo("H3");
  await page.keyboard.press("ControlOrMeta+v");
  await expect.poll(cells).toMatchObject({ H3: 3, H4: 5 });
  expect(problems).toEqual([]);
  await close();
});
