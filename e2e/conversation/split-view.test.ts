import { expect, test } from "vitest";
import { pickFromMenu, startChat, threadListOf } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { startThread } from "./behind-the-page.ts";

test("two threads are shown side by side, and the thread list opens a thread in the half that has the focus", async () => {
  const chat = await startChat(testHome());
  const { window, page, model } = chat;
  model.fallback = ({ userTexts }) => ({ text: `答：${userTexts.at(-1)}` });
  for (const title of ["预算", "招聘", "合同"]) await startThread(page, title, `${title}怎么样？`);
  const titles = () => page.getByRole("heading", { level: 1 }).allTextContents();
  const shows = (...wanted: string[]) => expect.poll(titles).toEqual(wanted);

  await chat.open("预算");
  await threadListOf(page).getByRole("link", { name: "招聘" }).click({ button: "right" });
  await pickFromMenu(page, "在旁边打开");
  await shows("预算", "招聘");
  await page.getByText("答：招聘怎么样？").waitFor();
  const editors = page.locator("main [contenteditable][aria-label=消息]");
  await editors.first().click();
  await expect.poll(() => page.url()).toContain("/thread/");
  await window.keyboard.insertText("再省一点");
  await window.keyboard.press("Enter");
  await page.getByText("答：再省一点").waitFor();

  await threadListOf(page).getByRole("link", { name: "合同" }).click();
  await shows("合同", "招聘");
  await window.keyboard.press("ControlOrMeta+2");
  // After a thread was selected, its composer has the focus.
  await expect.poll(() => editors.last().evaluate((editor) => editor.matches(":focus"))).toBe(true);
  await threadListOf(page).getByRole("link", { name: "预算" }).click();
  await shows("合同", "预算");
  await page.getByRole("button", { name: "从分屏中移除" }).first().click();
  await shows("预算");
  await window.keyboard.press("ControlOrMeta+\\");
  await expect.poll(async () => (await titles()).length).toBe(2);
  await window.keyboard.press("ControlOrMeta+\\");
  await shows("预算");
});
