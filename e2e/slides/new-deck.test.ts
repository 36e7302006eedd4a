import { expect, test } from "vitest";
import { createBlankPptx } from "../../pptx-runtime/pptx-engine/index.ts";
import { compose, openDeck } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

test("a blank deck gets a nested list, and a drawn shape takes text from an input method", async () => {
  const editor = await openDeck(testHome(), await createBlankPptx());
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
