import { budgetWorkbook } from "../../renderer/previews/workbook/testing/budget.ts";
import { threadWithFiles } from "../conversation/preview-samples.ts";
import { startChat, workbookInPanel } from "../driver/index.ts";
import { bySettings, type Walk } from "./camera.ts";

const TABS = ["插入", "页面布局", "公式", "数据", "审阅", "视图"];

export const walk: Walk = async (home, camera) => {
  const chat = await startChat(home);
  const { open } = await threadWithFiles(chat, { "预算.xlsx": budgetWorkbook() });
  await open("预算.xlsx");
  const editor = await workbookInPanel(chat, "预算.xlsx");
  await camera.takeMain(chat, "beside", bySettings);
  await chat.page.getByRole("button", { name: "全屏预览" }).click();
  for (const name of TABS) {
    await editor.getByRole("tab", { name }).click();
    await camera.take({ window: chat.window, page: editor }, name);
  }
  await editor.getByRole("tab", { name: "开始" }).click();
  await chat.window.keyboard.press("ControlOrMeta+1");
  await editor.getByRole("dialog").waitFor();
  await camera.take({ window: chat.window, page: editor }, "format-cells");
};
