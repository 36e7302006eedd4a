/** A poster, from the request to the printed version. */
import { readFileSync } from "node:fs";
import { editorInPanel, startChat } from "../driver/index.ts";
import type { Walk } from "./camera.ts";

const RECIPE = new URL("../../backend/skills/built-in/pptx-craft/references/posters.md", import.meta.url);

export const walk: Walk = async (home, camera) => {
  const ops = JSON.parse(/```json\n(.*?)```/s.exec(readFileSync(RECIPE, "utf8"))?.[1] ?? "");
  const chat = await startChat(home);
  const { page, launcher } = chat;
  await page.getByRole("button", { name: "创意海报", exact: true }).click();
  chat.model.script(
    { toolCalls: [{ name: "open_pptx", input: { workingPath: "output/市集海报.pptx", createIfMissing: true } }] },
    { toolCalls: [{ name: "apply_ops", input: { ops: [{ op: "setSlideSize", cx: 960, cy: 1280 }] } }] },
    { toolCalls: [{ name: "apply_ops", input: { ops } }] },
    { text: "海报做好了，可以直接打印。" },
  );
  await chat.editor.pressSequentially("春日山野市集，3 月 15 日，城东公园");
  await chat.editor.press("Enter");
  const editor = await editorInPanel(launcher, "市集海报");
  await chat.replies.getByText("海报做好了").waitFor();
  await chat.idle();
  await editor.page.getByText("AI 正在编辑").waitFor({ state: "hidden" });
  await camera.take(editor, "made");
  await editor.button("文件").click();
  await editor.choose("打印…");
  await editor.page.getByLabel("打印预览").locator("img[src^='data:image/png']").first().waitFor();
  await camera.take(editor, "print");
};
