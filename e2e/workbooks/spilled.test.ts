import { expect, test } from "vitest";
import { openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { workbookExportPdfRequestSchema } from "../../shared/workbook/index.ts";
import { cellsOf } from "../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

const SALES = [
  ["李娜", 120],
  ["王强", 80],
  ["李娜", 30],
  ["赵敏", 200],
  ["陈静", 50],
] as const;
const rows = SALES.map(
  ([name, amount], at) =>
    `<row r="${at + 1}"><c r="A${at + 1}" t="str"><v>${name}</v></c><c r="B${at + 1}"><v>${amount}</v></c></row>`,
);

test("the spilled results of a formula are included in charts, sums, copies and prints, and Ctrl+Down stops at their end", async () => {
  const sent: unknown[] = [];
  const exportPdf = (request: unknown) => {
    sent.push(request);
    return { canceled: true };
  };
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ name: "明细", rows: rows.join("") }, { name: "分析" }]),
    name: "销售.xlsx",
    answers: { exportPdf },
  });
  await untilOpen();
  const type = async (text: string) => {
    await page.keyboard.type(text);
    await page.keyboard.press("Enter");
  };
  await goTo("分析!A1");
  await type("=SORT(UNIQUE(明细!$A$1:$A$5))");
  await goTo("B1");
  await type("=SUMIFS(明细!B1:B5,明细!A1:A5,A1#)");

  await goTo("A1");
  await page.keyboard.press("ControlOrMeta+ArrowDown");
  const place = () => page.getByRole("textbox", { name: "名称框" }).inputValue();
  await expect.poll(place).toBe("A4");
  await goTo("B5");
  await page.keyboard.press("Alt+=");
  await page.keyboard.press("Enter");

  await goTo("A1:B4");
  await page.getByRole("tab", { name: "插入" }).click();
  await page.getByRole("button", { name: "柱形图", exact: true }).click();
  const chart = page.locator("[data-visual][aria-current=true]");
  const labels = () => chart.locator("text").allTextContents();
  await expect.poll(labels).toEqual(expect.arrayContaining(["李娜", "王强", "赵敏", "陈静"]));
  await goTo("明细!A5");
  await type("孙丽");
  await goTo("分析!A1");
  await expect.poll(() => page.locator("[data-visual] text").allTextContents()).toContain("孙丽");

  // Pasting only the values, or a part without the formula, gives unchanged values. Pasting the whole range includes
  // the formula, which fills the cells again.
  const paste = async (from: string, to: string, key: string) => {
    await goTo(from);
    await page.keyboard.press("ControlOrMeta+c");
    await goTo(to);
    await page.keyboard.press(key);
  };
  await paste("A1:A4", "D11", "ControlOrMeta+Shift+v");
  await paste("A2:A3", "E11", "ControlOrMeta+v");
  await paste("A1:A4", "F11", "ControlOrMeta+v");
  const saved = cellsOf(await save(), "sheet-2");
  const { A1, A2, A3, A4 } = saved;
  expect(A1).toBe("=SORT(UNIQUE(明细!$A$1:$A$5))");
  expect(saved).toMatchObject({ D12: A2, D13: A3, D14: A4, E11: A2, E12: A3, F11: A1, F12: A2, F14: A4 });
  expect(new Set([A2, A3, A4]).size).toBe(3);

  await page.getByRole("button", { name: "文件" }).first().click();
  await page.getByText("导出为 PDF…").click();
  await expect.poll(() => sent.length).toBe(1);
  const { html } = workbookExportPdfRequestSchema.parse(sent[0]);
  expect(html).toMatch(/孙丽.*480/s);
  expect(problems).toEqual([]);
  await close();
});

test("a spilled result is copied with all its digits, also if its cell shows fewer", async () => {
  const styles = mainXml("styleSheet", '<cellXfs count="2"><xf/><xf numFmtId="2" applyNumberFormat="1"/></cellXfs>');
  const { page, host, untilOpen, goTo, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows: '<row r="2"><c r="A2" s="1"/></row>' }], {
      parts: [{ kind: "styles", path: "xl/styles.xml", content: styles }],
    }),
    name: "a.xlsx",
  });
  await untilOpen();
  await page.keyboard.type("=SEQUENCE(2,1,1.125)");
  await page.keyboard.press("Enter");
  await goTo("A2");
  const copy = async () => {
    await page.keyboard.press("ControlOrMeta+c");
    return host.clipboard.html;
  };
  await expect.poll(copy).toContain("2.125");
  expect(problems).toEqual([]);
  await close();
});
