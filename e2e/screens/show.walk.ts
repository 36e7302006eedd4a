import { openDeck } from "../driver/index.ts";
import { AT, formatDeck } from "../slides/format-deck.ts";
import type { Walk } from "./camera.ts";

export const walk: Walk = async (home, camera) => {
  const editor = await openDeck(home, formatDeck());
  const { page } = editor;
  await editor.tab("切换");
  await camera.take(editor, "transitions");
  await editor.click(AT.second);
  await editor.tab("动画");
  await page.getByRole("option", { name: "飞入" }).click();
  await editor.button("动画窗格").click();
  await page.getByRole("listitem").getByText("飞入").click();
  await camera.take(editor, "animations");
  await editor.tab("幻灯片放映");
  await editor.button("演示者视图").click();
  await page.locator("[data-position]").waitFor();
  await camera.take(editor, "presenter");
};
