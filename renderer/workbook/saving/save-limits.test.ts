/**
 * A save must accept all changes that people can make. If it refused a single one, none of the changes could be saved.
 */
import { expect, test } from "vitest";
import { cellArea } from "../../../shared/workbook/index.ts";
import { openWorkbookBytes, saveWorkbookFile } from "../../../xlsx-runtime/file/index.ts";
import { EditTransfers } from "../../../xlsx-runtime/sidecar/transfers.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { CellEdits, cellKey, type JournalCell, journalCellEdits } from "../journal/index.ts";
import { type TransferBridge, transferSaveEdits } from "./edit-transfer.ts";
import { openInGrid } from "./testing/file-in-grid.ts";

const plain = { bold: false, italic: false, underline: false, strikethrough: false };
const number = (row: number) => `<row r="${row}"><c r="A${row}"><v>${row}</v></c></row>`;

test("long filter criteria, hundreds of conditional formats and long font names are saved", async () => {
  const book = await openInGrid(smallWorkbook([{ rows: number(1) + number(2) }]));
  const { sheet } = book;
  const long = "long ".repeat(100);
  sheet.getRange("A1:B3").createFilter();
  sheet.getFilter()?.setColumnFilterCriteria(1, { colId: 1, filters: { filters: [long] } });
  const rule = () => sheet.newConditionalFormattingRule().whenNumberGreaterThan(15).setBold(true);
  for (let at = 0; at < 501; at++)
    sheet.addConditionalFormattingRule(
      rule()
        .setRanges([sheet.getRange(at % 30, 1).getRange()])
        .build(),
    );
  const fonts = `ui-sans-serif, system-ui, -apple-system, "Segoe UI", "Noto Sans"${', "Apple Color Emoji"'.repeat(9)}`;
  sheet.getRange("A1").setFontFamily(fonts);
  const saved = await book.save();
  expect(saved.file.sheets[0]?.filterColumns).toEqual([{ colId: 1, values: [long] }]);
  expect(saved.file.styles.at(-1)?.fontFamily).toBe("Segoe UI");
});

test.each([
  ["down", "1:20001", 20_005, { 1: 5, 10001: 10_005, 20001: 20_005, 20005: 4 }],
  ["up", "5:20005", 0, { 1: 20_002, 5: 1, 10005: 10_001, 20005: 20_001 }],
])("thousands of rows can be moved %s and saved", async (_, rows, target, expected) => {
  const numbers = Object.keys(expected).map(Number);
  const book = await openInGrid(smallWorkbook([{ rows: numbers.map(number).join("") }]));
  const { sheet } = book;
  sheet.setRowCount(20_010);
  sheet.moveRows(sheet.getRange(rows), target);
  const saved = await book.save();
  const found = Object.values(expected).map((row) => {
    const [cell] = saved.readRange({ sheetId: "sheet-1", range: cellArea(row - 1, 0) }).cells;
    return cell?.value;
  });
  expect(found).toEqual(numbers);
});

test("the same value in very many cells is sent as a few ranges", async () => {
  const { opened, state, payload } = await openInGrid(smallWorkbook([{ rows: number(1) + number(2) }]));
  const cells = new CellEdits();
  const put = (row: number, column: number, value: string) =>
    cells.set(cellKey(row, column), { row, column, hasValue: true, value });
  for (let row = 0; row < 50_000; row++) for (const column of [0, 1]) put(row, column, "已核对");
  put(20_000, 0, "待查");
  const empty = payload();
  state.editJournal.cells.set("sheet-1", cells);
  // These edits are few enough to be sent with the save itself, and not in chunks before it.
  const sent = await transferSaveEdits({} as TransferBridge, state, state.editJournal);
  expect([sent.bulkConstantFills?.length, sent.edits.length]).toEqual([3, 1]);
  const { bytes } = await saveWorkbookFile(opened, { ...empty, ...sent });
  const { readRange } = await openWorkbookBytes(bytes, "a.xlsx");
  const range = { startRow: 19_999, endRow: 20_001, startColumn: 0, endColumn: 1 };
  const values = readRange({ sheetId: "sheet-1", range }).cells.map(({ value }) => value);
  expect(values).toEqual(["已核对", "已核对", "待查", "已核对", "已核对", "已核对"]);
});

test("a very large number of edits is sent in chunks before the save, with the same result", async () => {
  const { opened, state, payload } = await openInGrid(smallWorkbook([{ rows: number(1) + number(2) }]));
  const empty = payload();
  const cells = new CellEdits();
  const formats = [{ numberFormat: "0.00" }, { bold: true }];
  const put = (row: number, column: number, more: Partial<JournalCell>) =>
    cells.set(cellKey(row, column), { row, column, hasValue: true, value: null, styleReset: true, ...more });
  // The later columns are edited first, as when a list is pasted beside another one, which is sorted afterwards.
  for (const columns of [
    [2, 3],
    [0, 1],
  ])
    for (let row = 0; row < 25_000; row++)
      for (const column of columns)
        put(row, column, {
          value: column % 2 ? `n${row % 700}` : row / 4,
          ...(row % 3 && { style: formats[column % 2] }),
        });
  put(7, 1, { formula: "=A1*2" });
  put(8, 1, {
    value: "ab",
    rich: [
      { text: "a", ...plain, bold: true },
      { text: "b", ...plain },
    ],
  });
  put(9, 4, { hasValue: false, style: { italic: true } });
  state.editJournal.cells.set("sheet-1", cells);
  const transfers = new EditTransfers();
  const sent = await transferSaveEdits(
    {
      beginSaveEditsTransfer: async (request) => transfers.begin(request),
      sendPackedSaveEdits: async (sessionId, chunks) => {
        for (const chunk of chunks) transfers.add(sessionId, chunk);
      },
    } as TransferBridge,
    state,
    state.editJournal,
  );
  const { editsTransferId = "", ...records } = sent;
  const ahead = transfers.take(state.file.sessionId, editsTransferId);
  const listed = { ...empty, ...records, edits: [...journalCellEdits(state.editJournal)] };
  const [one, other] = [
    await saveWorkbookFile(opened, { ...empty, ...records }, ahead),
    await saveWorkbookFile(opened, listed),
  ];
  expect(Buffer.compare(one.bytes, other.bytes)).toBe(0);
  const { readRange } = await openWorkbookBytes(one.bytes, "a.xlsx");
  const range = { startRow: 7, endRow: 9, startColumn: 0, endColumn: 4 };
  expect(readRange({ sheetId: "sheet-1", range }).cells).toMatchObject([
    { value: 1.75 },
    { formula: "=A1*2" },
    { value: 1.75 },
    { value: "n7" },
    { value: 2 },
    { value: "ab", rich: [{ bold: true }, { bold: false }] },
    { value: 2 },
    { value: "n8" },
    { value: 2.25 },
    { value: "n9" },
    { value: 2.25 },
    { value: "n9" },
    { value: null },
  ]);
});
