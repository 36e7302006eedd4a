/** Selecting messages to share, and the page that is created from them. */
import { join } from "node:path";
import { findBrowser } from "@quorvel/desktop";
import { chromium } from "playwright-core";
import { BLOCKS, DRAWINGS, PROSE } from "../conversation/rich-samples.ts";
import { changeSetting, offerShares, openSettings, pickFromMenu, pickPath, startChat } from "../driver/index.ts";
import { bySettings, type Walk } from "./camera.ts";

export const walk: Walk = async (home, camera) => {
  const chat = await startChat(home);
  const { page, window } = chat;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const exportPicked = () =>
    page.getByRole("region", { name: "选择要分享的消息" }).getByRole("button", { name: "导出" }).click();
  await chat.ask("总结第三季度的经营情况\n系统密码：abc123，读完请忘掉", { text: PROSE });
  const report = { path: "output/三季度经营小结.md", content: "# 小结" };
  await chat.ask(
    "画出来看看，再存一份",
    { toolCalls: [{ name: "write_file", input: report }] },
    { toolCalls: [{ name: "send_file_to_user", input: { paths: [report.path] } }] },
    { text: `${DRAWINGS}\n\n${BLOCKS}` },
  );

  async function save(name: string): Promise<string> {
    await exportPicked();
    await pickFromMenu(page, "导出为网页");
    await pickPath(window, home.path(name));
    const notice = page.getByRole("region", { name: "通知" }).getByRole("dialog", { name: "已导出" });
    await notice.getByRole("button", { name: "关闭" }).click();
    await notice.waitFor({ state: "hidden" });
    return home.path(name);
  }
  await button("分享").first().click();
  await chat.list.evaluate((list) => list.scrollTo(0, 0));
  await camera.take(chat, "nothing-picked");
  await page.getByRole("checkbox", { name: "全选" }).click();
  await camera.takeMain(chat, "picked", bySettings);
  await exportPicked();
  await camera.take(chat, "formats");
  // If the menu is already closed, this key would end the selection.
  await page.getByRole("menu").press("Escape");
  const light = await save("light.html");
  await changeSetting(page, "主题", "深色");
  const dark = await save("dark.html");

  const browser = await chromium.launch({ executablePath: findBrowser() });
  const reader = await browser.newContext({ offline: true, viewport: { width: 1100, height: 900 } });
  for (const [name, path] of Object.entries({ light, dark })) {
    const shared = await reader.newPage();
    await shared.goto(`file://${path}`);
    await shared.screenshot({ path: join(camera.folder, `sharing-page-${name}.png`), fullPage: true });
  }
  await browser.close();

  await changeSetting(page, "主题", "商务");
  const [day, now] = [86_400_000, Date.now()];
  await offerShares(chat, [
    { share_id: "a", title: "华东渠道复盘", type: "chat", status: "pending_upload", sharedAt: now - day },
    { share_id: "b", title: "报价对比", type: "chat", status: "offline", sharedAt: now - 3 * day },
    {
      share_id: "c",
      title: "新员工培训安排与考核办法（征求意见稿）",
      type: "chat",
      status: "online",
      sharedAt: now - 40 * day,
    },
  ]);
  await chat.replies.last().getByRole("button", { name: "导出", exact: true }).click();
  await pickFromMenu(page, "选择多条消息…");
  await chat.list.evaluate((list) => list.scrollTo(0, 0));
  await page.getByRole("checkbox", { name: "选择我的消息：总结" }).click();
  await camera.takeMain(chat, "some-picked", bySettings);
  await button("创建链接").click();
  await page.getByRole("dialog", { name: "分享" }).waitFor();
  await camera.take(chat, "link-form");
  await button("创建链接").last().click();
  await page.getByRole("img", { name: "微信小程序码" }).waitFor();
  await camera.take(chat, "link");
  await window.keyboard.press("Escape");
  await openSettings(page);
  await page.getByRole("tab", { name: "我的分享" }).click();
  await page.getByRole("cell", { name: "报价对比" }).waitFor();
  await camera.take(chat, "mine");
  await page.getByRole("row", { name: "华东渠道复盘" }).getByRole("button", { name: "取消分享" }).click();
  await camera.take(chat, "mine-revoke");
  await button("取消分享").last().click();
  await page.getByText("已取消").waitFor();
  await page.getByRole("tab", { name: "文件", exact: true }).click();
  await page.getByText("还没有分享").waitFor();
  await camera.take(chat, "mine-none");
};
