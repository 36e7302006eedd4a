import { afterAll, expect, test } from "vitest";
import { addChart, describeChart, openPptx, savePptx } from "../../pptx-runtime/file/index.ts";
import { buildDeck } from "../../pptx-runtime/testing/index.ts";
import { dialogClosed, type SlidesEditor } from "../driver/index.ts";
import { endSlides, openNextDeck } from "../driver/next-deck.ts";

afterAll(endSlides);

const MIDDLE = [480, 270] as const;

async function withNewChart(kind: string): Promise<SlidesEditor> {
  const editor = await openNextDeck(buildDeck({ slides: [""] }));
  await editor.tab("插入");
  await editor.button("图表").click();
  await editor.page.getByRole("option", { name: kind, exact: true }).dblclick();
  await editor.button("编辑数据").waitFor();
  await dialogClosed(editor.page);
  return editor;
}

async function savedChart(editor: SlidesEditor): Promise<string> {
  await dialogClosed(editor.page);
  const part = await editor.save();
  return part(`ppt/${part("ppt/slides/_rels/slide1.xml.rels").match(/charts\/[^"]+/)}`);
}

const textsBySeries = (xml: string) =>
  xml
    .split("<c:ser>")
    .slice(1)
    .map((series) => Array.from(series.matchAll(/<c:v>(.*?)</g), ([, text]) => text).join());

test("each control of the Chart tab changes the saved file as it says", async () => {
  const editor = await withNewChart("条形图");
  const { page } = editor;
  const option = (name: string) => page.getByRole("option", { name, exact: true });
  const click = (name: string) => editor.button(name).click();
  async function changeType(from: string, to: string) {
    await click("更改图表类型");
    expect(await option(from).getAttribute("aria-selected")).toBe("true");
    await option(to).click();
    await click("确定");
  }
  async function entitle() {
    await click("标题");
    await page.getByRole("textbox", { name: "图表标题" }).fill("年度 <销量>");
    await page.getByRole("textbox", { name: "数值轴标题" }).fill("万台");
    await editor.press("Enter");
  }
  async function colorPoint() {
    await click("数据点颜色");
    await page.getByLabel("类别 2").click();
    await option("红色").click();
    await click("确定");
  }
  const steps: [act: () => Promise<unknown>, saved: RegExp][] = [
    [() => changeType("条形图", "百分比堆积柱形图"), /barDir val="col".*percentStacked/],
    [entitle, /年度 &lt;销量&gt;.*万台/],
    [() => click("图例").then(() => editor.choose("右侧")), /legendPos val="r"/],
    [() => click("数据标签"), /^(?!.*showVal val="1")/s],
    [() => click("网格线"), /majorGridlines/],
    [() => click("分类间距").then(() => editor.choose("50%")), /gapWidth val="50"/],
    [colorPoint, /<c:dPt><c:idx val="1"\/>.*FF0000/],
    [() => click("更改颜色").then(() => option("单色 2").click()), /^(?!.*<c:dPt>)/s],
    [() => click("切换行/列"), /<c:order val="3"/],
    [() => changeType("百分比堆积柱形图", "饼图"), /pieChart.*<c:dPt><c:idx val="2"/],
    [() => changeType("饼图", "折线图"), /^(?!.*<c:dPt>).*lineChart/s],
  ];
  await click("更改图表类型");
  await option("饼图").click();
  await editor.click([5, 535]);
  let before = await savedChart(editor);
  for (const [act, saved] of steps) {
    await act();
    expect(before).not.toMatch(saved);
    before = await savedChart(editor);
    expect(before).toMatch(saved);
  }
});

test("the data grid takes keys and pasted ranges, refuses what is no number, and makes a blank a gap", async () => {
  const editor = await withNewChart("簇状柱形图");
  const at = (name: string) => editor.page.getByRole("textbox", { name, exact: true });
  await editor.click(MIDDLE, { clickCount: 2 });
  await editor.page.locator("[aria-label=B2]:focus").waitFor();
  await editor.press("9", "Enter", "8", "Tab", "x");
  await editor.page.getByText("单元格 C3 不是数字。").waitFor();
  expect(await editor.button("确定").isDisabled()).toBe(true);
  await editor.press("ControlOrMeta+z");
  await expect.poll(() => at("C3").inputValue()).toBe("4.4");
  await editor.button("删除系列").click();
  await at("A4").click();
  await editor.button("删除行").click();
  await at("A5").click();
  await editor.page.evaluate(`{
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/plain", "华东\\t1,200\\t7\\r\\n");
    document.activeElement.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  }`);
  await at("C4").click();
  await editor.press("Delete", "ControlOrMeta+Enter");
  expect(textsBySeries(await savedChart(editor))).toEqual([
    "系列 1,类别 1,类别 2,类别 4,华东,9,8,4.5,1200",
    "系列 3,类别 1,类别 2,类别 4,华东,2,2,7",
  ]);
});

test("a scatter chart keeps its X values when a Y value is changed", async () => {
  const editor = await withNewChart("散点图");
  await editor.button("编辑数据").click();
  await editor.page.locator("[aria-label=B2]:focus").waitFor();
  await editor.press("6", "ControlOrMeta+Enter");
  expect(textsBySeries(await savedChart(editor))).toEqual(["Y 值,0.7,1.8,2.6,3.2,4.5,5.1,6,3.2,0.8,1.2,1.9,2.5"]);
});

test("a changed number in a chart from another program is saved without a question, and its formats are kept", async () => {
  const opened = await openPptx(buildDeck({ slides: [""] }));
  const series = [{ name: "门店", values: [12, 15] }];
  const offset = { x: 3_000_000, y: 1_500_000, cx: 6_000_000, cy: 4_000_000 };
  addChart(opened, 0, { kind: "bar", categories: ["一季度", "二季度"], series, offset });
  const path = "ppt/charts/chart1.xml";
  const look = '<c:spPr><a:solidFill><a:srgbClr val="FDF6E3"/></a:solidFill></c:spPr>';
  opened.archive.writeText(path, opened.archive.readText(path)?.replace("</c:chartSpace>", `${look}$&`) ?? "");
  const [chart] = opened.deck.slides[0]?.elements ?? [];
  if (chart) describeChart(opened.deck.slides[0]!, chart.id, "各季度门店数");

  const editor = await openNextDeck(Buffer.from(await savePptx(opened)));
  await editor.click(MIDDLE);
  await editor.press("F2");
  await editor.page.locator("[aria-label=B2]:focus").waitFor();
  await editor.press("9", "ControlOrMeta+Enter");
  await dialogClosed(editor.page);
  const part = await editor.save();
  expect(textsBySeries(part(path))).toEqual(["门店,一季度,二季度,9,15"]);
  expect(part(path)).toContain(look);
  expect(part("ppt/slides/slide1.xml")).toContain('descr="各季度门店数"');
});
