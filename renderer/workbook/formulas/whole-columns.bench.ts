/** Measures an edit in a list of 100,000 orders, with 2,000 formulas that read whole columns. */
import { printRatio } from "../../../scripts/measure.ts";
import { cellAddress } from "../../../shared/workbook/index.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { closeBrowser, gridHasKeyboard, openWorkbookPage } from "../testing/page.ts";
import { measuredEdit } from "./testing/measured-edit.ts";

const ORDERS = 100_000;
const REGIONS = ["East", "South", "North", "West"];

const text = (address: string, value: string) => `<c r="${address}" t="str"><v>${value}</v></c>`;
const number = (address: string, value: number) => `<c r="${address}"><v>${value}</v></c>`;
const formula = (address: string, content: string) => `<c r="${address}"><f>${content}</f><v>1</v></c>`;
const rowOf = (row: number, cells: readonly string[]) => `<row r="${row + 1}">${cells.join("")}</row>`;

const orders = Array.from({ length: ORDERS }, (_, row) =>
  rowOf(row, [
    text(cellAddress(row, 0), `SO-${row}`),
    text(cellAddress(row, 1), `Product ${(row * 17) % 400}`),
    text(cellAddress(row, 2), REGIONS[(row * row) % 4] ?? ""),
    number(cellAddress(row, 3), ((row * 31) % 997) / 4),
  ]),
);
const summaries = Array.from({ length: 400 }, (_, row) =>
  rowOf(row, [
    text(cellAddress(row, 0), `Product ${row}`),
    formula(cellAddress(row, 1), `SUMIFS(Orders!D:D,Orders!B:B,A${row + 1},Orders!C:C,&quot;East&quot;)`),
    formula(cellAddress(row, 2), `COUNTIF(Orders!B:B,A${row + 1})`),
    formula(cellAddress(row, 3), `VLOOKUP(&quot;SO-${row * 249}&quot;,Orders!A:D,4,0)`),
    formula(cellAddress(row, 4), `INDEX(Orders!B:B,MATCH(&quot;SO-${row * 241}&quot;,Orders!A:A,0))`),
    formula(cellAddress(row, 5), "SUM(Orders!D:D)"),
  ]),
);

const { page } = await openWorkbookPage({
  name: "Orders.xlsx",
  bytes: smallWorkbook([
    { name: "Orders", rows: orders.join("") },
    { name: "Summary", rows: summaries.join("") },
  ]),
});

try {
  await gridHasKeyboard(page);
  await page.waitForFunction(() => performance.getEntriesByName("workbook loaded").length > 0, undefined, {
    timeout: 600_000,
  });
  // The first calculation reads every column once.
  await measuredEdit(page, "D3", "1");
  const [unread, read] = [await measuredEdit(page, "F5", "7"), await measuredEdit(page, "D5", "7")];
  printRatio("all results of an amount", read.until, "an edit that no formula reads", unread.until);
  printRatio("longest standstill after an amount", read.longest, "an edit that no formula reads", unread.longest);
} finally {
  await closeBrowser();
}
