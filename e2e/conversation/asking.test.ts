import { existsSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import type { JsonObject } from "../../ai-core/index.ts";
import { type Chat, interceptRequests, noticed, openSettings, startChat, threadListOf } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { askBackend } from "./behind-the-page.ts";

const write = (path: string) => ({ toolCalls: [{ name: "write_file", input: { path, content: "新的" } }] });
const ask = (...questions: JsonObject[]) => ({ toolCalls: [{ name: "ask_user_question", input: { questions } }] });
const options = (...labels: string[]) => labels.map((label) => ({ label }));
const lastOutput = ({ model }: Chat) => model.requests.at(-1)?.toolOutputs.at(-1);

async function answered(chat: Chat, text: string): Promise<void> {
  await expect.poll(() => chat.answers()).toContain(text);
  await chat.idle();
}

test("a refused write changes nothing, a request remains after a reload, and a permission for the thread isn't requested again", async () => {
  const home = testHome();
  const kept = home.write("documents/a.txt", "原来的");
  const chat = await startChat(home);
  const card = () => chat.page.getByRole("region", { name: "需要你的授权" });
  const press = (name: string) => card().getByRole("button", { name }).click();

  chat.model.script(write(kept), { text: "没有改动" });
  await chat.send("改一下文档");
  await card().getByText(kept).waitFor();
  await chat.reload();
  await card().getByText(kept).waitFor();
  await chat.goHome();
  await threadListOf(chat.page).getByText("待授权").waitFor();
  await chat.open("改一下文档");
  await interceptRequests(chat);
  await chat.window.route("**/api/authorization/respond", (route) => route.fulfill({ status: 503 }), { times: 1 });
  await press("拒绝");
  await card().getByRole("alert").getByText("提交失败（503）").waitFor();
  await press("拒绝");
  await answered(chat, "没有改动");
  expect(readFileSync(kept, "utf8")).toBe("原来的");
  expect(lastOutput(chat)).toContain("refused");
  await threadListOf(chat.page).getByText("待授权").waitFor({ state: "hidden" });

  const [second, third] = [home.path("documents/b.txt"), home.path("documents/c.txt")];
  chat.model.script(write(kept), write(second), write(third), { text: "都写好了" });
  await chat.send("这次可以");
  await press("允许一次");
  await card().getByText(second).waitFor();
  await press("本会话内允许");
  await answered(chat, "都写好了");
  expect([kept, second, third].map((path) => readFileSync(path, "utf8"))).toEqual(["新的", "新的", "新的"]);

  const settings = await openSettings(chat.page, "安全中心");
  await chat.page
    .getByRole("row", { name: home.path("documents") })
    .getByRole("button", { name: "收回" })
    .click();
  await settings.getByText("没有长期授权").waitFor();
  await settings.getByRole("button", { name: "关闭" }).click();
  await chat.open("改一下文档");
  chat.model.script(write(third), { text: "没有再改" });
  await chat.send("再改一次");
  await press("拒绝");
  await answered(chat, "没有再改");

  const elsewhere = home.path("documents/d.txt");
  await chat.goHome();
  chat.model.script(write(elsewhere));
  await chat.send("另一个会话");
  await card().getByText(elsewhere).waitFor();
  await chat.stopButton.click();
  await card().waitFor({ state: "hidden" });
  await chat.idle();
  expect(existsSync(elsewhere)).toBe(false);
});

test("a click on a question stops its countdown, and chosen and typed answers reach the model after a reload", async () => {
  const chat = await startChat(testHome());
  const card = () => chat.page.getByRole("region", { name: "想请你确认" });
  chat.model.script(
    ask(
      { header: "读者", question: "写给谁看？", options: options("管理层", "客户") },
      { header: "范围", question: "包括哪些区域？", options: options("华东", "华南", "华北"), multi_select: true },
    ),
    { text: "照此来写" },
  );
  await chat.send("写一份总结");
  await card()
    .getByText(/\d+ 秒后自动跳过/)
    .waitFor();
  await card().getByText("写给谁看？").click();
  await card().getByText("等待你的回答").waitFor();
  const timerState = async () => (await askBackend(chat.page, "pendingQuestions", {})).pending[0]?.record.timerState;
  await expect.poll(timerState).toBe("stopped");
  await chat.reload();
  await card().getByText("等待你的回答").waitFor();

  await card().getByRole("radio", { name: "客户" }).check();
  await chat.goHome();
  await threadListOf(chat.page).getByText("待回答").waitFor();
  await chat.open("写一份总结");
  await card().getByRole("button", { name: "下一题" }).click();
  await card().getByRole("checkbox", { name: "华北" }).check();
  await card().getByRole("checkbox", { name: "华东" }).check();
  await card().getByRole("textbox").fill("还有海外");
  await card().getByRole("textbox").press("Enter");
  await answered(chat, "照此来写");
  expect(lastOutput(chat)).toContain(
    JSON.stringify([
      { question: "写给谁看？", selected_options: ["客户"] },
      { question: "包括哪些区域？", selected_options: ["华东", "华北"], custom_input: "还有海外" },
    ]),
  );

  chat.model.script(ask({ header: "篇幅", question: "多长？", options: options("一页") }), { text: "那就一页" });
  await chat.send("再写一份");
  await card().getByRole("button", { name: "跳过" }).click();
  await answered(chat, "那就一页");
  expect(lastOutput(chat)).toContain("skipped");

  chat.model.script(ask({ header: "语言", question: "用什么语言？", options: options("中文") }), { text: "两种都写" });
  await chat.send("再来一份");
  await card().getByRole("radio", { name: "中文" }).check();
  await chat.write("附一份英文摘要");
  await chat.editor.press("Enter");
  await answered(chat, "两种都写");
  expect(lastOutput(chat)).toContain("中文");
  expect(chat.model.requests.at(-1)?.userTexts.at(-1)).toBe("附一份英文摘要");
});

test("a question that isn't answered in time is skipped", async () => {
  const chat = await startChat(testHome(), { QUORVEL_QUESTION_COUNTDOWN_MS: "500" });
  chat.model.script(ask({ header: "篇幅", question: "多长？", options: options("一页") }), { text: "按一页来写" });
  await chat.send("写一份总结");
  await noticed(chat.page, "问题已自动跳过");
  await answered(chat, "按一页来写");
  expect(lastOutput(chat)).toContain("did not answer in time");
  expect(await chat.page.getByRole("region", { name: "想请你确认" }).count()).toBe(0);
});
