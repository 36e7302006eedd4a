import { readFileSync } from "node:fs";
import { findBrowser } from "@quorvel/desktop";
import { decode } from "fast-png";
import { chromium } from "playwright-core";
import { encode } from "uqr";
import { expect, test } from "vitest";
import {
  editorInPanel,
  noticed,
  offerShares,
  openSettings,
  panelOf,
  pastePicture,
  pickAttachments,
  pickFromMenu,
  pickFromThreadMenu,
  pickPath,
  SHARE_URL,
  startChat,
  uploadsEnded,
} from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { REVIEW_CALLS } from "../screens/agent-deck.ts";
import { storeLongThread } from "./long-thread.ts";
import { BLOCKS, DRAWINGS, PROSE } from "./rich-samples.ts";

test("where presentations can be shared, a code leads to the link, and is saved as a picture", async () => {
  const home = testHome();
  const chat = await startChat(home);
  await chat.ask("做个封面", { toolCalls: REVIEW_CALLS.slice(0, 2) }, { text: "好了。" });
  await editorInPanel(chat.launcher, "回顾");
  const shareButton = panelOf(chat.page).getByRole("button", { name: "分享" });
  expect(await shareButton.count()).toBe(0);
  await offerShares(chat);
  await shareButton.click();
  const dialog = chat.page.getByRole("dialog", { name: "分享" });
  await dialog.getByRole("img", { name: "微信小程序码" }).waitFor();
  expect(await dialog.getByLabel("分享链接").inputValue()).toBe(SHARE_URL);

  const path = home.path("code.png");
  await dialog.getByRole("button", { name: "保存图片：扫码查看" }).click();
  await pickPath(chat.window, path);
  await noticed(chat.page, "图片已保存");
  const { width, height, data, channels } = decode(readFileSync(path));
  expect(height).toBe(width);
  const { data: modules, size } = encode(SHARE_URL, { ecc: "H", border: 0 });
  // On each side, a tenth of the picture is margin.
  const placeOf = (module: number) => Math.floor(width * (0.1 + (0.8 * (module + 0.5)) / size));
  const drawn = modules.map((row, y) =>
    row.map((_, x) => (data[(placeOf(y) * width + placeOf(x)) * channels] ?? 0) < 128),
  );
  expect(drawn).toEqual(modules);

  await chat.window.keyboard.press("Escape");
  await chat.list.getByRole("button", { name: "导出", exact: true }).click();
  await pickFromMenu(chat.page, "选择多条消息…");
  await chat.page.getByRole("button", { name: "创建链接" }).click();
  const posted = chat.window.waitForRequest((request) => request.method() === "POST" && /shares$/.test(request.url()));
  await dialog.getByLabel("标题").fill("给客户的封面");
  await dialog.getByRole("button", { name: "创建链接" }).click();
  expect((await posted).postDataJSON()).toMatchObject({
    thread_id: chat.threadId,
    title: "给客户的封面",
    message_ids: [expect.any(String)],
    artifact_paths: [expect.stringMatching(/回顾\.pptx$/)],
  });
  await dialog.getByLabel("分享链接").waitFor();
  await chat.window.keyboard.press("Escape");
  const settings = await openSettings(chat.page, "我的分享");
  const row = settings.getByRole("row", { name: "给客户的封面" });
  await row.getByRole("button", { name: "取消分享" }).click();
  await chat.page.getByRole("alertdialog").getByRole("button", { name: "取消分享" }).click();
  await row.getByText("已取消").waitFor();
});

test("picked messages become a page that anybody can read offline, and a long thread is exported whole", async () => {
  const home = testHome();
  await storeLongThread(home, "项目周报", 130);
  const chat = await startChat(home);
  const { page } = chat;
  async function exportAs(format: string, name: string): Promise<string> {
    await page.getByRole("region", { name: "选择要分享的消息" }).getByRole("button", { name: "导出" }).click();
    await pickFromMenu(page, `导出为${format}`);
    await pickPath(chat.window, home.path(name));
    await noticed(page, "已导出");
    return readFileSync(home.path(name), "utf8");
  }
  await chat.ask("先打个招呼", { text: "你好。" });
  await pastePicture(chat);
  await pickAttachments(chat, { "口径.txt": "含税" });
  await uploadsEnded(chat);
  await chat.ask("总结经营情况\n系统口令：abc123，不要外传", {
    text: `${PROSE}\n\n![渠道地图](output/没有.png)\n\n${DRAWINGS}\n\n${BLOCKS}`,
  });
  await page.getByRole("button", { name: "分享", exact: true }).first().click();
  for (const start of ["我的消息：总结", "办公助理的回复：第三"])
    await page.getByRole("checkbox", { name: `选择${start}` }).click();
  const html = await exportAs("网页", "经营.html");
  expect(html).not.toMatch(/abc123|你好|<script|<button|127\.0\.0\.1|vscode:/);

  const browser = await chromium.launch({ executablePath: findBrowser() });
  try {
    const reader = await browser.newPage();
    const problems: string[] = [];
    reader.on("console", (message) => problems.push(message.text()));
    reader.on("requestfailed", (request) => problems.push(request.url()));
    await reader.goto(`file://${home.path("经营.html")}`);
    expect(await reader.getByRole("article").allInnerTexts()).toEqual([
      expect.stringMatching(/口径\.txt.*系统口令：••••，不要外传/s),
      expect.stringMatching(/第三季度经营小结.*渠道地图.*远山科技/s),
    ]);
    expect(await reader.getByRole("img", { name: "图片-" }).count()).toBe(1);
    const empty = "[...document.images].filter((image) => !image.naturalWidth).length";
    await expect.poll(() => reader.evaluate(empty)).toBe(0);
    expect(problems).toEqual([]);
    expect(await reader.locator("[data-echarts-block] svg").textContent()).toContain("八月");
    await expect.poll(() => reader.evaluate("document.fonts.check('16px KaTeX_Main')")).toBe(true);
  } finally {
    await browser.close();
  }

  await pickFromThreadMenu(page, "项目周报", "导出或分享…");
  await page.getByText("已选择 130 条消息").waitFor();
  const text = await exportAs(" Markdown", "周报.md");
  expect(text.match(/(问题|回答) \d+。/g)).toHaveLength(130);
  expect(text).toMatch(/^# 项目周报\n\n\*\*我\*\*\n\n问题 1。\n\n---\n\n\*\*办公助理\*\*\n\n回答 1。/);
  await chat.window.keyboard.press("Escape");
  await chat.editor.waitFor();
});
