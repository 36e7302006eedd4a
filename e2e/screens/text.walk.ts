import { openDeck } from "../driver/index.ts";
import type { Walk } from "./camera.ts";
import { sampleDeck } from "./sample-deck.ts";

export const walk: Walk = async (home, camera) => {
  const editor = await openDeck(home, sampleDeck());
  await editor.button("替换").click();
  await editor.page.getByLabel("查找内容").fill("付费客户");
  await editor.press("Enter");
  await editor.page.getByRole("textbox", { name: "幻灯片文字" }).waitFor();
  await camera.take(editor, "found");
  await editor.button("关闭查找").click();
  await editor.button("项目符号").click();
  await camera.take(editor, "typing");
  await editor.press("ControlOrMeta+k");
  await editor.page.getByRole("dialog").waitFor();
  await camera.take(editor, "link");
  await editor.press("Escape");
  await editor.button("行距").click();
  await editor.choose("间距选项…");
  await camera.take(editor, "spacing");
};
