import { expect, test } from "vitest";
import { openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import type { ColumnSpan } from "../../shared/workbook/index.ts";
import { type OpenedWorkbook, openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { windowOf } from "../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

function looksOf(saved: OpenedWorkbook) {
  const { cells } = windowOf(saved);
  const { styles } = saved.file;
  return Object.fromEntries(
    cells.map(({ row, column, formula, value, styleIndex = 0 }) => [
      `${"ABCDEF"[column]}${row + 1}`,
      [formula ?? value, styles[styleIndex]?.numberFormat ?? "General"],
    ]),
  );
}

test("the results of typed formulas get date, time and currency formats, which remain when only values are pasted", async () => {
  const rows = '<row r="1"><c r="A1"><v>1</v></c><c r="F1"><f>EDATE(A1,1)</f><v>32</v></c></row>';
  const bytes = smallWorkbook([{ rows }]);
  const book = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await book.untilOpen();
  const { keyboard } = book.page;
  const type = async (cell: string, ...entries: readonly string[]) => {
    await book.goTo(cell);
    for (const entry of entries) {
      await keyboard.type(entry);
      await keyboard.press("Enter");
    }
  };
  const pasteValues = async (cells: string) => {
    await book.goTo(cells);
    await keyboard.press("ControlOrMeta+c");
    await keyboard.press("ControlOrMeta+Shift+v");
  };
  const difference = '=DATE(2026,7,31)-DATEVALUE("2026/4/30")';
  await type("A1", "2026/1/5", "=EDATE(A1,1)", "=IF(A1>0,EDATE(A1,2),0)", difference);
  await type("B1", "9:00", "17:45", "=B2-B1");
  await type("C1", "¥1,200.50", "=C1*3", "=SUM(C1:C2)");
  await type("D1", "¥5", "¥6");
  await type("E1", "3", "4");
  await book.goTo("D1:E3");
  await keyboard.press("Alt+Equal");
  await pasteValues("A2:A3");
  await pasteValues("F1");
  /** Reads the saved workbook. A paste is finished a moment after its keys, and until then there is nothing to save. */
  const saved = async () => {
    await keyboard.press("ControlOrMeta+s");
    return looksOf(await openWorkbookBytes(book.host.saved.at(-1) ?? bytes, "a.xlsx"));
  };
  const day = "yyyy/m/d";
  await expect.poll(saved).toMatchObject({
    A2: [46058, day],
    A3: [46086, day],
    A4: [difference, "General"],
    // A cell from a received file keeps the format that the file specifies.
    F1: [46058, "General"],
    B3: ["=B2-B1", "h:mm"],
    C2: ["=C1*3", expect.stringContaining("¥")],
    C3: ["=SUM(C1:C2)", expect.stringContaining("¥")],
  });
  expect(book.problems).toEqual([]);
  await book.close();
});

test("a column that was widened automatically still is after the file was opened again", async () => {
  /** Types into a column with the default width, or into one whose width was set. */
  async function typeAndSave(bytes: Uint8Array, amount: string) {
    const { page, untilOpen, goTo, save, host, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
    await untilOpen();
    for (const cell of ["A1", "B1"]) {
      await goTo(cell);
      await page.keyboard.type(amount);
      await page.keyboard.press("Enter");
    }
    const { columnWidths = [] } = (await save()).file.sheets[0] ?? {};
    expect(problems).toEqual([]);
    await close();
    return { saved: host.saved.at(-1) ?? bytes, widths: [0, 1].map((at) => widthOf(columnWidths, at)) };
  }
  const widthOf = (spans: readonly ColumnSpan[], column: number) =>
    spans.find(({ startColumn, endColumn }) => startColumn <= column && endColumn >= column)?.width ?? 0;
  const before = '<cols><col min="2" max="2" width="6" customWidth="1"/></cols>';
  const first = await typeAndSave(smallWorkbook([{ before }]), "¥12,345,678.50");
  const second = await typeAndSave(first.saved, "¥12,345,678,901,234.50");
  expect([first.widths[1], second.widths[1]]).toEqual([6, 6]);
  expect(first.widths[0]).toBeGreaterThan(9);
  expect(second.widths[0]).toBeGreaterThan((first.widths[0] ?? 0) + 4);
});
