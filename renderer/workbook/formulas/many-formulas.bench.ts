/**
 * A list with 20,000 orders and 220,000 formulas without stored results. Measures the first calculation in comparison
 * with LibreOffice, and the one after a single change.
 */
import { printRatio, time } from "../../../scripts/measure.ts";
import { hasLibreOffice, throughLibreOffice } from "../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { closeBrowser, openWorkbookPage } from "../testing/page.ts";
import { measuredEdit } from "./testing/measured-edit.ts";

const ORDERS = 20_000;
const PATIENCE_MS = 600_000;
/** The limits for a change that seems immediate, and for a page that doesn't seem to hang. */
const [SOON_MS, STANDSTILL_MS] = [2000, 500];
const REGIONS = ["华东", "华南", "华北", "西南"];

const text = (address: string, value: string) => `<c r="${address}" t="str"><v>${value}</v></c>`;
const number = (address: string, value: number) => `<c r="${address}"><v>${value}</v></c>`;
const formula = (address: string, content: string) => `<c r="${address}"><f>${content}</f></c>`;

const orders = Array.from({ length: ORDERS }, (_, at) => {
  const row = at + 1;
  const cells = [
    text(`A${row}`, `SO-${row}`),
    text(`B${row}`, REGIONS[(at * at) % 4] ?? ""),
    number(`C${row}`, (at * 31) % 500),
    number(`D${row}`, ((at * 17) % 99_991) / 100),
    number(`E${row}`, 45_000 + (at % 700)),
    formula(`F${row}`, `C${row}*D${row}`),
    formula(`G${row}`, `ROUND(F${row}*0.13,2)`),
    formula(`H${row}`, `F${row}+G${row}`),
    formula(`I${row}`, `IF(H${row}&gt;50000,"大额",IF(H${row}&gt;10000,"中额","小额"))`),
    formula(`J${row}`, `YEAR(E${row})*100+MONTH(E${row})`),
    formula(`K${row}`, `TEXT(E${row},"yyyy-mm")`),
    formula(`L${row}`, `VLOOKUP(B${row},汇总!$A$1:$B$4,2,FALSE)`),
    formula(`M${row}`, `H${row}*L${row}`),
    formula(`N${row}`, `SUM($F$1:F${row})`),
    formula(`O${row}`, `IFERROR(M${row}/H${row},0)`),
    formula(`P${row}`, `LEFT(A${row},2)&amp;"-"&amp;B${row}`),
  ];
  return `<row r="${row}">${cells.join("")}</row>`;
});
const summary = REGIONS.map(
  (region, at) =>
    `<row r="${at + 1}">${text(`A${at + 1}`, region)}${number(`B${at + 1}`, (at + 1) / 100)}${formula(`C${at + 1}`, `SUMIFS(订单!H:H,订单!B:B,A${at + 1})`)}</row>`,
);
const bytes = smallWorkbook([
  { name: "订单", rows: orders.join("") },
  { name: "汇总", rows: summary.join("") },
]);

// The page is built before the measurement.
await (await openWorkbookPage({ name: "空.xlsx", bytes: smallWorkbook([{}]) })).close();
try {
  const start = performance.now();
  let computed = 0;
  const { page, host, untilOpen } = await openWorkbookPage({
    name: "订单.xlsx",
    bytes,
    answers: ({ answers }) => ({
      // The page asks for this once it has all results to save.
      getSaveHandoffSource() {
        computed = performance.now() - start;
        return answers.getSaveHandoffSource?.();
      },
    }),
  });
  await untilOpen();
  // Saving requires a change, and waits for all results.
  await page.keyboard.type("1");
  await page.keyboard.press("Enter");
  await page.keyboard.press("ControlOrMeta+s");
  while (host.saved.length === 0 && performance.now() - start < PATIENCE_MS) await page.waitForTimeout(50);
  const ours = performance.now() - start;
  if (hasLibreOffice) {
    const theirs = await time(() => throughLibreOffice(bytes));
    printRatio("opened and computed", computed, "LibreOffice, which also saves", theirs);
    printRatio("opened, computed and saved", ours, "LibreOffice", theirs);
  }
  const { until, longest } = await measuredEdit(page, "C2", "7");
  printRatio("all results of one changed amount", until, "what people take for soon", SOON_MS);
  printRatio("longest standstill after it", longest, "what people bear", STANDSTILL_MS);
} finally {
  await closeBrowser();
}
