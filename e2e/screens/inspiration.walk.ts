/** The gallery below the composer, an example of each kind, and a request that is taken from it. */
import { resizeWindow, sidebarOf, startChat } from "../driver/index.ts";
import { bySettings, type Walk } from "./camera.ts";

export const walk: Walk = async (home, camera) => {
  const chat = await startChat(home);
  const { page, window } = chat;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const cards = page.getByRole("list", { name: "灵感案例" });
  await cards.getByRole("heading").first().waitFor();
  await camera.takeMain(chat, "home", bySettings);
  await cards.getByRole("heading").last().scrollIntoViewIfNeeded();
  await button("预览销售业绩看板").hover();
  await camera.take(chat, "home-cards");

  await sidebarOf(page).getByRole("link", { name: "灵感案例", exact: true }).click();
  await page.getByRole("heading", { name: "年终述职报告" }).waitFor();
  await page.waitForTimeout(500);
  await camera.takeMain(chat, "gallery", bySettings);
  for (const [name, shot] of [
    ["季度经营汇报", "slides"],
    ["销售业绩看板", "workbook"],
    ["竞品分析报告", "document"],
    ["促销活动页", "web-page"],
    ["讲座海报", "picture"],
  ] as const) {
    await button(`预览${name}`).click();
    await page.getByRole("dialog", { name }).waitFor();
    await page.waitForTimeout(1500);
    if (shot === "workbook") await page.getByRole("img", { name: "目标与完成" }).waitFor();
    await camera.take(chat, shot);
    if (shot === "slides") {
      await resizeWindow(window, 800, 640);
      await camera.take(chat, "slides-small");
      await resizeWindow(window, 1440, 900);
    }
    await button("关闭").last().click();
  }
  await page.getByRole("textbox", { name: "搜索案例" }).fill("没有的东西");
  await page.getByText("没有匹配的案例").waitFor();
  await camera.take(chat, "nothing");
  await button("清除筛选").click();
  await button("创建同款季度经营汇报").click();
  await page.getByText("已就位").waitFor();
  await camera.take(chat, "applied");
};
