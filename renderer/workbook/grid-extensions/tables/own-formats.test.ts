import { Direction } from "@univerjs/core";
import { InsertRowCommand } from "@univerjs/sheets";
import { afterEach, expect, test, vi } from "vitest";
import { windowOf } from "../../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openForAgents } from "../../agents/testing/agent-on-file.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { showTableLooks } from "./shown-looks.ts";

afterEach(() => vi.unstubAllGlobals());

const sheetId = "sheet-1";
const ROWS = [5, 3, 4, 1, 2].map((value, at) => `<row r="${at + 2}"><c r="A${at + 2}"><v>${value}</v></c></row>`);
const BOOK = smallWorkbook([{ rows: `<row r="1"><c r="A1" t="str"><v>Units</v></c></row>${ROWS.join("")}` }]);

async function withTable() {
  const book = await openForAgents(BOOK);
  await book.change({ op: "add_table", sheetId, range: "A1:A6", name: "Sales" });
  return book;
}

test.each([
  ["a new table", withTable],
  ["a table of the file", async () => openLoaded((await (await withTable()).save()).bytes)],
])("inserting and removing rows writes no alternating colours into the cells of %s", async (_, open) => {
  const book = await open();
  const { workbook, runtime } = book;
  showTableLooks(runtime, { current: book.state });
  const sheet = workbook.getActiveSheet();
  sheet.getRange("A4").setBackgroundColor("#ff0000");
  // New rows are inserted as people do it, with the formats of the row above.
  for (const row of [2, 5, 8]) {
    const look = { s: sheet.getSheet().getCellRaw(row - 1, 0)?.s };
    await runtime.api.executeCommand(InsertRowCommand.id, {
      unitId: workbook.getId(),
      subUnitId: sheetId,
      direction: Direction.UP,
      range: { startRow: row, endRow: row, startColumn: 0, endColumn: sheet.getMaxColumns() - 1 },
      cellValue: { [row]: { 0: look } },
    });
  }
  const fillOf = (row: number) => sheet.getRange(row, 0).getCellStyleData()?.bg?.rgb || undefined;
  expect([0, 1, 2, 8].map((row) => Boolean(fillOf(row)))).toEqual([true, true, false, false]);
  const savedFills = async () => {
    const saved = await book.save();
    const fills = windowOf(saved).cells.map(({ styleIndex }) => saved.file.styles[styleIndex ?? 0]?.fillColor);
    return fills.filter(Boolean);
  };
  // These are the fills of the cell and of the new one below it.
  expect(await savedFills()).toEqual(["#FF0000", "#FF0000"]);
  sheet.getRange("A2:A8").sort({ column: 0, ascending: true });
  expect(await savedFills()).toEqual(["#FF0000", "#FF0000"]);
});

test("a new table looks as it will in the saved file", async () => {
  const book = await openForAgents(BOOK);
  await book.change({ op: "add_table", sheetId, range: "A1:A6", name: "Sales", style: "TableStyleMedium9" });
  const fillsIn = ({ runtime, state, workbook }: Pick<typeof book, "runtime" | "state" | "workbook">) => {
    showTableLooks(runtime, { current: state });
    return ["A1", "A2", "A3"].map((cell) => workbook.getActiveSheet().getRange(cell).getCellStyleData()?.bg?.rgb);
  };
  expect(fillsIn(book)).toEqual(fillsIn(await openLoaded((await book.save()).bytes)));
});
