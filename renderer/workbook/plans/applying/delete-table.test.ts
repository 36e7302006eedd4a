import { CopySheetCommand } from "@univerjs/sheets";
import { expect, test } from "vitest";
import { cellsOf, savedAndReopened, windowOf } from "../../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openForAgents } from "../../agents/testing/agent-on-file.ts";
import { showTableLooks } from "../../grid-extensions/tables/shown-looks.ts";

const [sheetId, other] = ["sheet-1", "sheet-2"];
const row = (number: number, name: string, units: string | number) =>
  `<row r="${number}"><c r="A${number}" t="str"><v>${name}</v></c><c r="B${number}"${
    typeof units === "string" ? ' t="str"' : ""
  }><v>${units}</v></c></row>`;
const BOOK = smallWorkbook([
  { name: "Data", rows: row(1, "Item", "Units") + row(2, "Pen", 3) + row(3, "Cup", 4) },
  { name: "Sum up", rows: "" },
]);

async function withTable() {
  const book = await openForAgents(BOOK);
  await book.change(
    { op: "add_table", sheetId, range: "A1:B3", name: "Sales" },
    { op: "set_range", sheetId, start: "C2", values: [["=Sales[[#This Row],[Units]]*2"]] },
    { op: "set_range", sheetId: other, start: "A1", values: [["=SUM(Sales[Units])"]] },
    { op: "add_defined_name", name: "AllUnits", ref: "Sales[Units]" },
  );
  return openForAgents((await book.save()).bytes);
}

test("a file's table can be converted to cells with the same formats and results", async () => {
  const book = await withTable();
  const remove = { op: "delete_table", sheetId, tableName: "sales" } as const;
  await book.change(remove);
  await book.runtime.api.undo();
  expect(book.pending()).toBe(0);
  await book.change(remove);
  const saved = await book.save();
  expect(saved.file.sheets.map(({ tables }) => tables)).toEqual([[], []]);
  expect(cellsOf(saved, sheetId)).toMatchObject({ C2: "=$B2*2" });
  expect(cellsOf(saved, other)).toEqual({ A1: "=SUM(Data!$B$2:$B$3)" });
  expect(saved.file.definedNames).toMatchObject([{ name: "AllUnits", formula: "Data!$B$2:$B$3" }]);
  const header = windowOf(saved).cells.find((cell) => cell.row === 0);
  expect(saved.file.styles[header?.styleIndex ?? 0]).toMatchObject({ bold: true, fillColor: expect.any(String) });
});

test("a new table has a filter, and undo removes both completely", async () => {
  const book = await openForAgents(BOOK);
  showTableLooks(book.runtime, { current: book.state });
  const filtered = () => book.sheet.getFilter()?.getRange().getA1Notation();
  const headerFill = () => book.sheet.getRange("B1").getCellStyleData()?.bg?.rgb || undefined;
  const add = { op: "add_table", sheetId, range: "A1:B3", name: "Sales" } as const;
  await book.change(add);
  expect([filtered(), headerFill()]).toEqual(["A1:B3", expect.any(String)]);
  await book.runtime.api.undo();
  expect([filtered(), headerFill(), book.pending()]).toEqual([undefined, undefined, 0]);
  await book.runtime.api.redo();
  const inFile = async () => String((await book.save()).package.parts.text("xl/tables/table1.xml"));
  expect(await inFile()).toContain("<autoFilter");
  book.sheet.getFilter()?.remove();
  expect(await inFile()).not.toContain("<autoFilter");
});

test("a copied sheet, or its copy, has no table that was removed from the source before", async () => {
  const book = await withTable();
  await book.change({ op: "delete_table", sheetId, tableName: "Sales" }, { op: "delete_sheet", sheetId: other });
  const { runtime, workbook } = book;
  for (const name of ["Copy", "Copy of the copy"]) {
    const [source] = workbook.getSheets().slice(-1);
    await runtime.api.executeCommand(CopySheetCommand.id, {
      unitId: workbook.getId(),
      subUnitId: source?.getSheetId(),
    });
    workbook.getSheets().at(-1)?.setName(name);
  }
  const { file } = await book.save();
  expect(file.sheets.map(({ tables }) => tables)).toEqual([[], [], []]);
});

test("formulas that weren't loaded in the page are converted too", async () => {
  const { opened } = await withTable();
  const saved = await savedAndReopened(opened, { tableRemovals: [{ sheetId, name: "Sales" }] });
  expect(cellsOf(saved, sheetId)).toMatchObject({ C2: "=$B2*2" });
  expect(cellsOf(saved, other)).toEqual({ A1: "=SUM(Data!$B$2:$B$3)" });
});
