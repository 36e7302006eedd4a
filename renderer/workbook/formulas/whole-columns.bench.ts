/** An edit in a list of 100,000 orders, of which 2,000 formulas read whole columns. */
import { printRatio } from "../../../scripts/measure.ts";
import { cellAddress } from "../../../shared/workbook/index.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { closeBrowser, gridHasKeyboard, openWorkbookPage } from "../testing/page.ts";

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

/** When the page has come to rest, and how long it stood still at most; in milliseconds from the first key on. */
async function edit(address: string, content: string): Promise<{ readonly until: number; readonly longest: number }> {
  const nameBox = page.getByRole("textbox", { name: "名称框" });
  await nameBox.fill(address);
  await nameBox.press("Enter");
  await page.waitForTimeout(2000);
  const measured = await page.evaluateHandle(`(() => {
    const tasks = [], begun = performance.now();
    new PerformanceObserver((list) => tasks.push(...list.getEntries())).observe({ type: "longtask" });
    return { tasks, begun };
  })()`);
  await page.keyboard.type(content);
  await page.keyboard.press("Enter");
  await page.waitForTimeout(5000);
  return measured.evaluate((value) => {
    const { tasks, begun } = value as { tasks: PerformanceEntry[]; begun: number };
    return {
      until: Math.max(0, ...tasks.map(({ startTime, duration }) => startTime + duration - begun)),
      longest: Math.max(0, ...tasks.map(({ duration }) => duration)),
    };
  });
}

try {
  await gridHasKeyboard(page);
  await page.waitForFunction(() => performance.getEntriesByName("workbook loaded").length > 0, undefined, {
    timeout: 600_000,
  });
  // The first calculation reads every column once.
  await edit("D3", "1");
  const [unread, read] = [await edit("F5", "7"), await edit("D5", "7")];
  printRatio("all results of an amount", read.until, "an edit that no formula reads", unread.until);
  printRatio("longest standstill after an amount", read.longest, "an edit that no formula reads", unread.longest);
} finally {
  await closeBrowser();
}
