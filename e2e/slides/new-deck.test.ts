import { afterAll, expect, test } from "vitest";
import { createBlankPptx } from "../../pptx-runtime/file/index.ts";
import { compose, pickPath, type SlidesEditor, until } from "../driver/index.ts";
import { endSlides, openNextDeck } from "../driver/next-deck.ts";
import { discPng } from "./format-deck.ts";

afterAll(endSlides);

/** Opens a blank deck, which takes keys at once. */
async function openBlank(slideCount?: number): Promise<SlidesEditor> {
  const editor = await openNextDeck(await createBlankPptx(slideCount));
  await editor.hasKeys();
  return editor;
}

test("a blank deck gets a nested list, and a drawn shape takes text from an input method", async () => {
  const editor = await openBlank();
  const text = editor.page.getByRole("textbox", { name: "幻灯片文字" });
  await editor.press("ControlOrMeta+m");
  await editor.page.getByText("第 2 张，共 2 张").waitFor();
  await editor.click([300, 180]);
  await text.waitFor();
  await editor.press("a", "Enter", "Tab", "b");
  const margins = () =>
    editor.page.evaluate(`[...document.querySelectorAll("[role=textbox] p[data-bullet]")]
      .map((item) => Math.round(parseFloat(item.style.paddingInlineStart)))`);
  await expect.poll(margins).toEqual([27, 63]);
  await editor.press("Enter", "Shift+Tab", "c");
  await expect.poll(margins).toEqual([27, 63, 27]);
  await editor.press("Escape");

  await editor.button("形状").click();
  await editor.page.getByLabel("圆角矩形", { exact: true }).first().click();
  await editor.drag([500, 200], [700, 300]);
  expect((await editor.save())("ppt/slides/slide2.xml")).toContain("roundRect");
  await compose(editor.window, ["k", "kai"], "开始");
  await text.getByText("开始").waitFor();

  const slide = (await editor.save())("ppt/slides/slide2.xml");
  expect(slide).toMatch(/roundRect.*anchor="ctr".*algn="ctr".*开始/);
});

test("Ctrl+Enter moves to the next placeholder, then to a new slide, and a picture takes the place of an empty one", async () => {
  const editor = await openBlank();
  const text = editor.page.getByRole("textbox", { name: "幻灯片文字" });
  await editor.press("ControlOrMeta+m");
  await editor.page.getByText("第 2 张，共 2 张").waitFor();
  for (const typed of ["Title", "Body"]) {
    await editor.press("ControlOrMeta+Enter");
    await text.waitFor();
    await editor.type(typed);
    await text.getByText(typed).waitFor();
  }
  await editor.press("ControlOrMeta+Enter");
  await editor.page.getByText("第 3 张，共 3 张").waitFor();
  await editor.tab("插入");
  await editor.button("图片").click();
  await pickPath(editor.window, editor.program.home.write("disc.png", discPng(800, 600)));
  await editor.button("裁剪").waitFor();
  await editor.answered();
  await editor.hasKeys();

  await editor.press("ControlOrMeta+m");
  await editor.page.getByText("第 4 张，共 4 张").waitFor();
  await editor.tab("开始");
  await editor.page.getByRole("button", { name: "版式", exact: true }).click();
  await editor.page.getByRole("option", { name: "仅标题" }).click();
  await editor.answered();

  const part = await editor.save();
  const placeholders = [2, 3, 4].map((slide) => part(`ppt/slides/slide${slide}.xml`).match(/<p:ph /g)?.length);
  expect(placeholders).toEqual([2, 1, 1]);
  expect(part("ppt/slides/slide2.xml")).toMatch(/type="title".*>Title<.*>Body</s);
});

test("text moves to its place in a newly chosen layout, and a layout's title can be formatted in the master view", async () => {
  const editor = await openBlank();
  const text = editor.page.getByRole("textbox", { name: "幻灯片文字" });
  await editor.press("ControlOrMeta+m");
  await editor.page.getByText("第 2 张，共 2 张").waitFor();
  await editor.click([300, 180]);
  await text.waitFor();
  await editor.type("Body");
  await editor.press("Escape", "Escape");
  await editor.button("版式").click();
  await editor.page.getByRole("option", { name: "两栏内容" }).click();
  await editor.answered();
  expect((await editor.save())("ppt/slides/slide2.xml")).toMatch(
    /idx="1"\/><\/p:nvPr><\/p:nvSpPr><p:spPr(\/>|><\/p:spPr>).*>Body</,
  );

  await editor.tab("视图");
  await editor.button("幻灯片母版").click();
  const layout = editor.page.getByRole("option", { name: "两栏内容" });
  await layout.click();
  await layout.and(editor.page.getByRole("option", { selected: true })).waitFor();
  await editor.click([2, 2]);
  await editor.press("Tab");
  await editor.tab("开始");
  const size = editor.page.getByRole("combobox", { name: "字号" });
  await expect.poll(() => size.inputValue()).toBe("44");
  await editor.press("ControlOrMeta+i", "ControlOrMeta+Shift+.");
  await expect.poll(() => size.inputValue()).toBe("48");
  await editor.press("ControlOrMeta+i", "ControlOrMeta+b");
  await editor.answered();
  expect((await editor.save())("ppt/slideLayouts/slideLayout3.xml")).toContain('<a:defRPr b="1" i="0" sz="4800"/>');
});

test("footers and slide numbers can be set for all slides but the first, also for new ones, and removed", async () => {
  const editor = await openBlank(2);
  const dialog = editor.page.getByRole("dialog", { name: "页眉和页脚" });
  const footers = async () => {
    const part = await editor.save();
    return [1, 2, 3].map((slide) => part(`ppt/slides/slide${slide}.xml`).match(/type="(ftr|sldNum|dt)"/g)?.length ?? 0);
  };
  await editor.tab("插入");
  await editor.button("页眉和页脚").click();
  await dialog.getByRole("textbox", { name: "页脚" }).fill("季度汇报");
  await dialog.getByText("幻灯片编号").click();
  await dialog.getByText("首页不显示").click();
  await dialog.getByRole("button", { name: "全部应用" }).click();
  await editor.answered();
  await editor.press("ControlOrMeta+m");
  await editor.page.getByText("第 2 张，共 3 张").waitFor();
  await editor.answered();
  expect(await footers()).toEqual([0, 2, 2]);

  await editor.button("页眉和页脚").click();
  await dialog.getByRole("checkbox", { name: "页脚" }).click();
  await dialog.getByRole("button", { name: "应用到所选幻灯片" }).click();
  await editor.answered();
  expect(await footers()).toEqual([0, 2, 1]);

  await editor.button("页眉和页脚").click();
  await dialog.getByRole("checkbox", { name: "日期" }).click();
  await dialog.getByRole("button", { name: "应用到所选幻灯片" }).click();
  await editor.answered();
  expect((await editor.save())("ppt/slides/slide3.xml")).toContain('type="datetime1"');
});

test("text that is typed before its new slide has appeared is kept, and repeated copies keep the first one's distance", async () => {
  const editor = await openBlank();
  const text = editor.page.getByRole("textbox", { name: "幻灯片文字" });
  await editor.press("ControlOrMeta+m");
  await editor.page.getByText("第 2 张，共 2 张").waitFor();
  for (const typed of ["Title", "Body"]) {
    await editor.press("ControlOrMeta+Enter");
    await text.waitFor();
    await editor.type(typed);
    await text.getByText(typed).waitFor();
  }
  await editor.press("ControlOrMeta+Enter");
  await compose(editor.window, ["m", "mu", "mu'lu"], "目录");
  await text.getByText("目录").waitFor();
  expect((await editor.save())("ppt/slides/slide3.xml")).toContain("<a:t>目录</a:t>");

  // If a slide is created in the slide list, its title can be typed there, too.
  await editor.press("Escape", "Escape");
  await editor.page.getByRole("tree").press("Enter");
  await editor.page.getByText("第 4 张，共 4 张").waitFor();
  await editor.type("Q3 ");
  await compose(editor.window, ["z", "zong", "zongjie"], "总结");
  await text.getByText("Q3 总结").waitFor();
  await expect.poll(() => editor.page.getByRole("combobox", { name: "字体" }).inputValue()).toBe("Microsoft YaHei");
  await editor.press("Escape", "Escape");
  // Each pause in the typing has made a step of its own. A save waits for the undo.
  await until("the slide to be undone", async () => {
    await editor.press("ControlOrMeta+z");
    return (await editor.save())("ppt/slides/slide4.xml") === "";
  });
  await editor.page.getByText("第 3 张，共 3 张").waitFor();

  await editor.press("Escape", "Escape", "ControlOrMeta+z", "ControlOrMeta+z");
  await editor.page.getByText("第 2 张，共 2 张").waitFor();

  await editor.button("形状").click();
  await editor.page.getByRole("option", { name: "矩形", exact: true }).click();
  await editor.drag([100, 400], [200, 460]);
  await editor.press("ControlOrMeta+d");
  await editor.answered();
  await editor.drag([160, 440], [280, 428]);
  await editor.press("ControlOrMeta+d", "ControlOrMeta+d");
  const places = async () =>
    [
      ...(await editor.save())("ppt/slides/slide2.xml").matchAll(
        /<a:off x="(\d+)"[^>]*>(?=<a:ext[^>]*><\/a:xfrm><a:prst)/g,
      ),
    ]
      .map(([, x]) => Number(x))
      .map((x, at, all) => (at === 0 ? 0 : x - (all[at - 1] ?? 0)));
  await expect.poll(async () => (await places()).length).toBe(4);
  const [, first = 0, ...others] = await places();
  expect(first).toBeGreaterThan(500_000);
  for (const step of others) expect(Math.abs(step - first)).toBeLessThan(20);
});
