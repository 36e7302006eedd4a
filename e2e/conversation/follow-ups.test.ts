import { expect, test } from "vitest";
import { type Chat, interceptRequests, noticed, pickFromMenu, startChat } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

const SEND = "**/follow-ups";
const RECEIPT = "**/follow-ups/*";

async function add(chat: Chat, text: string): Promise<void> {
  await chat.write(text);
  await chat.page.getByRole("button", { name: "立即补充", disabled: false }).click();
}

test("follow-ups from the composer and the queue reach the running turn, and look the same after a reload", async () => {
  const chat = await startChat(testHome());
  const first = chat.scriptStream({ text: "初稿如下。" });
  const second = chat.scriptStream({ text: "已按补充修改。" });
  await chat.send("写一份通知");
  await expect.poll(() => chat.answers()).toEqual(["初稿如下。"]);

  await add(chat, "语气正式些");
  await chat.questions.filter({ hasText: "语气正式些" }).getByText("补充 · 已送达").waitFor();
  await chat.send("加上落款");
  const queue = chat.page.getByRole("region", { name: "排队中的消息" });
  await queue.getByRole("button", { name: "立即补充", disabled: false }).click();
  await queue.waitFor({ state: "hidden" });
  await chat.questions.filter({ hasText: "加上落款" }).getByText("补充 · 已送达").waitFor();

  first.end();
  await expect.poll(() => chat.answers()).toEqual(["初稿如下。", "已按补充修改。"]);
  expect(chat.model.requests[1]?.userTexts.join()).toMatch(/语气正式些.*加上落款/s);
  second.end();
  await chat.idle();
  const bubbles = () => chat.list.getByRole("article").allTextContents();
  const order = [/写一份通知/, /初稿如下/, /语气正式些.*已采纳/, /加上落款.*已采纳/, /已按补充修改/];
  await expect.poll(bubbles).toEqual(order.map((text) => expect.stringMatching(text)));
  const before = await bubbles();
  await chat.reload();
  await expect.poll(bubbles).toEqual(before);
  expect(chat.model.requests).toHaveLength(2);
  // The text before a follow-up belongs to the same reply, so both are shared together.
  await chat.replies.first().getByRole("button", { name: "导出", exact: true }).click();
  await pickFromMenu(chat.page, "选择多条消息…");
  await chat.page.getByText("已选择 1 条消息").waitFor();
});

test("no follow-up is lost or doubled when it is refused, its answer is lost, or its turn is stopped", async () => {
  const chat = await startChat(testHome());
  const { window } = chat;
  chat.model.script({ text: "正在写。", hold: true });
  await chat.send("写一份通知");
  await expect.poll(() => chat.answers()).toEqual(["正在写。"]);

  await interceptRequests(chat);
  const refusal = { code: "TURN_ENDED", error: "任务已结束，请使用普通发送。" };
  await window.route(SEND, (route) => route.fulfill({ status: 409, json: refusal }), { times: 1 });
  await add(chat, "被拒绝的");
  await noticed(chat.page, refusal.error);
  await expect.poll(() => chat.editor.textContent()).toBe("被拒绝的");

  await window.route(SEND, (route) => route.fulfill({ status: 503 }), { times: 1 });
  await window.route(RECEIPT, (route) => route.abort());
  await add(chat, "没送到的");
  const doubt = () => chat.page.getByRole("status").filter({ hasText: "状态待确认" });
  await doubt().getByText("没送到的").waitFor();
  await chat.reload();
  await doubt().getByText("没送到的").waitFor();
  await chat.write("下一条");
  await chat.page.getByRole("button", { name: "立即补充", disabled: true }).waitFor();
  await chat.editor.fill("");
  await window.unroute(RECEIPT);
  // The page also asks by itself when its socket is connected again, so the button may be gone already.
  const restore = chat.page.getByRole("button", { name: "放回输入框" });
  const query = doubt().getByRole("button", { name: "查询状态" });
  await expect
    .poll(async () => {
      await query.evaluateAll((all: HTMLElement[]) => all[0]?.click());
      return restore.isVisible();
    })
    .toBe(true);
  await restore.click();
  await expect.poll(() => chat.editor.textContent()).toBe("没送到的");

  await window.route(RECEIPT, (route) => route.abort());
  await chat.page.getByRole("button", { name: "立即补充", disabled: false }).click();
  const bubble = chat.questions.filter({ hasText: "没送到的" });
  await bubble.getByText("补充 · 状态待确认").waitFor();
  await window.unroute(RECEIPT);
  await bubble.getByRole("button", { name: "查询状态" }).click();
  await bubble.getByText("补充 · 已送达").waitFor();
  await chat.stopButton.click();
  await bubble.getByText("补充 · 未采纳：任务已停止").waitFor();
  expect(await chat.questions.count()).toBe(2);

  chat.model.script({ text: "写完了。" });
  await chat.list.getByRole("button", { name: "继续" }).click();
  await expect.poll(() => chat.answers()).toContain("写完了。");
  expect(chat.model.requests.at(-1)?.userTexts.at(-1)).toContain("go on with the work that was cut short");
});
