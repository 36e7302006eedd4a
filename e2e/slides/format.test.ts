import { afterAll, expect, test } from "vitest";
import { buildDeck, shapeXml } from "../../pptx-runtime/testing/index.ts";
import type { SlidesEditor } from "../driver/index.ts";
import { endSlides, openNextDeck } from "../driver/next-deck.ts";
import { AT, formatDeck } from "./format-deck.ts";

afterAll(endSlides);

const savedSlide = async (editor: SlidesEditor) => (await editor.save())("ppt/slides/slide1.xml");
const shapeWithId = (xml: string, id: number) => xml.split(`<p:cNvPr id="${id}"`)[1]?.split("</p:sp>")[0];

test("each control of the Shape tab and the format pane changes the saved file as it says", async () => {
  const editor = await openNextDeck(formatDeck());
  const { page } = editor;
  const section = (title: string) =>
    page.getByRole("complementary").locator("section", { has: page.getByRole("button", { name: title, exact: true }) });
  const option = (name: string) => page.getByRole("option", { name, exact: true }).last().click();
  const pick = (button: string, name: string) =>
    editor
      .button(button)
      .click()
      .then(() => option(name));
  const menu = (button: string, ...path: string[]) =>
    editor
      .button(button)
      .click()
      .then(() => editor.choose(...path));
  const enter = (title: string, name: string, value: string) =>
    section(title)
      .getByRole("spinbutton", { name })
      .fill(value)
      .then(() => editor.press("Enter"));
  const select = (name: string, value: string) =>
    page
      .getByRole("combobox", { name })
      .click()
      .then(() => option(value));
  async function turnDial() {
    await page.getByTestId("angle-dial").hover();
    await editor.window.mouse.down();
    const { x = 0, y = 0 } = (await page.getByTestId("angle-dial").boundingBox()) ?? {};
    await editor.window.mouse.move(x - 200, y + 12, { steps: 8 });
    await editor.window.mouse.up();
  }

  const steps: [act: () => Promise<unknown>, saved: string][] = [
    [() => pick("形状填充", "红色"), '<a:srgbClr val="FF0000"'],
    [() => pick("形状轮廓", "紫色"), '<a:srgbClr val="7030A0"'],
    [() => menu("粗细", "3 磅"), 'w="38100"'],
    [() => menu("虚线", "长划线"), '<a:prstDash val="lgDash"'],
    [() => menu("形状效果", "阴影", "外部", "外部：下"), 'dir="5400000"'],
    [() => menu("形状效果", "发光", "8 磅"), '<a:glow rad="101600"'],
    [() => menu("形状效果", "映像", "半映像"), 'endPos="55000"'],
    [() => pick("更改形状", "六边形"), 'prst="hexagon"'],
    [
      () =>
        editor
          .click([160, 90], { button: "right" })
          .then(() => editor.choose("更改形状"))
          .then(() => option("八边形")),
      'prst="octagon"',
    ],
    [
      () =>
        editor
          .button("设置格式…")
          .click()
          .then(() => enter("填充", "透明度", "40")),
      '<a:alpha val="60000"',
    ],
    [() => enter("线条", "宽度", "5"), 'w="63500"'],
    [() => select("复合类型", "双线"), 'cmpd="dbl"'],
    [() => page.getByRole("radio", { name: "渐变填充" }).click(), "<a:gradFill"],
    [() => editor.button("添加渐变光圈").click(), '<a:gs pos="50000"'],
    [turnDial, 'ang="10800000"'],
    [() => editor.press("ControlOrMeta+z"), 'ang="5400000"'],
    [() => option("射线"), 'path="circle"'],
    [() => editor.tab("大小与属性").then(() => enter("大小", "宽度", "5")), 'cx="1800000"'],
    [() => enter("位置", "垂直位置", "1"), 'y="360000"'],
    [() => enter("大小", "旋转", "30"), 'rot="1800000"'],
    [() => enter("文本框", "左边距", "0.5"), 'lIns="180000"'],
    [() => select("垂直对齐", "底端对齐"), 'anchor="b"'],
  ];
  await editor.click(AT.first);
  await editor.tab("形状格式");
  for (const [act, saved] of steps) {
    await act();
    expect(shapeWithId(await savedSlide(editor), 2)).toContain(saved);
  }
});

test("a shape and a group are filled in one undo step, and a line change is applied even if the selection changes at once", async () => {
  const editor = await openNextDeck(formatDeck());
  await editor.click(AT.second);
  await editor.window.keyboard.down("Shift");
  await editor.click(AT.member);
  await editor.window.keyboard.up("Shift");
  await editor.tab("形状格式");
  await editor.button("形状填充").click();
  await editor.page.getByRole("option", { name: "红色", exact: true }).click();
  expect((await savedSlide(editor)).match(/FF0000/g)).toHaveLength(3);
  await editor.press("ControlOrMeta+z");
  expect(await savedSlide(editor)).not.toContain("FF0000");

  await editor.button("设置格式…").click();
  await editor.page.getByRole("radio", { name: "实线" }).click();
  await editor.page.getByRole("complementary").getByRole("spinbutton", { name: "宽度" }).press("ArrowUp");
  // `editor.click` isn't used here, since it would wait until the change was sent.
  await editor.window.mouse.click(...(await editor.onScreen(AT.first)));
  await editor.page.getByRole("radio", { name: "实线" }).click();
  const xml = await savedSlide(editor);
  expect([2, 3, 5].map((id) => shapeWithId(xml, id)?.match(/<a:ln w="(\d+)"/)?.[1])).toEqual([
    "12700",
    "15875",
    "15875",
  ]);
});

test("a placeholder without a position of its own can get an effect and another shape", async () => {
  const title = shapeXml({ id: 2, placeholder: 'type="title"', text: "标题" });
  const editor = await openNextDeck(buildDeck({ slides: [title] }));
  await editor.click([480, 80]);
  await editor.press("Escape");
  await editor.tab("形状格式");
  await editor.button("形状效果").click();
  await editor.choose("发光", "8 磅");
  expect(await savedSlide(editor)).toContain('<a:glow rad="101600"');
  await editor.button("更改形状").click();
  await editor.page.getByRole("option", { name: "六边形", exact: true }).last().click();
  expect(await savedSlide(editor)).toMatch(/<a:off x="838200" y="365125"\/>.*prst="hexagon"/s);
});
