import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import {
  noticed,
  offerChannels,
  offerFeatures,
  offerMemory,
  openMorePage,
  openSettings,
  pickFromMenu,
  pickPath,
  sidebarOf,
  startChat,
  startLauncher,
} from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

test("messaging platforms are connected with their keys or by a scan, where the edition has them", async () => {
  const { page, window } = await startLauncher(testHome());
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const card = (name: string) => page.getByRole("listitem").filter({ has: page.getByText(name, { exact: true }) });
  await sidebarOf(page).getByRole("button", { name: "更多", exact: true }).click();
  await page.getByRole("menuitem", { name: "专家" }).waitFor();
  expect(await page.getByRole("menuitem", { name: "渠道" }).count()).toBe(0);
  const cloud = await offerChannels(window);
  await page.goto(page.url());
  await openMorePage(page, "渠道");

  await card("飞书").getByRole("button", { name: "连接" }).click();
  await button("保存并连接").click();
  await page.getByText("请填写此项").waitFor();
  await page.getByLabel("App ID").fill(" cli_a1b2 ");
  await page.getByLabel("App Secret").fill("s3cret");
  await button("保存并连接").click();
  await card("飞书").getByText("已连接").waitFor();
  expect(cloud.values).toEqual([{ APP_ID: "cli_a1b2", APP_SECRET: "s3cret" }]);
  await card("飞书").getByRole("button", { name: "断开" }).click();
  await page.getByRole("alertdialog").getByRole("button", { name: "断开" }).click();
  await card("飞书").getByText("未连接").waitFor();

  await card("企业微信").getByRole("button", { name: "连接" }).click();
  await button("生成二维码").click();
  await page.getByRole("img", { name: "企业微信授权二维码" }).waitFor();
  cloud.scan = "authorized";
  await page.getByRole("strong").getByText("企业微信已连接").waitFor();
  await button("解绑").click();
  await page.getByRole("tab", { name: "手动配置" }).click();
  await page.getByLabel("Bot ID").fill("aib-7");
  await page.getByLabel("Secret", { exact: true }).fill("s3cret");
  await button("连接").last().click();
  await page.getByText("机器人已连接").waitFor();
});

test("updating the memory ends with a notice, and exported answers are marked as made by AI if that is set", async () => {
  const home = testHome();
  const chat = await startChat(home);
  const { page, window } = chat;
  await chat.ask("写一句问候", { text: "各位同事，早上好。" });
  const memory = await offerMemory(window, ["每周一提交周报"]);
  await chat.reload();
  const settings = await openSettings(page, "记忆库");
  await settings.getByRole("button", { name: "更新记忆" }).click();
  await settings.getByText("正在从最近的对话中更新记忆…").waitFor();
  memory.status = "idle";
  await noticed(page, "记忆更新成功");
  await settings.getByRole("button", { name: "删除这条记忆" }).click();
  await settings.getByText("还没有记忆").waitFor();

  await settings.getByRole("tab", { name: "隐私" }).click();
  const mark = settings.getByRole("switch", { name: "AI 生成标识" });
  await mark.click();
  await expect.poll(() => mark.getAttribute("aria-checked")).toBe("true");
  await settings.getByRole("button", { name: "关闭" }).click();
  await page.getByRole("button", { name: "分享", exact: true }).first().click();
  await page.getByRole("checkbox", { name: "全选" }).click();
  await page.getByRole("region", { name: "选择要分享的消息" }).getByRole("button", { name: "导出" }).click();
  await pickFromMenu(page, "导出为 Markdown");
  await pickPath(window, home.path("问候.md"));
  await noticed(page, "已导出");
  expect(readFileSync(home.path("问候.md"), "utf8").match(/内容由 AI 生成/g)).toHaveLength(1);
});

test("tools that read the text in pictures are switched on and off, where the edition has them", async () => {
  const { page, window } = await startLauncher(testHome());
  const toolStatus: Record<string, boolean> = {};
  const asked: string[] = [];
  await offerFeatures(window, "textRecognition");
  await window.route(/\/api\/ocr\/tools/, (route) => {
    const what = new URL(route.request().url()).pathname.split("/").at(4);
    if (!what) return route.fulfill({ json: { toolStatus } });
    const { toolIds } = route.request().postDataJSON();
    asked.push(`${what} ${toolIds}`);
    for (const id of toolIds) toolStatus[id] = what === "open";
    return route.fulfill({ json: { ok: true } });
  });
  await page.goto(page.url());
  const settings = await openSettings(page);
  const tool = (name: string, checked: boolean) => settings.getByRole("switch", { name, checked, disabled: false });
  await tool("智能文档解析", false).waitFor();
  // Meanwhile, the person switches this one on in another place.
  toolStatus["smart-document-recognizer"] = true;
  await tool("通用文字识别", false).click();
  await tool("通用文字识别", true).waitFor();
  await tool("智能文档解析", true).click();
  await tool("智能文档解析", false).waitFor();
  expect(asked).toEqual(["open general-text", "close smart-document-recognizer"]);
});
