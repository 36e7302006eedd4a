import { openDeck } from "../driver/index.ts";
import type { Walk } from "./camera.ts";
import { sampleDeck } from "./sample-deck.ts";

export const walk: Walk = async (home, camera) => {
  const editor = await openDeck(home, sampleDeck());
  const { mouse } = editor.window;
  await editor.click([900, 500]);
  await editor.press("PageDown", "PageDown", "PageDown");
  await editor.tab("视图");
  for (const name of ["标尺", "参考线", "网格线"]) await editor.page.getByRole("checkbox", { name }).click();
  await editor.click([90, 240]);
  await camera.takeMain(editor, "aids");
  await editor.page.getByRole("checkbox", { name: "网格线" }).click();
  await mouse.move(...(await editor.onScreen([650, 240])));
  await mouse.down();
  await mouse.move(...(await editor.onScreen([372, 400])), { steps: 4 });
  await camera.take(editor, "snapping");
  await mouse.up();
  await editor.click([90, 240], { button: "right" });
  await camera.take(editor, "context-menu");
  await editor.press("Escape");
  await editor.tab("绘图");
  await editor.button("荧光笔").click();
  await editor.drag([60, 75], [380, 72]);
  await camera.take(editor, "draw");
};
