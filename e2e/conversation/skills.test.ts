import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { type Chat, openMorePage, startChat } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { askBackend } from "./behind-the-page.ts";

const document = (rule: string) => `---\nname: 周报\ndescription: 写周报时使用\n---\n${rule}`;

/** Drops a file or folder on an element, as the system does. */
async function dropOn({ window }: Chat, target: Locator, path: string): Promise<void> {
  const box = await target.boundingBox();
  if (!box) throw new Error("The target is out of sight");
  const session = await window.context().newCDPSession(window);
  const drag = { x: box.x + 8, y: box.y + 8, data: { items: [], files: [path], dragOperationsMask: 1 } };
  for (const type of ["dragEnter", "dragOver", "drop"] as const)
    await session.send("Input.dispatchDragEvent", { type, ...drag });
  await session.detach();
}

test("a skill that a person adds guides the answer to a message that names it", async () => {
  const home = testHome();
  const chat = await startChat(home);
  const { page, window, model } = chat;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const openSkills = () => openMorePage(page, "扩展中心");
  await openSkills();
  await button("添加技能").click();
  home.write("weekly/SKILL.md", document("数字写在最前面。"));
  home.write("weekly/docs/范例.md", "8 月销售额 1,520 万");
  await page.locator("input[webkitdirectory]").setInputFiles(home.path("weekly"));
  await expect.poll(() => page.getByRole("textbox", { name: "技能名称" }).inputValue()).toBe("周报");
  await button("添加").click();
  const card = page.getByRole("listitem").filter({ has: page.getByRole("link", { name: "周报", exact: true }) });
  await card.getByRole("button", { name: "使用" }).click();

  await chat.editor.click();
  await window.keyboard.press("End");
  await window.keyboard.insertText("写本周的");
  model.script(
    { toolCalls: [{ name: "read_skill", input: { name: "周报", path: "docs/范例.md" } }] },
    { text: "写好了。" },
  );
  await window.keyboard.press("Enter");
  await chat.replies.filter({ hasText: "写好了。" }).waitFor();
  await chat.idle();
  expect(model.requests[0]?.system).toContain("- 周报: 写周报时使用");
  expect(model.requests[0]?.userTexts.at(-1)).toMatch(/写本周的.*数字写在最前面。/s);
  expect(model.requests[1]?.toolOutputs.at(-1)).toContain("1,520 万");

  // When a skill of the same name exists, the person first goes back to rename theirs, and then replaces the existing
  // one.
  await openSkills();
  await button("添加技能").click();
  home.write("新版/SKILL.md", document("先写风险。"));
  await dropOn(chat, page.getByText("拖到这里"), home.path("新版"));
  await button("新版/SKILL.md").click();
  await page.getByRole("dialog", { name: "新版/SKILL.md" }).getByText("先写风险。").waitFor();
  await window.keyboard.press("Escape");
  await button("添加").click();
  await button("取消并改名").click();
  await page.getByRole("textbox", { name: "技能名称" }).and(page.locator(":focus")).waitFor();
  await button("添加").click();
  await button("仍然覆盖").click();
  await page.getByRole("link", { name: "周报", exact: true }).click();
  await page.getByRole("article").getByText("先写风险。").waitFor();
  await page.getByRole("switch", { name: "启用" }).click();
  const added = async () => (await askBackend(page, "skills", {})).skills.find(({ name }) => name === "周报");
  await expect.poll(added).toMatchObject({ enabled: false });
  await chat.goHome();
  await chat.ask("你好", { text: "你好。" });
  expect(model.requests.at(-1)?.system).not.toContain("周报");
});

test("a skill that an agent has written is added from its card, with what lies beside it", async () => {
  const chat = await startChat(testHome());
  const { page, model } = chat;
  const write = (path: string, content: string) => ({ name: "write_file", input: { path, content } });
  await chat.ask(
    "把写周报的方法存成技能",
    { toolCalls: [write("output/weekly/SKILL.md", document("先写风险。")), write("output/weekly/范例.md", "8 月")] },
    { toolCalls: [{ name: "send_file_to_user", input: { paths: ["output/weekly/SKILL.md"] } }] },
    { text: "写好了。" },
  );
  await page.getByRole("button", { name: "添加为技能" }).click();
  const dialog = page.getByRole("dialog", { name: "添加技能" });
  await dialog.getByRole("button", { name: "weekly/范例.md" }).waitFor();
  await dialog.getByRole("button", { name: "添加", exact: true }).click();
  await dialog.waitFor({ state: "hidden" });
  await page.getByRole("button", { name: "添加为技能" }).waitFor({ state: "detached" });
  await page.getByRole("list", { name: "生成的文件" }).getByRole("button", { name: "打开", exact: true }).waitFor();
  await chat.editor.click();
  await chat.window.keyboard.insertText("/写周");
  await page.getByRole("option", { name: "周报 写周报时使用" }).waitFor();
  await chat.ask("写本周的周报", { toolCalls: [{ name: "read_skill", input: { name: "周报" } }] }, { text: "好。" });
  expect(model.requests.at(-1)?.toolOutputs.at(-1)).toContain("先写风险。");
});
