import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import {
  compose,
  interceptRequests,
  noticed,
  pickFromMenu,
  pickFromThreadMenu,
  startChat,
  threadListOf,
} from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { askBackend, storeModel } from "./behind-the-page.ts";

async function start() {
  const chat = await startChat(testHome());
  const { window, page, editor, model } = chat;
  model.fallback = { text: "好的" };
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const holds = (text: string) => expect.poll(() => editor.textContent()).toBe(text);
  const asked = (count: number) => expect.poll(() => model.requests.length).toBe(count);
  return { chat, window, page, editor, model, keys: window.keyboard, button, holds, asked };
}

test("a message is written with an input method, a mention and a file's name, for the chosen agent and model", async () => {
  const { chat, window, page, editor, button, keys, model, holds, asked } = await start();
  await storeModel(page, model.url, "large");
  await chat.reload();
  await button("模型：small").click();
  await page.getByRole("button", { name: /^large/ }).click();
  await button("模型：large").waitFor();
  await button("专家：办公助理").click();
  await page.getByRole("textbox", { name: "搜索专家" }).fill("编码");
  await keys.press("Enter");
  await button("专家：编码智能体").waitFor();

  await editor.click();
  await compose(window, ["ni", "ni hao"], "你好");
  await holds("你好");
  // This Enter only ends the input method's composition, and must not send the message.
  await editor.dispatchEvent("keydown", { key: "Enter", keyCode: 229, isComposing: true });
  await keys.press("Shift+Enter");
  await keys.insertText("{{原样}}");
  await holds("你好\n{{原样}}");
  await button("发送").click();
  await asked(1);
  expect(model.requests[0]).toMatchObject({ model: "large", system: expect.stringContaining("编码智能体") });
  expect(model.requests[0]!.userTexts.at(-1)).toContain("你好\n{{原样}}");
  await chat.replies.getByText("好的").waitFor();
  await chat.idle();

  const { threads } = await askBackend(page, "listThreads", {});
  writeFileSync(join(threads[0]!.projectPath, "input", "周报.md"), "");
  await editor.click();
  await keys.insertText("@通用");
  await page.getByRole("option", { name: "通用智能体" }).waitFor();
  await keys.press("Tab");
  await holds("@通用智能体 ");
  await button("专家：通用智能体").waitFor();
  await keys.insertText("看 /周");
  await page.getByRole("option", { name: "input/周报.md" }).waitFor();
  await keys.press("Enter");
  await holds("@通用智能体 看 input/周报.md ");
  await keys.press("Enter");
  await asked(2);
  expect(model.requests[1]!.system).toContain("通用智能体");
  await button("专家：通用智能体").waitFor();
  await expect.poll(() => chat.answers()).toEqual(["好的", "好的"]);
  await chat.idle();

  await chat.ask("整理本周的会议纪要", { text: "好的" });
  await asked(3);
  await editor.click();
  await keys.insertText("整理本周");
  await page.locator("[data-ghost=的会议纪要]").waitFor();
  await keys.press("Tab");
  await holds("整理本周的会议纪要");
  await keys.press("ControlOrMeta+a");
  await keys.press("Backspace");
  await holds("");
  await keys.press("ControlOrMeta+z");
  await holds("整理本周的会议纪要");
  await keys.press("ControlOrMeta+a");
  await editor.click({ button: "right", position: { x: 30, y: 24 } });
  await pickFromMenu(page, "剪切");
  await holds("");
  await editor.press("ControlOrMeta+z");
  await expect.poll(() => editor.textContent()).not.toBe("");
});

test("nothing that was typed is lost: in the queue, on another screen, over a reload, or when a send fails", async () => {
  const { chat, window, page, editor, button, keys, model, holds, asked } = await start();
  model.script({ text: "进行中", hold: true });
  await chat.send("第一条");
  await chat.replies.getByText("进行中").waitFor();
  const queue = page.getByRole("region", { name: "排队中的消息" });
  for (const text of ["第二条", "第三条"]) {
    await chat.send(text);
    await queue.getByText(text).waitFor();
  }
  // In this state the toolbar shows all names.
  await page.locator("main [data-state=regular]").waitFor();
  await button("撤回编辑").last().click();
  await holds("第三条");
  await queue.getByText("1 条消息排队中").waitFor();
  await button("停止").click();
  await asked(2);
  expect(model.requests[1]!.userTexts.at(-1)).toContain("第二条");
  await queue.waitFor({ state: "hidden" });
  await chat.idle();

  await chat.goHome();
  await holds("");
  await editor.click();
  await keys.insertText("另一份草稿");
  await holds("另一份草稿");
  await chat.open("第一条");
  await holds("第三条");
  await chat.reload();
  await holds("第三条");

  await interceptRequests(chat);
  await window.route("**/messages", (route) =>
    route.request().method() === "POST" ? route.abort() : route.fallback(),
  );
  await button("发送").click();
  await noticed(page, "发送失败");
  await holds("第三条");

  await chat.goHome();
  // After a reload, an earlier draft appears a moment later, and would be added to newer text.
  await holds("另一份草稿");
  await chat.write("从头开始");
  await button("发送").click();
  await noticed(page, "发送失败");
  await pickFromThreadMenu(page, "新会话", "删除");
  await threadListOf(page).getByRole("link", { name: "新会话" }).waitFor({ state: "detached" });
  await window.unroute("**/messages");
  await button("发送").click();
  await page.getByRole("heading", { level: 1, name: "从头开始" }).waitFor();
});
