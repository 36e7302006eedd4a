import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { createBlankPptx } from "../../pptx-runtime/file/index.ts";
import { packageProblems } from "../../pptx-runtime/testing/index.ts";
import { compose, openDeck, pickPath, type SlidePoint } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { discPng } from "./format-deck.ts";

test("by mouse and keys alone, a blank deck gets a title, bullets, glued shapes, a picture, a table and a chart", async () => {
  const home = testHome();
  const editor = await openDeck(home, await createBlankPptx());
  const option = (name: string) => editor.page.getByRole("option", { name, exact: true }).first();
  const contextualTab = (name: string) => editor.page.getByRole("tab", { name, exact: true }).waitFor();
  const typeAt = async (at: SlidePoint) => {
    await editor.click(at);
    await editor.page.getByRole("textbox", { name: "幻灯片文字" }).waitFor();
  };
  const insert = async (name: string) => {
    await editor.tab("插入");
    await editor.button(name).click();
  };
  const draw = async (shape: string, from: SlidePoint, to: SlidePoint) => {
    await insert("形状");
    await option(shape).click();
    await editor.drag(from, to);
    await contextualTab("形状格式");
  };
  const newSlide = async (number: number) => {
    await editor.tab("开始");
    await editor.button("新建幻灯片").click();
    await editor.page.getByText(`第 ${number} 张，共 ${number} 张`).waitFor();
  };

  await newSlide(2);
  await typeAt([480, 70]);
  await compose(editor.window, ["ji", "jihua"], "计划");
  await typeAt([480, 170]);
  await editor.type("First\nSecond");
  await editor.press("Escape", "Escape");
  await draw("矩形", [100, 360], [260, 460]);
  await draw("椭圆", [400, 360], [560, 460]);
  await draw("箭头", [260, 410], [400, 410]);
  await draw("左大括号", [600, 360], [640, 460]);
  await insert("图片");
  await pickPath(editor.window, home.write("disc.png", discPng(300, 200)));
  await contextualTab("图片格式");
  await editor.drag([480, 270], [700, 200]);

  await newSlide(3);
  await insert("表格");
  await option("3 行 × 4 列").click();
  await contextualTab("表格");
  await editor.press("Q", "Tab", "7");

  await newSlide(4);
  await insert("图表");
  await editor.page.getByRole("dialog").getByRole("option").first().dblclick();
  await contextualTab("图表");

  const part = await editor.save();
  const second = part("ppt/slides/slide2.xml");
  // The brace must have a line and no fill: with a fill it would be a blot, and without a line it would be invisible.
  expect(second).toMatch(/prst="leftBrace"><a:avLst\/><\/a:prstGeom><a:ln /);
  expect(Array.from(second.matchAll(/<a:t>([^<]+)/g), ([, text]) => text)).toEqual(["计划", "First", "Second"]);
  expect(second).toMatch(/prst="rect".*prst="ellipse".*<a:stCxn [^>]*idx="3".*<a:endCxn [^>]*idx="2".*<p:pic>/s);
  expect(part("ppt/slides/slide3.xml")).toMatch(/<a:tbl>.*<a:t>Q<.*<a:t>7</s);
  expect(part("ppt/slides/slide4.xml")).toContain("<c:chart ");
  expect(await packageProblems(readFileSync(editor.path))).toEqual([]);
});
