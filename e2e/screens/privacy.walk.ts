/**
 * The settings for what agents may do and remember, and which data leaves the computer, and those of the cloud account.
 */
import { askBackend } from "../conversation/behind-the-page.ts";
import {
  changeSetting,
  offerMemory,
  openSettings,
  pickFromUserMenu,
  resizeWindow,
  startChat,
} from "../driver/index.ts";
import type { Walk } from "./camera.ts";

const MEMORIES = [
  "负责华东区渠道销售，每周一提交周报",
  "汇报用的演示文稿偏好深蓝配色，每页不超过三个要点",
  "金额默认以万元为单位，保留一位小数",
];

export const walk: Walk = async (home, camera) => {
  const chat = await startChat(home);
  const { page, window } = chat;
  for (const name of ["库存", "工单", "日程"]) {
    await askBackend(page, "createConnector", { body: { name, transport: "stdio", command: "true" } });
  }
  await offerMemory(window, MEMORIES);
  await chat.reload();
  const settings = await openSettings(page, "安全中心");
  const tab = (name: string) => settings.getByRole("tab", { name }).click();
  await settings.getByText("还没有清理记录").waitFor();
  await camera.take(chat, "security");
  await settings.getByRole("switch", { name: "操作前询问" }).click();
  await page.getByRole("alertdialog").waitFor();
  await camera.take(chat, "unasked");
  await page.getByRole("alertdialog").getByRole("button", { name: "取消" }).click();
  await settings.getByRole("button", { name: "展开" }).first().scrollIntoViewIfNeeded();
  await camera.take(chat, "security-middle");
  await settings.getByText("还没有清理记录").scrollIntoViewIfNeeded();
  await camera.take(chat, "security-end");
  await settings.getByRole("button", { name: "展开" }).first().click();
  await page.getByRole("dialog", { name: "文件安全" }).waitFor();
  await camera.take(chat, "file-safety");
  await page.getByRole("dialog", { name: "文件安全" }).press("Escape");
  await settings.getByRole("switch", { name: "自动清理回收站" }).click();
  await page.getByRole("alertdialog").waitFor();
  await camera.take(chat, "cleanup");
  await page.getByRole("alertdialog").getByRole("button", { name: "开启" }).click();
  await tab("隐私");
  await settings.getByText("仅当前会话").waitFor();
  await camera.take(chat, "privacy");
  await tab("记忆库");
  await settings.getByText("负责华东区渠道销售").waitFor();
  await camera.take(chat, "memory");
  await settings.getByRole("button", { name: "更新记忆" }).click();
  await settings.getByText("正在从最近的对话中更新记忆…").waitFor();
  await camera.take(chat, "memory-updating");
  await settings.getByText("整理", { exact: true }).click();
  await camera.take(chat, "governance");
  await tab("账号");
  await camera.take(chat, "account");
  await settings.getByRole("button", { name: "注销账号" }).click();
  await camera.take(chat, "deregister");
  await page.getByRole("button", { name: "确认注销" }).click();
  await page.getByText("还有未结清的账单").waitFor();
  await camera.take(chat, "not-deregistered");
  await settings.press("Escape");

  await pickFromUserMenu(page, "问题反馈");
  await page.getByRole("button", { name: "提交" }).click();
  await page.getByText("请描述遇到的问题").waitFor();
  await camera.take(chat, "report");
  await page.getByLabel("问题描述").fill("导出 PDF 后，第三页的图表缺了图例");
  await page.getByRole("button", { name: "提交" }).click();
  await page.getByText("您的反馈已提交").waitFor();
  await camera.take(chat, "reported");

  await changeSetting(page, "主题", "深色");
  await resizeWindow(window, 800, 640);
  await openSettings(page, "安全中心");
  for (const name of ["安全中心", "隐私", "记忆库"]) {
    await tab(name);
    await camera.take(chat, `${name}-dark-small`);
  }
};
