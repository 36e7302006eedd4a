/**
 * The composer's menus for skills, kinds of work and styles of presentations, and a request that is improved by the
 * model.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { McpConnector } from "../../shared/conversation/index.ts";
import { startThread } from "../conversation/behind-the-page.ts";
import { openAddition, pickPath, resizeWindow, startChat } from "../driver/index.ts";
import { bySettings, type Walk } from "./camera.ts";

const POLISHED = `请做一份第三季度的销售汇报，听众是公司管理层，约 10 页：
1. 先给出结论和关键数字；
2. 按大区对比完成率，说明未达标的原因；
3. 最后提出第四季度的三项行动。`;

const connector = (id: string, name: string, status: McpConnector["status"], more = {}): McpConnector => ({
  id,
  name,
  status,
  type: "custom",
  description: null,
  transport: "http",
  iconUrl: "",
  customIcon: false,
  timeoutMs: 60_000,
  command: null,
  args: [],
  env: [],
  url: "https://mcp.example.com",
  headers: [],
  statusMessage: null,
  lastCheckedAt: 0,
  toolCount: 8,
  createdAt: 0,
  updatedAt: 0,
  enabled: true,
  credentialState: "none",
  ...more,
});

const CONNECTORS = [
  connector("1", "日历", "disconnected", { description: "查看和安排会议" }),
  connector("2", "工单系统", "connection_failed", { statusMessage: "服务器拒绝了访问，请检查密钥" }),
  connector("3", "客户数据库", "connected", { iconUrl: "/icons/files-xlsx.svg" }),
  connector("4", "知识库", "connected", { iconUrl: "/icons/files-docx.svg", toolCount: 3 }),
  connector("5", "网盘", "connected", { enabled: false }),
  connector("6", "项目看板", "connected"),
  connector("7", "邮件", "connected"),
];

export const walk: Walk = async (home, camera) => {
  const chat = await startChat(home);
  const { page, window, editor, model } = chat;
  const keys = window.keyboard;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  await camera.takeMain(chat, "home", bySettings);

  await button("添加文件、技能等").click();
  await page.getByRole("button", { name: "技能与快捷操作" }).waitFor();
  await camera.take(chat, "add");
  await button("技能与快捷操作").click();
  await page.getByRole("textbox", { name: "搜索技能" }).waitFor();
  await camera.take(chat, "skills");
  await keys.press("Escape");
  await editor.click();
  await keys.insertText("/");
  await page.getByRole("option").first().waitFor();
  await camera.take(chat, "slash");
  await keys.press("Enter");
  await page.getByRole("group", { name: "推荐的提示词" }).waitFor();
  await camera.takeMain(chat, "slides", bySettings);
  await button("风格").click();
  await page.getByRole("button", { name: "晴空" }).waitFor();
  await camera.take(chat, "styles");
  await page.getByRole("button", { name: "晴空" }).click();
  await button("工作汇报").click();
  await camera.take(chat, "prompt");

  await editor.fill("");
  const folder = join(home.folder, "三季度销售资料");
  mkdirSync(folder);
  await openAddition(page, "选择工作文件夹");
  await button("选择电脑上的文件夹…").click();
  await pickPath(window, folder, "folder");
  await button("工作文件夹：三季度销售资料").click();
  await page.getByText("新建空文件夹").waitFor();
  await camera.take(chat, "folders");
  await keys.press("Escape");
  model.fallback = { text: "先看付款节点和违约责任，再核对发票条款。" };
  await window.route("**/api/mcp-connectors", (route) => route.fulfill({ json: CONNECTORS }));
  await chat.reload();
  await page.getByRole("button", { name: /^可用的连接器/ }).click();
  await page.getByRole("textbox", { name: "搜索连接器" }).waitFor();
  await camera.take(chat, "connectors");
  await keys.press("Escape");
  await openAddition(page, "选择工作文件夹");
  await page.getByRole("button", { name: /^三季度销售资料/ }).click();

  await button("幻灯片").click();
  await keys.insertText("做个三季度销售汇报给领导看");
  const more = chat.scriptStream({ text: POLISHED.slice(0, 40) });
  await button("润色提示词").click();
  await editor.getByText("销售汇报，听众").waitFor();
  await camera.take(chat, "polishing");
  more.end(POLISHED.slice(40));
  await button("恢复原文").waitFor();
  await camera.take(chat, "polished");
  model.script({ text: "好的，我先确认几个要点。" });
  await button("发送").click();
  await chat.replies.getByText("好的，我先确认").waitFor();
  await chat.idle();
  await camera.takeMain(chat, "thread", bySettings);
  await button("会话文件").click();
  await button("固定到侧栏").click();
  await editor.click();
  await keys.insertText("/");
  await page.getByRole("option").first().waitFor();
  await keys.press("Enter");
  await resizeWindow(window, 1024, 720);
  await camera.take(chat, "beside");
  await resizeWindow(window, 1440, 900);
  await startThread(page, "合同审核要点", "付款条款要注意什么？");
  await keys.press("ControlOrMeta+\\");
  await page.getByRole("heading", { name: "合同审核要点" }).waitFor();
  await camera.takeMain(chat, "split", bySettings);
};
