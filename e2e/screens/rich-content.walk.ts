import { BLOCKS, CHOICE, DRAWINGS, FORM, PROSE } from "../conversation/rich-samples.ts";
import { changeSetting, resizeWindow, startChat } from "../driver/index.ts";
import type { Walk } from "./camera.ts";

export const walk: Walk = async (home, camera) => {
  const screen = await startChat(home);
  const { window, page, editor, model } = screen;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  async function answer(question: string, text: string, lastToCome: string) {
    await screen.ask(question, { text });
    await page.locator(lastToCome).waitFor();
  }

  await editor.click();
  await window.keyboard.insertText("请 @");
  await page.getByRole("listbox").waitFor();
  await camera.take(screen, "mentions");
  await window.keyboard.press("Enter");
  await page.getByRole("button", { name: "专家：" }).click();
  await camera.take(screen, "agents");
  await window.keyboard.press("Escape");
  await button("模型：small").click();
  await camera.take(screen, "models");
  await window.keyboard.press("Escape");

  await answer("总结第三季度的经营情况", PROSE, ".katex-display");
  await camera.take(screen, "prose");
  await answer("画出来看看", DRAWINGS, "iframe[title=示意图]");
  await page.locator("[data-echarts-block] canvas").waitFor();
  await camera.take(screen, "drawings");
  await resizeWindow(window, 1440, 1500);
  await answer("把材料整理一下", `${BLOCKS}\n\n${CHOICE}`, "input[type=radio] >> nth=0");
  await page.getByRole("tab", { name: "并排" }).click();
  await page.getByRole("radio", { name: "演示文稿" }).check();
  await camera.take(screen, "blocks");
  await button("Enlarge 封面一").click();
  await camera.take(screen, "picture");
  await window.keyboard.press("Escape");
  await resizeWindow(window, 1440, 900);

  await answer("帮我申请出差", `请填写下表。\n\n${FORM}`, ".a2ui-surface");
  await page.getByRole("button", { name: "目的地" }).click();
  await button("上海").click();
  await camera.take(screen, "form-choices");
  await window.keyboard.press("Escape");
  await page.getByRole("button", { name: "出发时间" }).click();
  await camera.take(screen, "form-date");
  await window.keyboard.press("Escape");

  model.script({ text: "正在整理，请稍候。", hold: true });
  await screen.send("再写一份会议纪要");
  await button("停止").waitFor();
  await screen.send("顺便把待办事项列成表格");
  await page.getByText("1 条消息排队中").waitFor();
  await screen.send("最后翻译成英文");
  await page.getByText("2 条消息排队中").waitFor();
  await window.keyboard.insertText("参考 /");
  await page.getByRole("listbox").waitFor();
  await camera.take(screen, "paths");
  await window.keyboard.press("Escape");
  await changeSetting(page, "主题", "深色");
  await resizeWindow(window, 800, 640);
  await camera.take(screen, "queue-dark-small");
  await resizeWindow(window, 1440, 3000);
  await page.locator("iframe[title=示意图]").waitFor();
  await camera.take(screen, "all-dark");
};
