import { expect, test } from "vitest";
import { deferred } from "../../shared/index.ts";
import { type Chat, sidebarOf, startChat } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { askBackend } from "./behind-the-page.ts";

const button = ({ page }: Chat, name: string) => page.getByRole("button", { name, exact: true });

async function openSchedules({ page }: Chat): Promise<void> {
  await sidebarOf(page).getByRole("link", { name: "定时任务", exact: true }).click();
}

test("a task made from a template runs by hand and by itself, is changed by an agent, and is deleted", async () => {
  const chat = await startChat(testHome());
  const { page, model, window } = chat;
  await openSchedules(chat);
  await button(chat, "新建任务").click();
  await button(chat, "创建").click();
  await page.getByText("请输入任务名称").waitFor();
  await window.keyboard.press("Escape");
  await page.getByRole("button", { name: "每周工作总结" }).click();
  await page.getByRole("textbox", { name: "任务名称" }).fill("项目周报");
  // Escape closes the field's panel, but not the form.
  await page.getByRole("button", { name: /^结果送到/ }).click();
  await page.getByRole("listbox").waitFor();
  await window.keyboard.press("Escape");
  await page.getByRole("listbox").waitFor({ state: "hidden" });
  await window.keyboard.press("Escape");
  await button(chat, "继续编辑").click();
  await button(chat, "创建").click();
  const card = page.getByRole("listitem").filter({ hasText: "项目周报" });
  await card.getByText("每周五 16:30").waitFor();

  model.script({ text: "本周完成三项。" });
  await card.getByRole("button", { name: "立即执行" }).click();
  await card.getByText("已完成").waitFor();
  await button(chat, "项目周报").click();
  await page.getByRole("region", { name: "最近执行" }).getByRole("link", { name: "查看结果" }).click();
  await chat.replies.filter({ hasText: "本周完成三项。" }).waitFor();
  await chat.questions.getByText("由定时任务“项目周报”发送").waitFor();
  const [task] = (await askBackend(page, "schedules", {})).tasks;
  expect(task).toMatchObject({ deliveryThreadId: chat.threadId, trigger: { expression: "30 16 * * 5" } });

  const id = task!.id;
  model.script({ toolCalls: [{ name: "update_scheduled_task", input: { id, cron: "0 17 1 * *" } }] });
  model.script({ text: "改好了。" });
  await chat.send("改成每月一号下午五点");
  await page.getByRole("button", { name: "允许一次" }).click();
  await chat.replies.filter({ hasText: "改好了。" }).waitFor();
  await chat.idle();
  await openSchedules(chat);
  await card.getByText("每月1日 17:00").waitFor();
  await card.getByRole("button", { name: "编辑" }).click();
  await button(chat, "去编辑").click();
  await expect.poll(() => chat.editor.textContent()).toContain("请修改定时任务“项目周报”");

  const seen = deferred();
  model.script({ text: "按时完成。", hold: seen.promise });
  model.fallback = { text: "又一次。\n\n".repeat(20) };
  await chat.open("项目周报");
  await askBackend(page, "changeSchedule", { params: { id }, body: { trigger: { type: "interval", ms: 1000 } } });
  await chat.replies.filter({ hasText: "按时完成。" }).waitFor();
  seen.resolve();
  await expect.poll(() => model.requests.length).toBeGreaterThan(8);
  // The task's page lists only the latest runs, of which the first one must still be one.
  await askBackend(page, "changeSchedule", { params: { id }, body: { trigger: { type: "interval", ms: 3_600_000 } } });

  await openSchedules(chat);
  await card.getByRole("switch").click();
  await card.getByText("已暂停").waitFor();
  // The thread opens at the run that was clicked, and not at its end.
  await button(chat, "项目周报").click();
  await page.getByRole("region", { name: "最近执行" }).getByRole("link", { name: "查看结果" }).last().click();
  await chat.replies.filter({ hasText: "本周完成三项。" }).waitFor();

  await openSchedules(chat);
  await card.getByRole("button", { name: "删除" }).click();
  const question = page.getByRole("alertdialog", { name: "确认删除任务" });
  await question.getByText("删除后，该任务将不可恢复。").waitFor();
  await question.getByRole("button", { name: "删除" }).click();
  await page.getByText("还没有定时任务").waitFor();
  // The focus returns to where it was before the dialog.
  await expect.poll(() => button(chat, "任务模板").evaluate((found) => found === document.activeElement)).toBe(true);
});
