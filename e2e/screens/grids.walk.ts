import { buildDeck } from "../../pptx-runtime/testing/index.ts";
import { openDeck } from "../driver/index.ts";
import type { Walk } from "./camera.ts";

const ROWS = [
  ["地区", "一季度", "二季度", "同比"],
  ["华东", "1,280", "1,460", "+14%"],
  ["华南", "960", "1,020", "+6%"],
];

export const walk: Walk = async (home, camera) => {
  const editor = await openDeck(home, buildDeck({ slides: ["", ""] }));
  const { page } = editor;
  const option = (name: string) => page.getByRole("option", { name, exact: true });
  async function opened(button: string, name: string) {
    await editor.button(button).click();
    await page.getByRole("dialog").waitFor();
    await camera.take(editor, name);
    await editor.press("Escape");
    await page.getByRole("dialog").waitFor({ state: "hidden" });
  }

  await editor.tab("插入");
  await editor.button("表格").click();
  await option("3 行 × 4 列").hover();
  await camera.take(editor, "table-picker");
  await option("3 行 × 4 列").click();
  await option("蓝色镶边").click();
  for (const [row, texts] of ROWS.entries()) {
    for (const [col, text] of texts.entries()) {
      await editor.click([228 + 168 * col, 226 + 44 * row]);
      await page.locator("[contenteditable]:focus").filter({ hasNotText: /\S/ }).waitFor();
      await editor.type(text);
    }
  }
  await editor.drag([396, 270], [564, 314]);
  await camera.takeMain(editor, "table");
  await editor.click([396, 270], { button: "right" });
  await camera.take(editor, "table-menu");
  await editor.press("Escape");
  await page.getByRole("menu").waitFor({ state: "hidden" });

  await editor.press("PageDown");
  await editor.tab("插入");
  await editor.button("图表").click();
  await option("柱形与折线组合图").click();
  await camera.take(editor, "chart-types");
  await editor.button("确定").click();
  await editor.button("编辑数据").waitFor();
  await camera.takeMain(editor, "chart");
  await opened("编辑数据", "chart-data");
  await opened("标题", "chart-titles");
  await opened("更改颜色", "chart-colors");
  await opened("数据点颜色", "chart-points");
};
