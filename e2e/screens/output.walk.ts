import { openDeck, pickPath } from "../driver/index.ts";
import type { Walk } from "./camera.ts";
import { sampleDeck } from "./sample-deck.ts";

export const walk: Walk = async (home, camera) => {
  const editor = await openDeck(home, sampleDeck());
  const { page } = editor;
  const drawn = () => page.getByLabel("打印预览").locator("img[src^='data:image/png']").first().waitFor();
  await page.getByLabel("演讲者备注").fill("先讲结论，再展开三点原因。");
  await editor.press("ControlOrMeta+p");
  await drawn();
  await camera.takeMain(editor, "print");
  for (const [name, layout] of Object.entries({ notes: "备注页", handout: "讲义（每页 3 张）" })) {
    await page.getByRole("combobox", { name: "打印版式" }).click();
    await page.getByRole("option", { name: layout }).click();
    await drawn();
    await camera.take(editor, `print-${name}`);
  }
  await page.getByLabel("幻灯片编号").fill("2-99");
  await camera.take(editor, "print-wrong-range");
  await editor.press("Escape");

  await editor.button("文件").click();
  await editor.choose("导出为 PDF…");
  await pickPath(editor.window, home.path("deck.pdf"));
  await page.getByTestId("status").getByText("已导出 PDF").waitFor();
  await camera.take(editor, "exported");
};
