/**
 * The first tour, an edition's agreements and event, the export of an answer, and a model that is used by an expert.
 */
import { askBackend } from "../conversation/behind-the-page.ts";
import { PROSE } from "../conversation/rich-samples.ts";
import { answerPolicy, changeSetting, pickFromUserMenu, resizeWindow, startChat } from "../driver/index.ts";
import type { Walk } from "./camera.ts";

export const walk: Walk = async (home, camera) => {
  const chat = await startChat(home);
  const { page, window } = chat;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  await camera.take(chat, "home");
  await button("快速了解").click();
  await camera.take(chat, "tour-1");
  await button("下一步").click();
  await camera.take(chat, "tour-2");
  await page.evaluate('document.documentElement.dataset.uiTheme = "dark"');
  await camera.take(chat, "tour-dark");
  await page.evaluate('document.documentElement.dataset.uiTheme = "business"');
  await window.keyboard.press("Escape");

  await chat.ask("总结第三季度的经营情况", { text: PROSE });
  await chat.replies.getByRole("button", { name: "导出", exact: true }).click();
  await page.getByRole("menuitem", { name: "导出为 PDF" }).waitFor();
  await camera.take(chat, "export");
  await window.keyboard.press("Escape");

  const [model] = (await askBackend(page, "listModels", {})).models;
  const expert = { displayName: "财务顾问", defaultModel: "small", accountRef: model?.accountRef ?? "" };
  await askBackend(page, "createExpert", { body: expert });
  const agreements = [
    { title: "用户协议", url: "https://example.com/terms" },
    { title: "隐私政策", url: "https://example.com/privacy" },
    { title: "儿童隐私声明" },
  ];
  const promotion = { url: "https://example.com/event", fromVersion: "0", belowVersion: "9" };
  await answerPolicy(window, { features: ["cloudAccount"], agreements, promotion });
  await chat.reload();
  await pickFromUserMenu(page, "退出登录");
  await button("同意并进入").waitFor();
  await camera.take(chat, "agreements");
  await button("同意并进入").click();
  await page.getByText("Skill创新赛火热进行中").waitFor();
  await camera.take(chat, "event");
  await changeSetting(page, "主题", "深色");
  await resizeWindow(window, 800, 640);
  await camera.take(chat, "event-dark-small");
  await resizeWindow(window, 1440, 900);

  await pickFromUserMenu(page, "模型管理");
  await page.getByRole("row", { name: "small" }).getByRole("button", { name: "编辑" }).click();
  await page.getByLabel("模型名称").fill("large");
  chat.model.script({ text: "好" });
  await button("保存").click();
  await button("继续更新").waitFor();
  await camera.take(chat, "conflict");
};
