/**
 * The connectors in the extension centre: adding one by form or by JSON, testing it, a failure, and its use in a
 * thread.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { stockProgram } from "../../backend/connectors/testing/stock-command.ts";
import { openMorePage, startChat } from "../driver/index.ts";
import { bySettings, type Camera, type Walk } from "./camera.ts";

/** Sets the theme directly, since an open dialog covers the settings. */
const behindDialog: Parameters<Camera["takeMain"]>[2] = ({ page }, theme) =>
  page.evaluate(`void (document.documentElement.dataset.uiTheme = "${theme === "dark" ? "dark" : "business"}")`);

export const walk: Walk = async (home, camera) => {
  const chat = await startChat(home);
  const { page, window } = chat;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const field = (name: string) => page.getByRole("textbox", { name, exact: true });
  const takeMain = (name: string) => camera.takeMain(chat, name, bySettings);
  const takeDialog = (name: string) => camera.takeMain(chat, name, behindDialog);
  const { command = "", args = [] } = stockProgram();

  await openMorePage(page, "扩展中心");
  await page.getByRole("navigation", { name: "扩展中心" }).getByRole("button", { name: "连接器" }).click();
  await page.getByText("还没有连接器").waitFor();
  await takeMain("first");

  await button("添加连接器").click();
  await camera.take(chat, "add");
  await field("名称").fill("库存系统 Stock");
  await field("描述").fill("查询办公用品库存，并向行政部提交补货申请。");
  await field("命令").fill(command);
  await field("参数").fill(args.join("\n"));
  await button("添加一项").click();
  await field("名称").last().fill("STOCK_TOKEN");
  await field("值").fill("stock-2024-secret");
  await takeDialog("add-filled");
  await button("添加并连接").click();
  await page.getByText("发现 5 个工具").waitFor();
  await camera.take(chat, "added");

  await button("导入 JSON").click();
  await camera.take(chat, "import");
  await button("导入").click();
  await page.getByText("请输入 JSON 配置").waitFor();
  const mcpServers = {
    "team-notes": {
      url: "http://127.0.0.1:64999/mcp",
      headers: { Authorization: "Bearer x" },
      description: "团队笔记",
    },
    postgres: { command: "mcp-postgres-server", args: ["postgresql://localhost/sales"] },
  };
  await field("JSON 配置").fill(JSON.stringify({ mcpServers }, undefined, 2));
  await camera.take(chat, "import-filled");
  await button("导入").click();
  await page.getByText("已导入 2 个连接器").waitFor();
  await takeMain("list");

  await button("5 个工具").click();
  await button("order_items").click();
  await page.getByRole("textbox", { name: /^item/ }).fill("A4 纸");
  await button("运行").click();
  await page.getByText("请输入 count").waitFor();
  await page.getByRole("textbox", { name: /^count/ }).fill("20");
  await button("运行").click();
  await page.getByText("Ordered 20 A4 纸").waitFor();
  await takeDialog("tools");
  await window.keyboard.press("Escape");

  await page.getByRole("listitem").filter({ hasText: "库存系统" }).getByRole("button", { name: "配置" }).click();
  await page.getByRole("dialog").waitFor();
  await camera.take(chat, "edit");
  await window.keyboard.press("Escape");

  const closed = createServer((request, response) => {
    const { host } = request.headers;
    const login = {
      issuer: `http://${host}`,
      response_types_supported: ["code"],
      registration_endpoint: `http://${host}/r`,
    };
    const endpoints = { authorization_endpoint: `http://${host}/a`, token_endpoint: `http://${host}/t` };
    if (request.url === "/.well-known/oauth-authorization-server")
      response.writeHead(200, { "Content-Type": "application/json" }).end(JSON.stringify({ ...login, ...endpoints }));
    else response.writeHead(request.url === "/mcp" ? 401 : 404).end();
  });
  await new Promise<void>((resolve) => closed.listen(0, "127.0.0.1", resolve));
  await button("添加连接器").click();
  await page.getByRole("tab", { name: "远程服务" }).click();
  await field("名称").fill("项目看板");
  await field("描述").fill("查看和更新团队的任务看板。");
  await field("服务器地址").fill(`http://127.0.0.1:${(closed.address() as AddressInfo).port}/mcp`);
  await camera.take(chat, "add-remote");
  await button("添加并连接").click();
  await button("去授权").waitFor();
  await camera.take(chat, "unauthorized");
  await window.route("**/authorize", (route) => route.fulfill({ json: { url: "http://127.0.0.1:9/" } }), { times: 1 });
  await button("重新连接").click();
  await camera.take(chat, "login");
  await window.keyboard.press("Escape");
  await button("重新连接").click();
  await page.getByText("这个服务不支持网页授权").waitFor();
  await camera.take(chat, "login-refused");
  await window.keyboard.press("Escape");
  closed.close();

  await button("AI诊断").first().click();
  await chat.editor.getByText("请分析可能的失败原因").waitFor();
  await camera.take(chat, "diagnose");
  await chat.editor.fill("");

  chat.model.script({ toolCalls: [{ name: "stock__order_items", input: { item: "A4 纸", count: 20 } }] });
  await chat.send("A4 纸不多了，补 20 包");
  await page.getByRole("region", { name: "需要你的授权" }).waitFor();
  await takeMain("asking");
  chat.model.script({ text: "已经提交了 20 包 A4 纸的补货申请。" });
  await button("允许一次").click();
  await page.getByText("已经提交了").waitFor();
  await camera.take(chat, "thread");
};
