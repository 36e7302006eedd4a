import { openDeck } from "../driver/index.ts";
import { AT, formatDeck } from "../slides/format-deck.ts";
import type { Walk } from "./camera.ts";

export const walk: Walk = async (home, camera) => {
  const editor = await openDeck(home, formatDeck());
  const { page } = editor;
  async function opened(button: string, name: string) {
    await editor.button(button).click();
    await page.getByRole("dialog").waitFor();
    await camera.take(editor, name);
    await editor.press("Escape");
    await page.getByRole("dialog").waitFor({ state: "hidden" });
  }
  await editor.tab("插入");
  await opened("形状", "shapes");
  await opened("图标", "icons");
  await opened("幻灯片缩放定位", "slide-zoom");

  await editor.click(AT.picture);
  await editor.tab("图片格式");
  await opened("删除背景", "cutout");
  await editor.button("裁剪").click();
  await editor.drag([879, 399], [799, 360]);
  await camera.take(editor, "crop");
  await editor.press("Enter");

  await editor.click(AT.first);
  await editor.tab("形状格式");
  await opened("形状填充", "fill");
  await editor.button("设置格式…").click();
  await page.getByRole("radio", { name: "渐变填充" }).click();
  await page.getByRole("radio", { name: "实线" }).click();
  await page.getByRole("combobox", { name: "复合类型" }).waitFor();
  await camera.take(editor, "pane-paint");
  await editor.tab("效果");
  await editor.button("选择阴影…").click();
  await page.getByRole("option", { name: "外部：右下" }).click();
  await page.getByTestId("angle-dial").waitFor();
  await opened("选择阴影…", "pane-effects");
  await editor.tab("大小与属性");
  await camera.takeMain(editor, "pane-layout");
};
