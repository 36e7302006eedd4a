import { expect, test } from "vitest";
import type { McpConnector } from "../../../../shared/conversation/index.ts";
import { connectorStatusActions } from "./connector-actions.ts";
import { describeMcpConnectionFailure, shortFailure } from "./failure-hints.ts";

const HANDLERS = {
  remove() {},
  edit() {},
  connect() {},
  diagnose() {},
  cancel() {},
  disconnect() {},
  tryOut() {},
};

test.each<[Partial<McpConnector> & Pick<McpConnector, "status" | "credentialState">, string]>([
  [{ type: "builtin", status: "connected", credentialState: "kept" }, "删除 断开 配置 试用一下"],
  [{ type: "system", status: "connected", credentialState: "none" }, "断开 配置 试用一下"],
  [{ type: "system", status: "connection_failed", credentialState: "missing" }, "配置 连接"],
  [{ type: "system", status: "connecting", credentialState: "none" }, ""],
  [{ type: "builtin", authKind: "norvane_session", status: "connected", credentialState: "none" }, "断开"],
  [{ status: "connected", credentialState: "missing" }, "删除 配置"],
  [{ status: "connected", credentialState: "authorization_required" }, "删除 配置 去授权"],
  [{ status: "connection_failed", credentialState: "missing" }, "删除 配置 重新连接"],
  [{ status: "disconnected", credentialState: "kept" }, "删除 配置 连接"],
  [{ status: "connection_failed", credentialState: "none" }, "删除 AI诊断 配置 重连"],
  [{ status: "connecting", credentialState: "none" }, "取消连接"],
])("a connector with the state %j has the actions: %s", (state, labels) => {
  const actions = connectorStatusActions({ type: "custom", ...state }, HANDLERS);
  expect(actions.map(({ label }) => label).join(" ")).toBe(labels);
});

test.each([
  ["token timeout", "token timeout。请检查 API Key"],
  ["Request TIMEOUT", "Request TIMEOUT。请检查连接地址是否正确"],
  ["Connection timed out", "连接超时。请检查连接地址是否正确"],
  [undefined, "未能与 MCP 服务建立连接。请检查 MCP 连接地址"],
])("%s is shown with a suggestion", (message, start) => {
  expect(describeMcpConnectionFailure(message)).toContain(start);
});

test.each<[McpConnector["transport"], string, string]>([
  ["stdio", "starting v2\nError: missing KEY, set it\n    at main.js:3\n\nNode.js v20", "Error: missing KEY, set it"],
  ["stdio", 'Traceback:\n  File "errors.py"\nValueError: no such path', "ValueError: no such path"],
  ["stdio", "starting v2\n请先登录：crm --login", "请先登录：crm --login"],
  ["stdio", "MCP error -32000: Connection closed", ""],
  ["http", "connect ECONNREFUSED", ""],
])("the card of a %s connector shortens the message %j to: %s", (transport, told, shown) => {
  const short = shortFailure({ transport, statusMessage: `MCP 连接失败：${told}` });
  expect(short).toBe(["MCP 连接失败", shown].filter(Boolean).join("："));
});

test("a card shows an older backend's status in the person's language", () => {
  expect(shortFailure({ transport: "http", statusMessage: "Connection timed out" })).toBe("连接超时");
});
