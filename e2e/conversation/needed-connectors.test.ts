import { expect, test } from "vitest";
import type { McpConnector } from "../../shared/conversation/index.ts";
import { openMorePage, startChat } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

const CONNECTED: McpConnector = {
  id: "c1",
  type: "builtin",
  catalogKey: "amap",
  authKind: "credentials",
  name: "高德地图",
  description: null,
  transport: "stdio",
  iconUrl: "",
  customIcon: false,
  timeoutMs: 60_000,
  command: "npx",
  args: [],
  env: [],
  url: null,
  headers: [],
  status: "connected",
  statusMessage: null,
  lastCheckedAt: 1,
  toolCount: 12,
  createdAt: 1,
  updatedAt: 1,
  enabled: true,
  credentialState: "kept",
};

test("an expert asks for the connectors it needs, and a service is connected with its key alone", async () => {
  const chat = await startChat(testHome());
  const { page, window } = chat;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  await page.evaluate(
    (body) => fetch("/api/agents", { method: "POST", headers: { "Content-Type": "application/json" }, body }),
    JSON.stringify({ displayName: "出差专家", requiredConnectors: ["高德地图", "差旅系统"] }),
  );
  let sent: unknown;
  // The real route would download a program and contact its service.
  await window.route("**/api/mcp-connectors/builtin/amap", (route) => {
    sent = route.request().postDataJSON();
    return route.fulfill({ json: CONNECTED });
  });
  await chat.reload();
  await openMorePage(page, "专家");
  await page.getByRole("listitem").filter({ hasText: "出差专家" }).getByRole("button", { name: "立即召唤" }).click();
  const needed = page.getByRole("region", { name: "所需的连接器" });
  await needed.getByRole("button", { name: "去添加 差旅系统" }).waitFor();
  expect(await button("幻灯片").count()).toBe(0);
  await needed.getByRole("button", { name: "连接 高德地图" }).click();
  const form = page.getByRole("dialog", { name: "连接“高德地图”" });
  await form.getByRole("textbox", { name: "Web 服务 Key" }).fill("my-key");
  await form.getByRole("button", { name: "连接", exact: true }).click();
  await form.waitFor({ state: "detached" });
  expect(sent).toEqual({ values: { key: "my-key" } });
  expect(await needed.getByText("高德地图").count()).toBe(0);
  await button("暂不连接").click();
  await button("幻灯片").waitFor();

  await openMorePage(page, "扩展中心");
  await page.getByRole("navigation", { name: "扩展中心" }).getByRole("button", { name: "连接器" }).click();
  await button("试用一下").click();
  await expect.poll(() => page.getByRole("textbox", { name: "消息" }).textContent()).toContain("用“高德地图”");

  // This address can be opened by anybody's link.
  await page.goto(new URL("/connector/callback?code=1&state=2", page.url()).href);
  await page.getByText("这次授权不是从这里开始的").waitFor();
  await button("返回连接器").click();
  await page.getByText("还没有连接器").waitFor();
});
