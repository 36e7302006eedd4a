/** The desktop pet in its different states: the introduction, at work, with a question, and with results. */
import type { JsonObject } from "../../ai-core/index.ts";
import type { DesktopPetInteraction } from "../../shared/desktop/index.ts";
import { openSettings, petOf, startChat, WITH_PET } from "../driver/index.ts";
import type { Walk } from "./camera.ts";

const QUESTIONS: JsonObject[] = [
  {
    header: "读者",
    question: "这份总结主要写给谁看？",
    options: [{ label: "管理层", description: "结论在前，一页以内" }, { label: "销售团队" }],
  },
];
const REPORT = "output/三季度总结.md";
const TASKS = [
  { id: "1", subject: "核对各区域销售数据", status: "completed" },
  { id: "2", subject: "撰写季度总结", status: "in_progress" },
];

export const walk: Walk = async (home, camera) => {
  const chat = await startChat(home, WITH_PET);
  const settings = await openSettings(chat.page);
  const petSwitch = settings.getByRole("switch", { name: "桌面宠物" });
  await petSwitch.scrollIntoViewIfNeeded();
  await camera.take(chat, "setting");
  await petSwitch.click();
  const pet = await petOf(chat.launcher);
  const doing = (activity: string) => pet.page.locator(`svg[data-activity=${activity}]`).waitFor();
  await doing("intro");
  await pet.window.waitForTimeout(1500);
  await camera.take(pet, "gift");
  await pet.window.waitForTimeout(3500);
  await camera.take(pet, "greeting");
  await doing("standing");
  await camera.take(pet, "standing");
  await pet.page.locator("svg").first().click({ button: "right" });
  await pet.page.getByRole("menu").waitFor();
  await camera.take(pet, "menu");
  await pet.window.keyboard.press("Escape");
  await settings.getByRole("button", { name: "关闭" }).click();

  chat.model.script(
    { toolCalls: [{ name: "update_tasks", input: { tasks: TASKS } }] },
    { toolCalls: [{ name: "ask_user_question", input: { questions: QUESTIONS } }] },
    { toolCalls: [{ name: "write_file", input: { path: REPORT, content: "# 三季度总结" } }] },
    { toolCalls: [{ name: "send_file_to_user", input: { paths: [REPORT] } }] },
    { text: "写好了。" },
  );
  await chat.send("根据销售明细写一份三季度总结");
  await doing("task-loop");
  await camera.take(pet, "at-work");
  await pet.page.getByRole("button", { name: "等待你的回答" }).waitFor();
  await camera.take(pet, "asking");
  await chat.launcher.invoke({ channel: "window.minimize" });
  await pet.page.getByRole("radio", { name: "管理层" }).check();
  await camera.take(pet, "question");
  await pet.page.getByRole("button", { name: "提交" }).click();
  await pet.page.getByRole("button", { name: /打开会话/ }).waitFor();
  await pet.window.waitForTimeout(3000);
  await camera.take(pet, "result");

  const file = {
    name: "上半年各区域销售明细与客户回访记录汇总（终稿）.xlsx",
    path: "/work/a.xlsx",
    kind: "xlsx",
  } as const;
  const results = [
    { threadId: "a", title: "整理上半年的销售明细和客户回访记录，并按区域汇总", status: "completed", files: [file] },
    { threadId: "b", title: "给新员工的入职手册", status: "error" },
    { threadId: "c", title: "竞品报价对比", status: "completed" },
  ] as const;
  await chat.launcher.invoke({
    channel: "pet.publishTaskPopup",
    payload: results.map((result) => ({ ...result, files: "files" in result ? [...result.files] : undefined })),
  });
  const more = pet.page.getByRole("button", { name: "展开任务列表" });
  await more.waitFor();
  await camera.take(pet, "results");
  await more.click({ position: { x: 300, y: 30 } });
  await pet.page.getByText("任务执行（3）").waitFor();
  await pet.window.waitForTimeout(500);
  await camera.take(pet, "all-results");

  const asked = { requestId: "r", threadId: "a", createdAt: 1, agent: "办公助理" };
  const publish = (interaction: DesktopPetInteraction) =>
    chat.launcher.invoke({ channel: "pet.publishInteraction", payload: { title: results[0].title, interaction } });
  const [action, reason, context] = ["写入文件", "保存汇总表", "/home/li/文档/销售/上半年汇总.xlsx"];
  await publish({ kind: "authorization", ...asked, action, reason, context });
  await pet.page.getByRole("button", { name: "允许一次" }).waitFor();
  await pet.window.waitForTimeout(500);
  await camera.take(pet, "authorization");
  await publish({ kind: "elsewhere", ...asked, question: "大纲已拟好，是否按此制作？" });
  await pet.page.getByRole("button", { name: "打开会话查看" }).waitFor();
  await pet.window.waitForTimeout(500);
  await camera.take(pet, "outline");
};
