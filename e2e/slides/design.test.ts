import { afterAll, expect, test } from "vitest";
import { pickPath } from "../driver/index.ts";
import { endSlides, openNextDeck } from "../driver/next-deck.ts";
import { testHome } from "../driver/test-home.ts";
import { letteredDeck, savedDeck, thumbnail } from "./slide-list.ts";

afterAll(endSlides);

test("theme, size and backgrounds reach the saved file", async () => {
  const editor = await openNextDeck(letteredDeck("AB"));
  const backgrounds = async () =>
    (await savedDeck(editor)).slides.map(({ xml }) => xml.match(/<p:bgPr><a:(\w+)/)?.[1] ?? "none");
  await editor.tab("设计");
  await editor.button("设置背景格式").click();
  await editor.page.getByText("渐变填充").click();
  expect(await backgrounds()).toEqual(["gradFill", "none"]);
  await editor.page.getByText("隐藏背景图形").click();
  await editor.page.getByRole("checkbox", { name: "隐藏背景图形", checked: true }).waitFor();
  await editor.button("应用到全部").click();
  expect((await savedDeck(editor)).slides[1]?.xml).toMatch(/showMasterSp="0".*<a:gradFill/s);
  await editor.button("重置背景").click();
  expect(await backgrounds()).toEqual(["none", "gradFill"]);

  await editor.page.getByRole("option", { name: "青玉" }).click();
  await editor.page.getByRole("option", { name: "青玉", selected: true }).waitFor();
  await editor.button("幻灯片大小").click();
  await editor.choose("自定义幻灯片大小…");
  await editor.page.getByRole("dialog").getByLabel("宽度").fill("25");
  await editor.page.getByRole("dialog").getByLabel("高度").fill("15");
  await editor.page.getByText("纵向").click();
  await editor.button("确定").click();
  const { part } = await savedDeck(editor);
  expect(part("ppt/theme/theme1.xml")).toContain('<a:accent1><a:srgbClr val="13866A"/>');
  expect(part("ppt/presentation.xml")).toContain('cx="5400000" cy="9000000"');
});

test("a font and the theme colours are replaced in the whole deck, and an undo shows the slide that it changes", async () => {
  const editor = await openNextDeck(letteredDeck("AB"));
  const dialog = editor.page.getByRole("dialog");
  await editor.button("替换字体").click();
  await dialog.getByRole("combobox", { name: "替换为" }).click();
  const offered = editor.page.getByRole("option").first();
  const typeface = await offered.innerText();
  await offered.click();
  await dialog.getByRole("button", { name: "替换" }).click();
  await editor.page.getByText(`替换为“${typeface}”`).waitFor();
  await editor.tab("设计");
  await editor.button("颜色").click();
  await editor.page.getByText("自定义颜色…").click();
  await dialog.getByRole("button", { name: "确定" }).click();
  await editor.page.getByText("已更换主题颜色").waitFor();
  const theme = (await editor.save())("ppt/theme/theme1.xml");
  expect(theme).toContain('<a:clrScheme name="自定义">');
  expect(theme).toContain(`<a:latin typeface="${typeface}"`);

  await thumbnail(editor, 2).click();
  await editor.press("Delete");
  await thumbnail(editor, 2).waitFor({ state: "detached" });
  await editor.press("ControlOrMeta+z");
  await editor.page.getByText("第 2 张，共 2 张").waitFor();
  await editor.button("设置背景格式").click();
  await editor.page.getByText("渐变填充").click();
  await editor.answered();
  await thumbnail(editor, 1).click();
  await editor.press("ControlOrMeta+z");
  await editor.page.getByText("第 2 张，共 2 张").waitFor();
});

test("a picked picture becomes a background, and can be tiled", async () => {
  const home = testHome();
  const editor = await openNextDeck(letteredDeck("A"));
  await thumbnail(editor, 1).click({ button: "right" });
  await editor.choose("设置背景格式");
  await editor.page.getByText("图片填充").click();
  await pickPath(editor.window, home.write("paper.png", await thumbnail(editor, 1).screenshot()));
  await editor.page.getByText("将图片平铺为纹理").click();
  expect((await savedDeck(editor)).slides[0]?.xml).toMatch(/<p:bgPr><a:blipFill.*<a:tile/s);
});

test("in the master view an edit can be saved and undone without leaving", async () => {
  const editor = await openNextDeck(letteredDeck("A"));
  const layoutShapes = async () => (await editor.save())("ppt/slideLayouts/slideLayout1.xml").match(/<p:sp>/g)?.length;
  await editor.tab("视图");
  await editor.button("幻灯片母版").click();
  const layout = editor.page.locator("[data-index='1']");
  await editor.page.getByRole("option").and(layout).click();
  await editor.page.getByRole("option", { selected: true }).and(layout).waitFor();
  await editor.click([2, 2]);
  await editor.press("Tab", "ControlOrMeta+i");
  expect((await editor.save())("ppt/slideLayouts/slideLayout1.xml")).toMatch(/<a:lstStyle>.*<a:defRPr[^>]* i="1"/s);
  await editor.press("Tab", "Delete");
  expect(await layoutShapes()).toBe(1);
  await editor.press("ControlOrMeta+z");
  expect(await layoutShapes()).toBe(2);
  await editor.page.getByRole("option", { name: "青玉" }).click();
  await editor.page.getByRole("option", { name: "青玉", selected: true }).waitFor();
  expect((await editor.save())("ppt/theme/theme1.xml")).toContain('<a:accent1><a:srgbClr val="13866A"/>');
  await editor.button("幻灯片大小").click();
  await editor.choose("标准 (4:3)");
  expect((await editor.save())("ppt/presentation.xml")).toContain('<p:sldSz cx="9144000" cy="6858000"');
  await editor.button("关闭母版视图").click();
  await thumbnail(editor, 1).click();
  await editor.press("Enter");
  expect((await savedDeck(editor)).letters).toBe("A_");
});

test("comments are added and deleted, and AI commands that need a conversation are hidden in a window without one", async () => {
  const editor = await openNextDeck(letteredDeck("AB"));
  await thumbnail(editor, 2).click();
  await editor.tab("审阅");
  await editor.button("新建批注").click();
  expect(await editor.button("翻译").count()).toBe(0);
  for (const text of ["数据要更新", "补充来源"]) {
    await editor.page.getByRole("textbox", { name: "新建批注" }).fill(text);
    await editor.press("ControlOrMeta+Enter");
    await editor.page.getByRole("listitem").getByText(text).waitFor();
  }
  await editor.button("删除批注").click();
  const { part, slides } = await savedDeck(editor);
  const comments = part(`ppt/${slides[1]?.rels.match(/comments\/\w+\.xml/)}`);
  expect([comments.includes("数据要更新"), comments.includes("补充来源")]).toEqual([false, true]);
});
