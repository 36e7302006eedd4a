import { PassThrough } from "node:stream";
import { expect, onTestFinished, test } from "vitest";
import { Chat, panelOf, restart, startLauncher, startScriptedModel } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { teamScript } from "./team-samples.ts";

const button = ({ page }: Chat, name: string | RegExp) => page.getByRole("button", { name });
const region = ({ page }: Chat, name: string) => page.getByRole("region", { name, exact: true });
/** Waits until the overview shows these numbers of tasks. */
const counted = (chat: Chat, text: string) => panelOf(chat.page).getByText(text, { exact: true }).waitFor();

test("a person watches a team work, through a reload, a stop and a restart", async () => {
  const home = testHome();
  // The model is started here, because it must keep running when the first program has ended.
  const { model, env } = await startScriptedModel(home);
  onTestFinished(() => model.close());
  const chat = new Chat(await startLauncher(home, { env }), model);
  await chat.addModel();
  const [market, causes] = [new PassThrough({ encoding: "utf8" }), new PassThrough({ encoding: "utf8" })];
  const tell = { name: "message_team", input: { to: "通用智能体", content: "不含在途订单" } };
  const quick = { check: { text: "口径一致" }, draft: { text: "初稿" } };
  model.fallback = teamScript(
    {
      ...quick,
      sales: ({ toolOutputs }) => (toolOutputs.length > 0 ? { text: "合计一万" } : { toolCalls: [tell] }),
      market: { text: "增长", more: market },
      causes: { text: "经销商", more: causes },
    },
    "报告完成",
  );
  await chat.send("@报告撰写团 写一份季度报告");
  await button(chat, /^团队总览 1\/5/).click();
  await counted(chat, "进行中 2");
  await counted(chat, "等待中 2");
  await panelOf(chat.page).getByRole("button", { name: "查同期的市场增速" }).click();
  await region(chat, "查同期的市场增速").getByText("增长").waitFor();
  market.write("百分之六");
  await region(chat, "查同期的市场增速").getByText("增长百分之六").waitFor();
  await panelOf(chat.page).getByRole("button", { name: "写出报告初稿" }).click();
  await region(chat, "写出报告初稿").getByText("“分析华北下滑的原因”").waitFor();

  await chat.reload();
  await counted(chat, "进行中 2");
  await button(chat, "办公智能体 正在工作").click();
  const work = region(chat, "办公智能体的工作");
  await expect.poll(() => work.getByTestId("answer").allTextContents()).toEqual(["合计一万", "经销商"]);
  causes.write("退出");
  await work.getByText("经销商退出").waitFor();
  market.end();
  await counted(chat, "已完成 3");
  await chat.stopButton.click();
  await chat.idle();
  await counted(chat, "已完成 3");
  await expect.poll(() => panelOf(chat.page).getByText("已取消").count()).toBe(2);
  await work.getByText("已停止对话").waitFor();

  await button(chat, "群聊").click();
  const groupChat = region(chat, "群聊");
  await groupChat.getByText("不含在途订单").waitFor();
  await groupChat.getByRole("button", { name: "删除" }).click();
  await chat.page.getByRole("alertdialog").getByRole("button", { name: "删除" }).click();
  await groupChat.waitFor({ state: "hidden" });

  const again = new Chat(await restart(chat.launcher), model);
  await again.open("写一份季度报告");
  await counted(again, "已完成 3");
  await button(again, "通用智能体").first().waitFor();
  expect(await button(again, "群聊").count()).toBe(0);

  const rest = { sales: { text: "合计两万" }, market: { text: "持平" }, causes: { text: "没有下滑" } };
  model.fallback = teamScript({ ...quick, ...rest }, "第二份报告完成");
  await again.send("再写一份");
  await again.list.getByText("第二份报告完成").waitFor();
  await counted(again, "已完成 5");
  await panelOf(again.page).getByRole("combobox", { name: "轮次" }).click();
  await again.page.getByRole("option", { name: "写一份季度报告" }).click();
  await counted(again, "已完成 3");
});
