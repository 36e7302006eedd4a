/**
 * Web pages that agents create: beside their conversation, in the three views of their list, and in a page of their
 * own.
 */
import { type Chat, openMorePage, panelOf, pickFromMenu, resizeWindow, startChat } from "../driver/index.ts";
import { bySettings, type Walk } from "./camera.ts";
import { SITES } from "./site-samples.ts";

async function make(chat: Chat, name: string, html: string): Promise<void> {
  const { model } = chat;
  await chat.ask(
    `做一个网页：${name}`,
    { toolCalls: [{ name: "create_site", input: {} }] },
    { text: "我先想好结构。" },
  );
  const told = model.requests.at(-1)?.toolOutputs.at(-1) ?? "";
  const [, siteId = ""] = /siteId (\S+)/.exec(told) ?? [];
  const [, folder = ""] = /write_file to (.+)/.exec(told) ?? [];
  await chat.ask(
    "可以，开始吧",
    { toolCalls: [{ name: "write_file", input: { path: `${folder}/index.html`, content: html } }] },
    { toolCalls: [{ name: "release_site", input: { siteId, name } }] },
    { text: `「${name}」做好了，打开就能用。数据保存在本机。` },
  );
}

export const walk: Walk = async (home, camera) => {
  const chat = await startChat(home);
  const { page, window } = chat;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const takeMain = (name: string) => camera.takeMain(chat, name, bySettings);
  const openList = () => openMorePage(page, "我的网页");

  await openList();
  await page.getByText("暂无数据").waitFor();
  await takeMain("none");
  await button("通过对话创建").click();
  await chat.editor.waitFor();
  await camera.take(chat, "begin");
  await chat.editor.fill("");

  for (const [name, html] of SITES) {
    await make(chat, name, html);
    if (name !== SITES[0]?.[0]) continue;
    await panelOf(page).frameLocator("iframe").getByText("打印纸").waitFor();
    await takeMain("thread");
  }

  await openList();
  await page
    .getByRole("img", { name: /网页封面$/ })
    .nth(SITES.length - 1)
    .waitFor();
  await page.getByRole("listitem").filter({ hasText: "销售看板" }).getByRole("button", { name: "收藏" }).click();
  await button("取消收藏").waitFor();
  await takeMain("cards");
  await page.getByRole("list", { name: "我的网页" }).getByRole("button", { name: "更多操作" }).first().click();
  await camera.take(chat, "menu");
  await pickFromMenu(page, "重命名");
  await camera.take(chat, "rename");
  await window.keyboard.press("Escape");
  await page.getByRole("tab", { name: "平铺" }).click();
  await camera.take(chat, "tiles");
  await page.getByRole("tab", { name: "列表" }).click();
  await takeMain("list");
  await button("批量管理").click();
  await page.getByRole("checkbox").nth(1).click();
  await camera.take(chat, "batch");
  await button("删除").click();
  await page.getByRole("alertdialog").waitFor();
  await camera.take(chat, "delete");
  await window.keyboard.press("Escape");
  await button("退出批量管理").click();
  // Pages that were open beside conversations still exist, but are hidden.
  const shownSite = page.locator("iframe").filter({ visible: true }).last().contentFrame();
  await page.getByRole("row", { name: /年会/ }).click();
  await shownSite.getByText("年度回顾").waitFor();
  await camera.take(chat, "list-preview");
  await page.getByRole("tab", { name: "卡片" }).click();
  await takeMain("preview");
  await button("全屏预览").click();
  await shownSite.getByText("年度回顾").waitFor();
  await camera.take(chat, "alone");
  await resizeWindow(window, 800, 640);
  await camera.take(chat, "alone-small");
};
