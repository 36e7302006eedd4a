/** Reading 200,000 rows by 10, against exceljs. */
import ExcelJS from "exceljs";
import { printRatio, time } from "../../scripts/measure.ts";
import { cellAddress } from "../../shared/workbook/index.ts";
import { smallWorkbook } from "../testing/small-workbook.ts";
import { windowsOf } from "../testing/windows.ts";
import { openWorkbookBytes } from "./index.ts";

const cell = (row: number, column: number) =>
  column < 2
    ? `<c r="${cellAddress(row, column)}" t="str"><v>item ${row % 997}</v></c>`
    : `<c r="${cellAddress(row, column)}"><v>${(row * column) / 4}</v></c>`;
const rows = Array.from(
  { length: 200_000 },
  (_, row) => `<row r="${row + 1}">${Array.from({ length: 10 }, (_, column) => cell(row, column)).join("")}</row>`,
);
const bytes = smallWorkbook([{ rows: rows.join("") }]);

const readWindows = (count: number) => async () => {
  const book = await openWorkbookBytes(bytes, "large.xlsx");
  for (const request of [...windowsOf(book.file.sheets[0]!, book.package.sheets[0]!.xml.rows)].slice(0, count))
    book.readRange(request);
};
const first = await time(readWindows(1));
const all = await time(readWindows(Number.POSITIVE_INFINITY));
const theirs = await time(() => new ExcelJS.Workbook().xlsx.load(new Uint8Array(bytes).buffer));
printRatio("first window of a workbook", first, "exceljs", theirs);
printRatio("all its cells", all, "exceljs", theirs);
