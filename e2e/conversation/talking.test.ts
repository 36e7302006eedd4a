import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { Client } from "../../backend/testing/client.ts";
import { filesHolding } from "../../backend/testing/rig.ts";
import { SESSION_COOKIE } from "../../shared/conversation/index.ts";
import {
  CHAT_API_KEY,
  compose,
  fillOpenModelForm,
  startChat,
  startChatWithoutModel,
  threadListOf,
} from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { askBackend } from "./behind-the-page.ts";
import { SocketTap } from "./socket-tap.ts";

test("after a first model was added, an answer is complete in spite of a reload and a lost connection", async () => {
  const chat = await startChatWithoutModel(testHome());
  await chat.page.getByRole("main").getByRole("button", { name: "添加模型" }).click();
  chat.model.script({ text: "好" });
  const form = await fillOpenModelForm(chat.page, chat.model.url, { apiKey: CHAT_API_KEY });
  await form.getByRole("button", { name: "测试并添加" }).click();
  await chat.page.getByRole("button", { name: "我已同意" }).click();
  await form.waitFor({ state: "hidden" });
  chat.model.requests.length = 0;
  const tap = await SocketTap.insert(chat);

  let callTool = () => {};
  const hold = new Promise<void>((resolve) => (callTool = resolve));
  chat.model.script({ text: "先看看文件。", toolCalls: [{ name: "list_files" }], hold });
  const answer = chat.scriptStream({ text: "第一句。" });
  await compose(chat.window, ["zheng", "zheng'li"], "整理");
  await compose(chat.window, ["zhou", "zhou'bao"], "周报");
  await expect.poll(() => chat.editor.textContent()).toBe("整理周报");
  await chat.window.keyboard.press("Enter");
  await threadListOf(chat.page).getByRole("link", { name: "整理周报" }).waitFor();
  await expect.poll(() => chat.answers()).toEqual(["先看看文件。"]);
  expect(chat.model.requests[0]?.userTexts.at(-1)).toContain("整理周报");

  tap.holdFrom('"tool_result"');
  callTool();
  await chat.list.locator("[data-tool-status=running]", { hasText: "查看文件列表" }).waitFor();
  tap.release();
  await chat.list.locator("[data-tool-status=done]", { hasText: "查看文件列表" }).waitFor();
  await expect.poll(() => chat.answers()).toEqual(["第一句。"]);

  answer.write("刷新时。");
  await chat.reload();
  answer.write("刷新后。");
  await expect.poll(() => chat.answers()).toEqual(["第一句。刷新时。刷新后。"]);

  await tap.cut();
  answer.write("断开时。");
  await expect
    .poll(
      async () =>
        (await askBackend(chat.page, "listMessages", { params: { id: chat.threadId } })).messages.at(-1)?.content,
    )
    .toContain("断开时。");
  await chat.reload();
  await expect.poll(() => chat.answers()).toEqual(["第一句。刷新时。刷新后。断开时。"]);
  tap.mend();
  await expect.poll(() => chat.answers()).toEqual(["第一句。刷新时。刷新后。断开时。"]);

  tap.lose("丢了");
  answer.write("丢了。");
  answer.end("完。");
  await chat.list.getByRole("button", { name: /^任务执行完成（已调用1个工具/, expanded: false }).waitFor();
  await expect.poll(() => chat.answers()).toEqual(["第一句。刷新时。刷新后。断开时。丢了。完。"]);
  expect([await chat.questions.count(), await chat.replies.count()]).toEqual([1, 1]);
});

test("a conversation can continue after a stopped answer, a provider's error and a crash of the backend", async () => {
  const chat = await startChat(testHome());
  const { model } = chat;

  model.script({ text: "写到一半", hold: true }, { text: "排队的答复" });
  await chat.send("写一篇长文");
  await expect.poll(() => chat.answers()).toEqual(["写到一半"]);
  await chat.send("排队的问题");
  expect(await chat.questions.count()).toBe(1);
  await chat.stopButton.click();
  await expect.poll(() => model.requests[0]?.closed).toBe(true);
  await chat.replies.first().getByText("已停止对话").waitFor();
  await expect.poll(() => chat.answers()).toEqual(["写到一半", "排队的答复"]);
  await chat.idle();

  await chat.ask("再问一次", { status: 401, error: `Incorrect API key: ${CHAT_API_KEY}` });
  await chat.list.getByRole("alert").getByText("检查 API Key").waitFor();
  await chat.list.getByRole("button", { name: "错误详情" }).click();
  await chat.list.getByText("HTTP 401").waitFor();
  expect(await chat.list.textContent()).not.toContain(CHAT_API_KEY);
  model.script({ text: "这次可以了" });
  await chat.list.getByRole("button", { name: "重试" }).click();
  await expect.poll(() => chat.answers()).toContain("这次可以了");
  await chat.idle();

  // After a failure, the agent continues, and doesn't repeat what was done before.
  await chat.ask("看看有什么", { toolCalls: [{ name: "list_files" }] }, { status: 401, error: "Expired" });
  model.script({ text: "还没有文件" });
  await chat.list.getByRole("button", { name: "继续", exact: true }).click();
  await expect.poll(() => chat.answers()).toContain("还没有文件");
  await chat.idle();

  // A tool's result is stored at once, together with the text before it, so both survive when the program is killed.
  model.script({ text: "先看文件", toolCalls: [{ name: "list_files" }] }, { text: "被打断", hold: true });
  await chat.send("最后一件事");
  await expect.poll(() => chat.answers()).toContain("被打断");
  process.kill(chat.launcher.services.ApiPid, "SIGKILL");
  await expect.poll(() => chat.launcher.log, { timeout: 120_000 }).toContain("watchdog restart ready");
  await chat.open("写一篇长文");
  await chat.list
    .getByRole("note")
    .getByText("服务重启 — 办公助理 的进行中请求已中断，可以继续，也可以重新发送。")
    .waitFor();
  await chat.list.getByRole("button", { name: "任务执行已停止" }).click();
  await chat.list.getByText("先看文件").waitFor();

  model.script({ text: "做完了" });
  await chat.list.getByRole("button", { name: "继续" }).click();
  await expect.poll(() => chat.answers()).toContain("做完了");
  const { userTexts = [], assistantTexts = [] } = model.requests.at(-1) ?? {};
  for (const text of ["写一篇长文", "排队的问题", "最后一件事", "继续"]) expect(userTexts.join()).toContain(text);
  for (const text of ["排队的答复", "这次可以了", "先看文件"]) expect(assistantTexts.join()).toContain(text);
  await chat.list.press("Home");
  await expect.poll(async () => (await chat.answers()).slice(0, 2)).toEqual(["写到一半", "排队的答复"]);
});

test("the answers of two conversations at once aren't mixed, and requests without a login get neither", async () => {
  const home = testHome();
  const chat = await startChat(home);
  const first = chat.scriptStream({ text: "甲一" });
  await chat.send("甲的问题");
  await expect.poll(() => chat.answers()).toEqual(["甲一"]);
  await chat.goHome();
  const second = chat.scriptStream({ text: "乙一" });
  await chat.send("乙的问题");
  first.write("甲二");
  second.write("乙二");
  await expect.poll(() => chat.answers()).toEqual(["乙一乙二"]);
  await chat.open("甲的问题");
  second.end("乙三");
  first.end("甲三");
  await expect.poll(() => chat.answers()).toEqual(["甲一甲二甲三"]);
  await chat.open("乙的问题");
  await expect.poll(() => chat.answers()).toEqual(["乙一乙二乙三"]);

  const { ApiUrl } = chat.launcher.services;
  const stranger = new Client(ApiUrl, readFileSync(home.path(".quorvel/backend/certificate.pem"), "utf8"));
  const session = (await chat.window.context().cookies()).find(({ name }) => name === SESSION_COOKIE)?.value ?? "";
  const [own, foreign] = [{ Cookie: `${SESSION_COOKIE}=${session}` }, { Origin: "https://example.com" }];
  const read = (path: string, headers: Record<string, string>) => stranger.raw("GET", path, headers);
  const history = `/api/threads/${chat.threadId}/messages`;
  await expect.poll(async () => (await read(history, own)).text).toContain("乙一乙二乙三");
  const attempts: Record<string, string>[] = [{}, { "X-Quorvel-User": "local" }, { ...own, ...foreign }];
  for (const headers of attempts) {
    expect([401, 403]).toContain((await read(history, headers)).status);
    await expect(stranger.connect("", headers)).rejects.toThrow();
  }
  stranger.close();

  expect(chat.model.requests[0]?.apiKey).toBe(CHAT_API_KEY);
  expect((await read("/api/model-configs", own)).text).not.toContain(CHAT_API_KEY);
  expect(await chat.launcher.quit()).toBe(0);
  expect(chat.launcher.program.output).not.toContain(CHAT_API_KEY);
  // A browser that is shutting down still deletes files, which makes the search fail.
  await expect.poll(() => filesHolding(home.folder, CHAT_API_KEY)).toEqual([]);
});
