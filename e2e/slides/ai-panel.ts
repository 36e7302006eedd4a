/** Uses the AI panel as a person does. */
import type { ScriptedCall, ScriptedModel, ScriptedReply } from "../../ai-core/testing/index.ts";
import type { SlidesEditor } from "../driver/index.ts";

export const KEY = "a-key-that-must-stay-secret";

export const calling = (name: string, input: ScriptedCall["input"]): ScriptedReply => ({
  toolCalls: [{ name, input }],
});

export const chatOf = (editor: SlidesEditor) => editor.page.getByRole("log", { name: "对话" });
export const composerOf = (editor: SlidesEditor) => editor.page.getByLabel("对 AI 的要求");
/** The checkbox that limits requests to the selection. */
export const limitOf = (editor: SlidesEditor) => editor.page.getByLabel(/^仅修改所选/);

/** Enters a key in the settings dialog, which must be open. It closes once the model has answered. */
export async function enterKey(editor: SlidesEditor, model: ScriptedModel, provider: string): Promise<void> {
  model.script({ text: "OK" });
  const dialog = editor.page.getByRole("dialog", { name: "AI 设置" });
  await dialog.getByLabel("服务商").click();
  await editor.page.getByRole("option", { name: provider, exact: true }).click();
  await dialog.getByLabel("API Key").fill(KEY);
  await dialog.getByRole("button", { name: "保存" }).click();
  await dialog.waitFor({ state: "detached" });
}

export async function send(editor: SlidesEditor, request: string): Promise<void> {
  await composerOf(editor).fill(request);
  await editor.hasKeys();
  await editor.press("Enter");
}

/** Waits until the run has ended with this text. */
export async function answered(editor: SlidesEditor, text: string): Promise<void> {
  await chatOf(editor).getByText(text).last().waitFor();
  await editor.button("发送").waitFor();
}

export async function dropOnPanel(editor: SlidesEditor, path: string): Promise<void> {
  const { x = 0, y = 0 } = (await composerOf(editor).boundingBox()) ?? {};
  const session = await editor.window.context().newCDPSession(editor.window);
  const data = { items: [], files: [path], dragOperationsMask: 1 };
  for (const type of ["dragEnter", "dragOver", "drop"] as const) {
    await session.send("Input.dispatchDragEvent", { type, x: x + 20, y: y - 100, data });
  }
  await session.detach();
}
