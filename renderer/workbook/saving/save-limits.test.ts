/** What people may do to a workbook, a save must take: one change too many would keep all others from being saved. */
import { expect, test } from "vitest";
import { cellArea } from "../../../shared/workbook/index.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { openInGrid } from "./testing/file-in-grid.ts";

const number = (row: number) => `<row r="${row}"><c r="A${row}"><v>${row}</v></c></row>`;

test("a filter, rules and a pasted font go into the file however long they are", async () => {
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
])("any number of rows moves %s", async (_, rows, target, expected) => {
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
