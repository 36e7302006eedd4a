import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import type { ScriptedCall } from "../../ai-core/testing/index.ts";
import { textBox } from "../../pptx-runtime/mcp/testing/decks.ts";
import { unzipParts } from "../../pptx-runtime/testing/index.ts";
import { outlinePages } from "../../shared/conversation/index.ts";
import { type Chat, compose, editorInPanel, panelOf, panelTab, startChat } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { askBackend } from "./behind-the-page.ts";

const OUTLINE = "# 年报\n### P1: 封面\n- 日期\n### P2: 增长\n- 六成来自续约\n### P3: 附录\n### P4: 计划";
const PROPOSAL = { toolCalls: [{ name: "propose_outline", input: { outline: OUTLINE } }] };

const titleOf = ({ page }: Chat, n: number) => panelOf(page).getByRole("textbox", { name: `第 ${n} 页的标题` });
const press = ({ page }: Chat, name: string) => panelOf(page).getByRole("button", { name, exact: true }).click();

/** The tool calls of a model that makes the presentation exactly as in the outline. */
function deckFrom(answer = ""): ScriptedCall[] {
  const [cover = "", ...others] = outlinePages(answer).map(({ title }) => title);
  return [
    { name: "open_pptx", input: { workingPath: "output/年报.pptx", createIfMissing: true } },
    { name: "apply_ops", input: { ops: [{ ...textBox(cover), target: { slide: 0 } }], unit: "px" } },
    ...others.map((title) => ({ name: "append_slide", input: { ops: [textBox(title)], unit: "px" } })),
  ];
}

function pagesOf(path: string): string[] {
  const parts = unzipParts(readFileSync(path));
  const slides = [...parts.keys()].filter((name) => /^ppt\/slides\/slide\d+\.xml$/.test(name)).sort();
  return slides.map((name) => /<a:t>([^<]*)/.exec(Buffer.from(parts.get(name) ?? []).toString())?.[1] ?? "");
}

test("the deck is made from the outline as the person has changed it, with an input method and by keyboard", async () => {
  const chat = await startChat(testHome());
  chat.model.script(PROPOSAL, ({ toolOutputs }) => ({ toolCalls: deckFrom(toolOutputs.at(-1)) }), { text: "做好了。" });
  await chat.send("做一份年报");
  await titleOf(chat, 2).selectText();
  await compose(chat.window, ["shou", "shou ru"], "收入");
  await titleOf(chat, 2).press("Enter");
  await titleOf(chat, 3).press("Alt+ArrowDown");
  await expect.poll(() => titleOf(chat, 4).evaluate((field) => field === document.activeElement)).toBe(true);
  await chat.reload();
  expect(await titleOf(chat, 4).inputValue()).toBe("附录");
  const undo = chat.page.getByRole("button", { name: "撤销", exact: true });
  for (const step of ["删除第 1 页", "恢复原大纲"]) {
    await press(chat, step);
    await undo.click();
    await undo.waitFor({ state: "detached" });
  }
  await press(chat, "删除第 4 页");
  await titleOf(chat, 1).fill("年报封面");
  await undo.waitFor({ state: "detached" });
  await panelOf(chat.page).getByRole("textbox", { name: "补充要求" }).fill("用蓝色");
  await press(chat, "按此大纲制作");
  await chat.list.getByText("做好了。").waitFor();
  await chat.idle();
  expect(chat.model.requests[1]?.toolOutputs.at(-1)).toMatch(/六成来自续约.*用蓝色/s);
  const editor = await editorInPanel(chat.launcher, "年报.pptx");
  expect(pagesOf(editor.path)).toEqual(["年报封面", "收入", "计划"]);

  await chat.list.getByRole("button", { name: "年报 · 大纲" }).click();
  await panelOf(chat.page).getByRole("heading", { name: "收入" }).waitFor();
  expect(await panelOf(chat.page).getByRole("textbox").count()).toBe(0);
});

test("an outline is accepted with one click, also after the backend was restarted", async () => {
  const chat = await startChat(testHome());
  const card = () => chat.page.getByRole("region", { name: "拟好了大纲" });
  chat.model.script(PROPOSAL, { text: "照做了。" });
  await chat.send("做一份年报");
  await card().getByRole("button", { name: "按此大纲制作" }).click();
  await chat.list.getByText("照做了。").waitFor();
  expect(chat.model.requests[1]?.toolOutputs.at(-1)).toContain("agrees");
  await panelTab(chat.page, "大纲").waitFor({ state: "detached" });

  chat.model.script(PROPOSAL);
  await chat.send("再做一份");
  await titleOf(chat, 1).fill("新封面");
  process.kill(chat.launcher.services.ApiPid, "SIGKILL");
  await card().waitFor({ state: "detached" });
  await chat.list.getByText("服务重启").waitFor();
  chat.model.script({ text: "接着做好了。" });
  await press(chat, "按此大纲制作");
  await chat.list.getByText("接着做好了。").waitFor();
  expect(chat.model.requests.at(-1)?.userTexts.at(-1)).toContain("### P1: 新封面");
  expect(await chat.list.getByText("待确认").count()).toBe(0);
});

test("a vote on a reply is kept, and the complaint is passed to the agent with the next message", async () => {
  const chat = await startChat(testHome());
  await chat.ask("写一份通知", { text: "通知如下。" });
  const vote = (name: string) => chat.replies.first().getByRole("button", { name, exact: true });
  await vote("没有帮助").click();
  await chat.page.getByRole("textbox", { name: "哪里不满意？" }).fill("太短");
  await chat.window.keyboard.press("Enter");
  const votes = () => askBackend(chat.page, "feedbackByThread", { params: { threadId: chat.threadId } });
  await expect.poll(async () => JSON.stringify(await votes())).toContain("太短");
  await chat.ask("再写一份", { text: "第二份如下。" });
  expect(chat.model.requests.at(-1)?.system).toContain("太短");
  await chat.reload();
  await vote("没有帮助").and(chat.page.locator("[aria-pressed=true]")).click();
  await vote("没有帮助").and(chat.page.locator("[aria-pressed=false]")).waitFor();
  await vote("有帮助").click();
  await vote("有帮助").and(chat.page.locator("[aria-pressed=true]")).waitFor();
});
