import { expect, test } from "vitest";
import { openWorkbookPage, type WorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { cellsOf } from "../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";
import { compose, insertColumnChart } from "../driver/index.ts";

const cell = (address: string, value: string | number) =>
  `<c r="${address}"${typeof value === "string" ? ' t="str"' : ""}><v>${value}</v></c>`;
const ROWS = [
  ["季度", "收入", "成本"],
  ["一", 120, 80],
  ["二", 180, 95],
  ["三", 90, 70],
];
const rows = ROWS.map(
  (values, at) =>
    `<row r="${at + 1}">${values.map((value, column) => cell(`${"ABC"[column]}${at + 1}`, value)).join("")}</row>`,
);
const QUARTERS = smallWorkbook([{ name: "季度", rows: rows.join("") }]);
const PIXEL = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==",
  "base64",
);

test("charts, shapes, pictures and sparklines can be inserted, and charts show changed cells and are saved with them", async () => {
  const { page, host, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: QUARTERS,
    name: "季度.xlsx",
  });
  await untilOpen();
  const press = (name: string) => page.getByRole("button", { name, exact: true }).click();

  // If a single cell is selected, the chart uses the data around it.
  await goTo("B2");
  const chart = await insertColumnChart(page);
  const before = await chart.boundingBox();
  if (!before) throw new Error("The chart is not in sight.");
  await page.mouse.move(before.x + 20, before.y + 20);
  await page.mouse.down();
  await page.mouse.move(before.x + 20, before.y + 120, { steps: 4 });
  await page.mouse.up();
  const moved = async () => Math.round(((await chart.boundingBox())?.y ?? 0) - before.y);
  await expect.poll(moved).toBe(100);
  await page.keyboard.press("ControlOrMeta+z");
  await expect.poll(moved).toBe(0);
  await page.keyboard.press("ControlOrMeta+y");
  await expect.poll(moved).toBe(100);

  await page.getByRole("tab", { name: "图表" }).click();
  await press("标题");
  await page.getByRole("dialog").getByRole("textbox").fill("全年");
  await page.keyboard.press("Enter");
  await page.getByRole("group", { name: /^图表 全年/ }).waitFor();

  await goTo("E2:E4");
  await page.getByRole("tab", { name: "插入" }).click();
  await press("柱形");
  const ranges = page.getByRole("dialog").getByRole("textbox");
  await ranges.nth(0).fill("B2:C4");
  await ranges.nth(1).fill("E2:E4");
  await page.getByRole("dialog").getByRole("button", { name: "确定" }).click();
  await page.getByRole("button", { name: "迷你图 E3" }).waitFor();

  await goTo("A12");
  await press("形状");
  await page
    .getByRole("option", { name: "箭头", exact: true })
    .or(page.getByRole("button", { name: "箭头", exact: true }))
    .first()
    .click();
  await goTo("D12");
  host.clipboard = { png: new Uint8Array(PIXEL) };
  await page.keyboard.press("ControlOrMeta+v");
  const picture = page.getByRole("group", { name: /^图片 / });
  await picture.waitFor();
  // A new picture has the focus.
  await expect.poll(() => picture.evaluate((frame) => frame === document.activeElement)).toBe(true);
  await page.keyboard.press("Delete");
  await expect.poll(() => picture.count()).toBe(0);
  await page.keyboard.press("ControlOrMeta+z");
  await picture.waitFor();

  // The chart shows the present values of the cells.
  await goTo("B2");
  await page.keyboard.type("900");
  await page.keyboard.press("Enter");
  await expect
    .poll(() => page.locator(".chart-value-axis").allTextContents())
    .toEqual([expect.stringContaining("1000")]);

  await goTo("C1");
  await page.keyboard.type("支出");
  await page.keyboard.press("Enter");
  await page.locator(".chart-legend").getByText("支出").waitFor();

  // A new record is added to all series at once.
  await goTo("A5");
  for (const value of ["四", "60", "50"]) {
    await page.keyboard.type(value);
    await page.keyboard.press("Tab");
  }
  await page.getByRole("group", { name: /^图表 全年/ }).click();
  await page.getByRole("tab", { name: "图表" }).click();
  await press("选择数据");
  const whole = page.getByRole("textbox", { name: "图表数据区域" });
  expect(await whole.inputValue()).toBe("'季度'!$A$1:$C$4");
  await whole.fill("A1:C5");
  await page.keyboard.press("Enter");
  await page.locator('[data-chart-part*="category-axis"]').getByText("四").waitFor();

  const { file } = await save();
  expect(
    file.visuals.map(({ kind, shapeType, lineEnd, mediaType }) => [kind, shapeType ?? mediaType, lineEnd]),
  ).toEqual([
    ["chart", undefined, undefined],
    ["shape", "straightConnector1", "triangle"],
    ["image", "image/png", undefined],
  ]);
  const [saved] = file.visuals;
  expect(saved?.anchor.fromRow).toBeGreaterThan(3);
  expect(saved?.chart).toMatchObject({
    title: "全年",
    series: [
      { name: "收入", values: [900, 180, 90, 60] },
      { name: "支出", nameRef: expect.stringMatching(/!\$C\$1$/), categories: ["一", "二", "三", "四"] },
    ],
  });
  expect(file.sheets[0]?.sparklines.map(({ type, cells }) => [type, cells.length])).toEqual([["column", 3]]);
  // The saved file contains the present state.
  await expect
    .poll(() => page.locator(".chart-value-axis").allTextContents())
    .toEqual([expect.stringContaining("1000")]);
  expect(problems).toEqual([]);
  await close();
});

test("charts leave out empty and hidden cells", async () => {
  const months = ["一月", "二月", "三月", "四月", "五月"];
  const content = [
    cell("A1", "月份") + cell("B1", "预算") + cell("C1", "实际"),
    ...months.map((month, at) => {
      const actual =
        ["", '<c r="C3" t="e"><f>NA()</f><v>#N/A</v></c>'][at] ?? (at < 4 ? cell(`C${at + 2}`, at + 50) : "");
      return cell(`A${at + 2}`, month) + cell(`B${at + 2}`, at + 60) + actual;
    }),
  ];
  const bytes = smallWorkbook([{ rows: content.map((cells, at) => `<row r="${at + 1}">${cells}</row>`).join("") }]);
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({ bytes, name: "预算.xlsx" });
  await untilOpen();
  await goTo("B2");
  await page.getByRole("tab", { name: "插入" }).click();
  await page.getByRole("button", { name: "折线图", exact: true }).click();
  const names = () => page.locator('.chart-drawing [data-chart-part*="category-axis"]').allTextContents();
  await expect.poll(names).toEqual(months);

  await goTo("A5");
  await page.keyboard.press("ControlOrMeta+9");
  await expect.poll(names).toEqual(months.toSpliced(3, 1));
  await page.keyboard.press("ControlOrMeta+z");
  await expect.poll(names).toEqual(months);
  // If the text of a cell was deleted, the cell counts as empty.
  await goTo("C4");
  await page.keyboard.press("F2");
  for (const _ of "52") await page.keyboard.press("Backspace");
  await page.keyboard.press("Enter");
  await goTo("A6");
  await page.keyboard.press("ControlOrMeta+9");
  await expect.poll(names).toEqual(months.slice(0, 4));
  const { file } = await save();
  expect(file.visuals[0]?.chart?.series).toMatchObject([
    { name: "预算", values: [60, 61, 62, 63], categories: months.slice(0, 4) },
    { name: "实际", values: [null, "#N/A", null, 53] },
  ]);
  expect(problems).toEqual([]);
  await close();
});

test("a copied chart refers to the right cells if their sheet is renamed and rows are inserted before it is pasted", async () => {
  const rows = [1, 2, 3].map((value) => `<row r="${value}"><c r="A${value}"><v>${value * 10}</v></c></row>`).join("");
  const bytes = smallWorkbook([{ name: "一月", rows }, { name: "汇总" }]);
  const { page, goTo, save, untilOpen, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  const tab = (name: string) => page.getByRole("tablist", { name: "Sheet tabs" }).getByText(name, { exact: true });
  const charts = page.locator("[data-visual]");
  async function rename(from: string, to: string) {
    await tab(from).dblclick();
    await tab(from).and(page.locator(":focus")).waitFor();
    await page.keyboard.type(to);
    await page.keyboard.press("Enter");
    await tab(to).waitFor();
  }
  await goTo("A1:A3");
  await insertColumnChart(page);
  await page.keyboard.press("ControlOrMeta+c");
  await rename("一月", "二月");
  await goTo("A2");
  await page.keyboard.press("Control+Shift+Equal");
  await page.getByRole("radio", { name: "整行" }).check();
  await page.getByRole("button", { name: "确定", exact: true }).click();
  await tab("汇总").click();
  await goTo("B2");
  await page.keyboard.press("ControlOrMeta+v");
  await expect.poll(() => charts.count()).toBe(1);
  const { file } = await save();
  const series = { valuesRef: expect.stringMatching(/^'?二月'?!\$A\$1:\$A\$4$/), values: [10, null, 20, 30] };
  expect(file.visuals.map(({ sheetId, chart }) => [sheetId, chart?.series])).toEqual(
    ["sheet-1", "sheet-2"].map((id) => [id, [expect.objectContaining(series)]]),
  );
  expect(problems).toEqual([]);
  await close();
});

test("shortcuts apply to the selected picture, and don't change the cells that were selected before", async () => {
  const { page, host, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: QUARTERS,
    name: "季度.xlsx",
  });
  await untilOpen();
  const press = (...keys: string[]) =>
    keys.reduce((before, key) => before.then(() => page.keyboard.press(key)), Promise.resolve());
  const picture = page.locator("[data-visual]");
  const selected = page.locator("[data-visual]:focus");
  await goTo("E12");
  host.clipboard = { png: new Uint8Array(PIXEL) };
  await press("ControlOrMeta+v");
  await selected.waitFor();
  await goTo("A1:C2");
  await press("ControlOrMeta+c");
  await expect.poll(() => host.clipboard.text).toContain("收入");

  await picture.click();
  await selected.waitFor();
  await press("ControlOrMeta+d", "ControlOrMeta+r", "ControlOrMeta+Semicolon", "ControlOrMeta+v");
  await page.getByText("请先选择一个单元格").first().waitFor();
  await compose(page, ["shuo", "shuoming"], "说明");
  await press("Enter");
  expect(await page.getByRole("button", { name: "加粗", exact: true }).isDisabled()).toBe(true);
  await press("ControlOrMeta+x");
  await picture.waitFor({ state: "detached" });
  await goTo("F3");
  await press("ControlOrMeta+v");
  await selected.waitFor();

  const saved = await save();
  expect(cellsOf(saved)).toEqual(cellsOf(host.opened ?? expect.fail()));
  expect(saved.file.visuals.map(({ kind, anchor }) => [kind, anchor.fromRow, anchor.fromColumn])).toEqual([
    ["image", 2, 5],
  ]);
  expect(problems).toEqual([]);
  await close();
});

test("text that is typed after inserting a text box gets into it, and a note moves with its cell in a sort", async () => {
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: QUARTERS,
    name: "季度.xlsx",
  });
  await untilOpen();
  const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
  await goTo("E2");
  await page.getByRole("tab", { name: "插入" }).click();
  await press("文本框");
  await compose(page, ["s", "shuo"], "说明");
  await page.keyboard.press("Escape");
  const text = page.getByText("说明", { exact: true });
  await text.waitFor();
  await save();
  await page.keyboard.press("ControlOrMeta+z");
  await page.locator("[data-visual]").waitFor({ state: "detached" });
  await page.keyboard.press("ControlOrMeta+y");
  await text.dblclick();
  await page.keyboard.type("1");
  await page.keyboard.press("Enter");
  await page.keyboard.type("2");
  const { file } = await save();
  expect(file.visuals.map((visual) => visual.text)).toEqual(["说明1\n2"]);
  await goTo("E12");
  await press("文本框");
  await page.getByRole("textbox", { name: "形状中的文字" }).waitFor();
  // The shape without a text has none in the file.
  expect((await save()).file.visuals.map((visual) => visual.text)).toEqual(["说明1\n2", undefined]);

  await goTo("B2");
  await press("新建批注");
  const note = page.getByPlaceholder("在此输入");
  await note.fill("待查");
  await press("编辑批注");
  await page.getByRole("tab", { name: "数据" }).click();
  await press("降序");
  await expect.poll(() => note.count()).toBe(0);
  await page.getByRole("tab", { name: "插入" }).click();
  await goTo("B2");
  await page.getByRole("button", { name: "新建批注" }).waitFor();
  await goTo("B3");
  await page.getByRole("button", { name: "编辑批注" }).waitFor();
  // The pointer opens the note for reading, and is then left on it.
  const sheet = await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  await page.mouse.click((sheet?.x ?? 0) + 150, (sheet?.y ?? 0) + 70);
  await note.waitFor();
  await page.waitForTimeout(200);
  await page.keyboard.press("Shift+F2");
  await note.and(page.locator(":focus")).waitFor();
  await page.mouse.move((sheet?.x ?? 0) + 140, (sheet?.y ?? 0) + 65);
  await page.keyboard.type("完");
  expect(await note.inputValue()).toContain("完");
  expect(problems).toEqual([]);
  await close();
});

test("typing adds text to the selected shape, and arrow keys, copying and Delete apply to the shape", async () => {
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({ bytes: QUARTERS, name: "a.xlsx" });
  await untilOpen();
  const shapes = page.locator("[data-visual]");
  const selected = page.locator("[data-visual]:focus");
  const field = page.getByRole("textbox", { name: "形状中的文字" });
  const insert = async (shape: string) => {
    await page.getByRole("button", { name: "形状", exact: true }).click();
    await page.getByRole("option", { name: shape, exact: true }).click();
    await selected.waitFor();
  };
  const textsIn = async () => (await save()).file.visuals.map(({ text = "" }) => text);
  await goTo("E2");
  await page.getByRole("tab", { name: "插入" }).click();
  await insert("矩形");
  await compose(page, ["s", "shuo"], "说明", () => page.getByText("s", { exact: true }).waitFor());
  await field.and(page.locator(":focus")).waitFor();
  await compose(page, ["y"], "一");
  await page.keyboard.press("Escape");
  await selected.waitFor();
  await page.keyboard.type("A b");
  await page.keyboard.press("Backspace");
  await page.keyboard.press("Escape");
  expect(await textsIn()).toEqual(["说明一A "]);

  await selected.waitFor();
  const before = await shapes.boundingBox();
  await page.keyboard.press("ArrowRight");
  await expect.poll(async () => (await shapes.boundingBox())?.x).toBeGreaterThan(before?.x ?? 0);
  await page.keyboard.press("ControlOrMeta+c");
  await page.keyboard.press("ControlOrMeta+v");
  await expect.poll(() => shapes.count()).toBe(2);
  await selected.waitFor();
  await page.keyboard.press("ControlOrMeta+x");
  await expect.poll(() => shapes.count()).toBe(1);
  await shapes.click();
  await selected.waitFor();
  await page.keyboard.type("2");
  expect(await textsIn()).toEqual(["说明一A 2"]);
  await page.keyboard.press("Escape");
  await page.keyboard.press("Delete");
  await shapes.waitFor({ state: "detached" });

  await insert("直线");
  await page.keyboard.type("x");
  await compose(page, ["y"], "一");
  expect(await textsIn()).toEqual([""]);
  expect(await field.count()).toBe(0);
  expect(problems).toEqual([]);
  await close();
});

test("each line of a text box keeps its format while the text is edited, and in a copy", async () => {
  const line = (look: string, text: string) => `<a:p><a:r><a:rPr ${look}/><a:t>${text}</a:t></a:r></a:p>`;
  const corner = (name: string, at: number) =>
    `<xdr:${name}><xdr:col>${at}</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>${at}</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:${name}>`;
  const shape = `<xdr:sp><xdr:nvSpPr><xdr:cNvPr id="2" name="点评"/><xdr:cNvSpPr txBox="1"/></xdr:nvSpPr><xdr:spPr><a:prstGeom prst="rect"/></xdr:spPr><xdr:txBody><a:bodyPr/>${line('sz="1400" b="1"', "经营点评")}${line('sz="1100"', "华东领先")}</xdr:txBody></xdr:sp>`;
  const content = `<xdr:wsDr xmlns:xdr="http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing" xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main"><xdr:twoCellAnchor>${corner("from", 2)}${corner("to", 9)}${shape}<xdr:clientData/></xdr:twoCellAnchor></xdr:wsDr>`;
  const drawing = { kind: "drawing", path: "xl/drawings/drawing1.xml", content };
  const bytes = smallWorkbook([{ after: '<drawing r:id="rId1"/>', parts: [drawing] }]);
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({ bytes, name: "月报.xlsx" });
  await untilOpen();
  await page.getByText("华东领先").dblclick();
  const field = page.getByRole("textbox", { name: "形状中的文字" });
  await field.waitFor();
  await page.keyboard.press("Enter");
  await compose(page, ["hua", "huanan"], "华南回落");
  const weights = () =>
    field.locator("span").evaluateAll((runs) => runs.map((run) => getComputedStyle(run).fontWeight));
  await expect.poll(weights).toEqual(["700", "400", "400"]);
  await page.keyboard.press("Escape");
  await page.keyboard.press("ControlOrMeta+c");
  await goTo("A20");
  await page.keyboard.press("ControlOrMeta+v");
  await expect.poll(() => page.getByText("华东领先").count()).toBe(2);
  const { file } = await save();
  const text = [
    { runs: [{ text: "经营点评", bold: true, size: 14 }] },
    { runs: [{ text: "华东领先", size: 11 }] },
    { runs: [{ text: "华南回落", size: 11 }] },
  ];
  expect(file.visuals.map(({ name, anchor, paragraphs }) => [name, anchor.fromRow, paragraphs])).toEqual([
    ["点评", 2, text],
    ["点评", 19, text],
  ]);

  await page.getByText("华东领先").first().click();
  await page.keyboard.press("ControlOrMeta+x");
  await expect.poll(() => page.getByText("华东领先").count()).toBe(1);
  await goTo("F5");
  await page.keyboard.press("ControlOrMeta+v");
  await expect.poll(() => page.getByText("华东领先").count()).toBe(2);
  const { visuals } = (await save()).file;
  expect(visuals.map(({ anchor, paragraphs }) => [anchor.fromRow, anchor.fromColumn, paragraphs])).toEqual([
    [4, 5, text],
    [19, 0, text],
  ]);
  expect(problems).toEqual([]);
  await close();
});

test("a sheet on which nothing changes isn't drawn again", async () => {
  const { page, untilOpen, close } = await openWorkbookPage({ bytes: smallWorkbook([{}]), name: "a.xlsx" });
  await untilOpen();
  await page.evaluate(() => {
    const ask = window.requestAnimationFrame.bind(window);
    window.requestAnimationFrame = (draw) => {
      performance.mark("frame");
      return ask(draw);
    };
  });
  const framesInASecond = () =>
    page.evaluate(async () => {
      performance.clearMarks("frame");
      await new Promise((resolve) => setTimeout(resolve, 1000));
      return performance.getEntriesByName("frame").length;
    });
  // The only frames are those for the blinking caret.
  await expect.poll(framesInASecond).toBeLessThan(12);
  await close();
});

test("undo works while a chart is selected, and typing gets into the cells after a click on their tab", async () => {
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({ bytes: QUARTERS, name: "a.xlsx" });
  await untilOpen();
  await goTo("B2");
  const selected = await insertColumnChart(page);
  const chart = page.locator("[data-visual]");
  await selected.and(page.locator(":focus")).waitFor();
  // The chart keeps the focus when it isn't visible, even after a click on the status bar.
  await page.mouse.move(700, 700);
  await page.mouse.wheel(0, 3000);
  await expect.poll(async () => ((await chart.boundingBox())?.y ?? 0) < -1000).toBe(true);
  await page.getByTestId("status").click();
  await page.keyboard.press("ControlOrMeta+z");
  await chart.waitFor({ state: "detached" });
  await page.keyboard.press("ControlOrMeta+y");
  await page.mouse.move(700, 700);
  await page.mouse.wheel(0, -3000);
  await chart.click();
  await selected.waitFor();

  await page
    .getByRole("tablist", { name: "Sheet tabs" })
    .locator("[aria-selected=true], .univer-slide-tab-active")
    .first()
    .click();
  await selected.waitFor({ state: "detached" });
  await page.keyboard.type("77");
  await page.keyboard.press("Enter");
  expect(cellsOf(await save())).toMatchObject({ B2: 77 });
  await page.keyboard.press("ControlOrMeta+z");
  await page.keyboard.press("ControlOrMeta+z");
  await chart.waitFor({ state: "detached" });
  await page.keyboard.press("ControlOrMeta+y");
  await chart.waitFor();
  expect(problems).toEqual([]);
  await close();
});

test("a new chart can become a combined chart, but not one that was read from the file", async () => {
  const kinds = async ({ page }: Pick<WorkbookPage, "page">) => {
    await page.locator("[data-visual]").click({ button: "right" });
    await page.getByRole("menuitem", { name: "更改图表类型" }).click();
    await page.getByRole("menuitem", { name: "折线图" }).waitFor();
    return page.getByRole("menuitem").allInnerTexts();
  };
  const book = await openWorkbookPage({ bytes: QUARTERS, name: "a.xlsx" });
  await book.untilOpen();
  await book.goTo("B2");
  await insertColumnChart(book.page);
  await book.save();
  const again = await openWorkbookPage({ bytes: book.host.saved[0]!, name: "a.xlsx" });
  await again.untilOpen();
  expect(await kinds(book)).toContain("组合图");
  expect(await kinds(again)).not.toContain("组合图");
  await book.page.getByRole("menuitem", { name: "组合图" }).click();
  const { visuals } = (await book.save()).file;
  expect(visuals.map(({ chart }) => chart?.chartTypes)).toEqual([["barChart", "lineChart"]]);
  expect([...book.problems, ...again.problems]).toEqual([]);
  await Promise.all([book.close(), again.close()]);
});
