import { expect, test } from "vitest";
import { MIB } from "../../shared/index.ts";
import { startChat } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { docx, threadWithFiles } from "./preview-samples.ts";
import { fence } from "./rich-samples.ts";

/** The page must not be blocked for longer than this. Reading these files to their end would take far longer. */
const MAX_BLOCKED_MS = 10_000;

const level = (at: number) => `<g id="l${at}">${`<use href="#l${at - 1}"/>`.repeat(10)}</g>`;
const levels = Array.from({ length: 12 }, (_, at) => level(at + 1)).join("");
const UNFOLDING = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><defs><rect id="l0" width="9" height="9"/>${levels}</defs><use href="#l12"/></svg>`;
const NESTED_LISTS = Array.from({ length: 1200 }, (_, depth) => `${"  ".repeat(depth)}- 一\n`).join("");
const LOG = Array.from({ length: 20_000 }, (_, at) => `12:00:00 [INFO] [w${at}] 完成\n`).join("");

const FILES = {
  "图形.svg": UNFOLDING,
  "括号.md": "[".repeat(600_000),
  "日志.md": LOG,
  "列表.md": NESTED_LISTS,
  "段落.docx": docx("<w:p><w:r><w:t>一</w:t></w:r></w:p>".repeat(1_000_000), {}),
  "空白.docx": docx(" ".repeat(300 * MIB)),
  "嵌套.html": `${"<div>".repeat(100_000)}底`,
};

test("files and answers that take extremely long to render don't block the window, and their text is still shown", async () => {
  const home = testHome();
  const chat = await startChat(home);
  const { page } = chat;
  // The time until an answer is shown isn't limited here, and can be minutes on a busy machine.
  page.page().setDefaultTimeout(180_000);
  await page.evaluate(`{
    let last = performance.now();
    window.longest = 0;
    setInterval(() => {
      const now = performance.now();
      window.longest = Math.max(window.longest, now - last);
      last = now;
    }, 50);
  }`);
  const devTools = await chat.window.context().newCDPSession(page);
  await devTools.send("Performance.enable");
  const computedMs = async () => {
    const { metrics } = await devTools.send("Performance.getMetrics");
    return 1000 * (metrics.find(({ name }) => name === "ThreadTime")?.value ?? Number.POSITIVE_INFINITY);
  };
  let before = 0;
  const held = async (what: string) => {
    const longest = Number(await page.evaluate("{ const held = window.longest; window.longest = 0; held }"));
    const now = await computedMs();
    // On a busy machine, the page also waits for a processor. It can't have blocked itself for longer than it computed.
    expect(Math.min(longest, now - before), what).toBeLessThan(MAX_BLOCKED_MS);
    before = now;
  };
  const { panel, open } = await threadWithFiles(chat, FILES);
  await held("nothing");
  for (const [name, shown] of [
    ["图形.svg", "<svg"],
    ["括号.md", "[[[["],
    ["日志.md", "[INFO]"],
    ["列表.md", "- 一"],
    ["段落.docx", "一"],
    ["空白.docx", "文件过大"],
    ["嵌套.html", "<div>"],
  ] as const) {
    await open(name);
    // A slow machine may give up and show the source instead of the drawing, so this text stands in both.
    await panel.getByText(shown).first().waitFor();
    await held(name);
  }
  for (const [what, text] of [
    ["brackets", "[".repeat(600_000)],
    ["a log", LOG],
    ["lists", NESTED_LISTS],
    ["drawings", `${fence("svg", UNFOLDING)}\n\n![图](data:image/svg+xml,${encodeURIComponent(UNFOLDING)})`],
  ]) {
    await chat.ask("看看", { text: `${text}` });
    await held(`${what}, as an answer`);
  }
  await chat.reload();
  await chat.replies.last().waitFor();
  await chat.ask("还在吗", { text: "在" });
  await chat.replies.getByText("在", { exact: true }).waitFor();
});
