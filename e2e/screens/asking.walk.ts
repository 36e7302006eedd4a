/**
 * An agent asks for permission and asks questions, the person adds to the running turn, and its plan and a link are
 * shown beside the thread.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import type { JsonObject } from "../../ai-core/index.ts";
import { changeSetting, openSettings, panelOf, panelTab, resizeWindow, startChat } from "../driver/index.ts";
import type { Walk } from "./camera.ts";

const QUESTIONS: JsonObject[] = [
  {
    header: "读者",
    question: "这份总结主要写给谁看？",
    options: [
      { label: "管理层", description: "结论在前，一页以内" },
      { label: "销售团队", description: "按区域展开，附行动项" },
      { label: "外部客户", description: "不含内部数据", disabled: true },
    ],
  },
  {
    header: "范围",
    question: "需要包括哪些部分？",
    multi_select: true,
    preview: "拟定的结构：**总体业绩** → 区域表现 → 四季度计划",
    options: [{ label: "总体业绩" }, { label: "区域表现" }, { label: "四季度计划" }],
  },
];

const TASKS = [
  { id: "1", subject: "核对各区域销售数据", status: "completed" },
  { id: "2", subject: "分析增长与下滑的原因", status: "in_progress" },
  { id: "3", subject: "撰写季度总结", status: "pending" },
];

export const walk: Walk = async (home, camera) => {
  const site = createServer((_, response) => {
    response.setHeader("Content-Type", "text/html; charset=utf-8");
    response.end("<title>零售行业报告</title><h1>2026 年零售行业报告</h1><p>三季度连锁渠道同比增长 12%。</p>");
  }).unref();
  await once(site.listen(0, "127.0.0.1"), "listening");
  const report = `http://localhost:${(site.address() as AddressInfo).port}/report`;
  const chat = await startChat(home);
  const press = (name: string) => chat.page.getByRole("button", { name, exact: true }).last().click();
  async function takeMain(name: string) {
    await camera.take(chat, name);
    await changeSetting(chat.page, "主题", "深色");
    await resizeWindow(chat.window, 800, 640);
    await camera.take(chat, `${name}-dark-small`);
    await resizeWindow(chat.window, 1440, 900);
    await changeSetting(chat.page, "主题", "商务");
  }

  const path = home.write("文档/销售/三季度各区域销售明细.csv", "区域,销售额");
  chat.model.script(
    { text: "我先读一下销售明细。", toolCalls: [{ name: "read_file", input: { path } }] },
    { toolCalls: [{ name: "ask_user_question", input: { questions: QUESTIONS } }] },
    { toolCalls: [{ name: "update_tasks", input: { tasks: TASKS } }] },
  );
  const draft = chat.scriptStream({ text: "三季度总销售额 10,240 万元，同比增长 10.1%。" });
  chat.model.script({ text: `华北下滑 4.1%，主要受渠道调整影响。同期的市场情况见[行业报告](${report})。` });
  await chat.send("根据销售明细写一份三季度总结");
  await chat.page.getByText("需要你的授权").waitFor();
  await takeMain("authorization");
  await press("始终允许");
  await chat.page.getByRole("radio", { name: "管理层" }).waitFor();
  await camera.take(chat, "question");
  await chat.page.getByRole("radio", { name: "管理层" }).check();
  await press("下一题");
  await chat.page.getByRole("checkbox", { name: "区域表现" }).check();
  await takeMain("question-several");
  await press("提交");

  await chat.list.getByText("10,240").waitFor();
  await chat.editor.fill("华北的部分请单独说明原因");
  await press("立即补充");
  await chat.list.getByText("补充 · 已送达").waitFor();
  await chat.send("写完后再给一份英文摘要");
  await chat.editor.fill("金额统一用万元");
  await takeMain("follow-up");
  await press("移出队列");
  await chat.page.getByLabel("排队中的消息").waitFor({ state: "hidden" });
  await chat.window.route("**/follow-ups", (route) => route.abort());
  await press("立即补充");
  await chat.page.getByText("补充未送达").waitFor();
  draft.end();
  await chat.list.getByRole("link", { name: "行业报告" }).click();
  await panelTab(chat.page, "零售行业报告").waitFor();
  await chat.idle();
  await camera.take(chat, "browser");
  site.close().closeAllConnections();
  await press("刷新");
  await panelOf(chat.page).getByText("无法显示此页面").waitFor();
  await camera.take(chat, "browser-failed");
  await openSettings(chat.page, "安全中心");
  await chat.page.getByText(path.slice(0, path.lastIndexOf("/"))).waitFor();
  await camera.take(chat, "security");
};
