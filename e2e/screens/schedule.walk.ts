/** Scheduled tasks: the empty page, the form with its panels, cards, the calendar, and a task with its runs. */
import type { ScheduleSettings } from "../../shared/conversation/index.ts";
import { askBackend } from "../conversation/behind-the-page.ts";
import { resizeWindow, sidebarOf, startChat } from "../driver/index.ts";
import { bySettings, type Walk } from "./camera.ts";

const HOUR_MS = 3_600_000;

const daily = (hours: number, weekdays = "*") => {
  const time = new Date(Date.now() + hours * HOUR_MS);
  return { type: "cron", expression: `0 ${time.getHours()} * * ${weekdays}` } as const;
};

const TASKS: readonly Partial<ScheduleSettings>[] = [
  {
    taskName: "每周工作总结",
    prompt: "汇总本会话里这一周的工作：完成了什么、还差什么、遇到的问题和下周计划。",
    trigger: daily(3, "5"),
  },
  { taskName: "今日工作安排", prompt: "列出今天最重要的三件事，并提醒三天内到期的事项。", trigger: daily(1, "1-5") },
  {
    taskName: "库存预警",
    prompt: "检查库存表，低于安全库存的列出来。",
    trigger: { type: "interval", ms: 2 * HOUR_MS },
  },
  {
    taskName: "给客户的季度报价",
    prompt: "整理报价单，附上去年同期的价格。",
    trigger: { type: "once", fireAt: Date.now() + 50 * HOUR_MS },
  },
  { taskName: "竞品动态", prompt: "汇总竞品本周的公开动态。", trigger: daily(5), enabled: false },
  { taskName: "截止日期提醒", prompt: "列出未来七天内到期的事项。", trigger: daily(7) },
];

export const walk: Walk = async (home, camera) => {
  const chat = await startChat(home);
  const { page, window, model } = chat;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const takeMain = (name: string) => camera.takeMain(chat, name, bySettings);

  await sidebarOf(page).getByRole("link", { name: "定时任务", exact: true }).click();
  await page.getByText("还没有定时任务").waitFor();
  await takeMain("none");
  await button("新建任务").click();
  await button("创建").click();
  await page.getByRole("alert").first().waitFor();
  await camera.take(chat, "form-errors");
  await page.getByRole("textbox", { name: "任务名称" }).fill("合同到期提醒");
  await page.getByRole("textbox", { name: "任务内容" }).fill("列出 30 天内到期的合同。");
  await page.getByRole("tab", { name: "每周" }).click();
  await button("周三").click();
  await page.getByRole("checkbox", { name: "设置截止日期" }).click();
  await page.getByRole("button", { name: /^截止日期/ }).click();
  await camera.take(chat, "form-date");
  await window.keyboard.press("Escape");
  await page.getByRole("button", { name: /^结果送到/ }).click();
  await camera.take(chat, "form-threads");
  await window.keyboard.press("Escape");
  await page.getByRole("tab", { name: "仅一次" }).click();
  await camera.take(chat, "form-once");
  await resizeWindow(window, 800, 640);
  await page.getByRole("button", { name: /^结果送到/ }).click();
  await camera.take(chat, "form-small");
  await window.keyboard.press("Escape");
  await window.keyboard.press("Escape");
  await resizeWindow(window, 1440, 900);

  model.fallback = { text: "本周完成了三项，下周继续推进报价。" };
  for (const task of TASKS) {
    const body = { taskName: "", prompt: "", trigger: daily(1), enabled: true, sessionId: null, ...task };
    const { id } = await askBackend(page, "createSchedule", { body });
    if (task.enabled !== false) await askBackend(page, "runSchedule", { params: { id } });
  }
  await page.getByText("已完成").nth(4).waitFor();
  await takeMain("cards");
  await page.getByRole("listitem").filter({ hasText: "今日工作安排" }).getByRole("button", { name: "编辑" }).hover();
  await button("去编辑").waitFor();
  await camera.take(chat, "unsupported");
  await window.mouse.move(0, 0);
  await button("库存预警").click();
  await page.getByRole("region", { name: "最近执行" }).getByText("已完成").waitFor();
  await camera.take(chat, "detail");
  await button("删除").last().click();
  await page.getByRole("alertdialog").waitFor();
  await camera.take(chat, "delete");
  await window.keyboard.press("Escape");
  await window.keyboard.press("Escape");
  await page.getByRole("tab", { name: "日历" }).click();
  await page.getByRole("region", { name: "日历" }).getByText("库存预警").first().waitFor();
  await takeMain("calendar");
  await button("任务模板").click();
  await camera.take(chat, "templates");
  await window.keyboard.press("Escape");
  await button("错过的任务怎么办").click();
  await camera.take(chat, "missed");
  await window.keyboard.press("Escape");
  await chat.open("库存预警");
  await chat.questions.first().waitFor();
  await camera.take(chat, "thread");
};
