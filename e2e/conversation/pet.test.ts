/** The desktop pet shows what happens in the program while the main window is hidden. */
import { expect, test } from "vitest";
import { openSettings, petOf, pointAt, startChat, WITH_PET } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

const question = { header: "读者", question: "写给谁看？", options: [{ label: "管理层" }, { label: "销售团队" }] };
const report = "output/季度报告.md";

test("an agent's question can be answered at the desktop pet, which also opens the thread and its file", async () => {
  const chat = await startChat(testHome(), WITH_PET);
  const { page, launcher, model } = chat;
  const isMinimized = async () => {
    const state = await launcher.invoke({ channel: "window.getState" });
    return state.ok && state.data.isMinimized;
  };
  // The introduction may be over before the test has found the pet's window.
  await chat.window.context().addInitScript(`{
    globalThis.activitiesSeen = [];
    const look = () => activitiesSeen.push(document.querySelector("svg[data-activity]")?.dataset.activity);
    new MutationObserver(look).observe(document, { childList: true, subtree: true, attributeFilter: ["data-activity"] });
  }`);
  const settings = await openSettings(page);
  await settings.getByRole("switch", { name: "桌面宠物" }).click();
  const pet = (await petOf(launcher)).page;
  await expect.poll(() => pet.evaluate("activitiesSeen")).toContain("intro");
  await settings.getByRole("button", { name: "关闭" }).click();

  model.script(
    { toolCalls: [{ name: "ask_user_question", input: { questions: [question] } }] },
    { toolCalls: [{ name: "write_file", input: { path: report, content: "# 季度报告" } }] },
    { toolCalls: [{ name: "send_file_to_user", input: { paths: [report] } }] },
    { text: "写好了" },
  );
  await chat.send("写一份季度报告");
  await page.getByRole("radio", { name: "管理层" }).waitFor();
  expect(await pet.getByRole("radio").count()).toBe(0);

  await launcher.invoke({ channel: "window.minimize" });
  // The pet's window grows with what it has to tell.
  await pointAt(pet.getByRole("radio", { name: "销售团队" }));
  await pet.getByRole("radio", { name: "销售团队" }).check();
  await pet.getByRole("button", { name: "提交" }).click();
  await pet.getByRole("button", { name: "打开会话：写一份季度报告" }).waitFor();
  await pet.getByText(/^Markdown\s*\|\s*\d+B$/).waitFor();
  const file = pet.getByRole("button", { name: /打开文件：\s*季度报告\.md/ });
  await pointAt(file);
  await file.click();
  expect(model.requests.at(1)?.toolOutputs.at(-1)).toContain("销售团队");

  await expect.poll(isMinimized).toBe(false);
  await page.getByRole("heading", { name: "季度报告", exact: true }).waitFor();
  await pet.getByRole("button", { name: /打开会话/ }).waitFor({ state: "hidden" });
});
