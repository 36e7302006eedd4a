import { afterEach, expect, test, vi } from "vitest";
import { disconnectChannel, testChannelConnection } from "./actions.ts";
import { normalizeChannelPlatform, readWecomConnection } from "./platform.ts";
import { disconnectWecom, postWecomManual } from "./requests.ts";

afterEach(() => void vi.unstubAllGlobals());

function answer(status: number, body?: object) {
  const network = vi.fn(async (_path: string, _options?: RequestInit) =>
    body ? Response.json(body, { status }) : new Response("?", { status }),
  );
  vi.stubGlobal("fetch", network);
  return network;
}

test("missing fields of a platform get defaults, and unusable platforms are left out", () => {
  expect(normalizeChannelPlatform("feishu", 0)).toBeUndefined();
  const fields = [{ label: "没有键" }, "?", { envName: " APP_ID ", label: " ", currentValue: 5 }];
  const steps = ["  创建应用 ", { text: "开放权限", url: "javascript:alert(1)" }, { url: "https://example.com" }, 7];
  expect(normalizeChannelPlatform({ id: " ", fields, steps, docsUrl: "file:///etc" }, 3)).toEqual({
    id: "platform-3",
    name: "platform-3",
    nameEn: "platform-3",
    configured: false,
    fields: [{ envName: "APP_ID", label: "APP_ID", sensitive: false, currentValue: null }],
    docsUrl: "",
    steps: [{ text: "创建应用" }, { text: "开放权限" }],
  });
  expect(normalizeChannelPlatform({ id: "wecom-scan" }, 0)?.wecom?.connection.phase).toBe("disconnected");
});

test.each([
  [{ wecom: { mode: "manual", phase: "failed", botId: 7 } }, { mode: "manual", phase: "failed" }],
  [{ wecom: { mode: "manual", phase: "connected", botId: "b" } }, { mode: "manual", phase: "connected", botId: "b" }],
  [{ wecom: { mode: "qr", phase: "connecting", botId: "b" } }, { mode: "qr", phase: "connecting" }],
  [
    { configured: true, wecom: { phase: "connecting" } },
    { mode: "qr", phase: "connected" },
  ],
  [
    { configured: true, wecom: { mode: "qr", phase: "disconnected" } },
    { mode: undefined, phase: "disconnected" },
  ],
])("WeCom's %j is read as %j", (raw, connection) => expect(readWecomConnection(raw)).toEqual(connection));

const feishu = normalizeChannelPlatform({ id: "feishu" }, 0)!;

test.each([
  [
    200,
    { ok: true, bot: { name: " ", openId: "ou_1" }, warnings: ["缺少权限", "", "未发布"] },
    "测试连接成功",
    "连接测试成功 已识别 ou_1；缺少权限；未发布",
  ],
  [200, { ok: false, details: "密钥错误" }, "测试连接失败", "密钥错误"],
  [502, undefined, "测试连接失败", "测试失败"],
])("a test with the answer %i %j shows “%s”", async (status, body, title, text) => {
  const network = answer(status, body);
  const told = await testChannelConnection(feishu, { APP_ID: "a" });
  expect(network.mock.calls[0]).toMatchObject([
    "/api/connector/test/feishu",
    { method: "POST", body: '{"APP_ID":"a"}' },
  ]);
  expect(told).toEqual({ title, text, tone: text.startsWith("连接") ? "success" : "error" });
});

test("a platform that can't be tested is never asked", async () => {
  const network = answer(200, { ok: true });
  const told = await testChannelConnection({ ...feishu, id: "fenlo" }, {});
  expect(network).not.toHaveBeenCalled();
  expect(told).toEqual({ title: "测试连接即将上线", text: "该平台测试连接功能即将上线", tone: "info" });
});

test.each([
  [200, { runtime: { applied: false } }, "断开连接成功", "已断开连接，但热生效失败。请查看 API 日志。", "error"],
  [200, {}, "断开连接成功", "已断开连接。", "success"],
  [500, {}, "断开连接失败", "断开失败", "error"],
])("a disconnection with the answer %i %j shows “%s”", async (status, body, title, text, tone) => {
  answer(status, body);
  expect(await disconnectChannel("feishu")).toEqual({ title, text, tone });
});

test("WeCom's own bots say when a backend has no routes for them", async () => {
  const connect = () => postWecomManual("connectWecomBot", { body: { botId: "b", secret: "s" } }, "没有成功");
  answer(501, { ok: true, error: "别的" });
  await expect(connect()).rejects.toThrow("手动配置接口暂不可用，请稍后重试");
  answer(200, { ok: "yes" });
  await expect(connect()).rejects.toThrow("没有成功");
  answer(500, { error: "企业微信繁忙" });
  await expect(disconnectWecom("qr")).rejects.toThrow("企业微信繁忙");
  const network = answer(200, { ok: true });
  await disconnectWecom("manual");
  expect(network.mock.calls[0]).toMatchObject(["/api/connector/wecom/manual/disconnect", { body: "{}" }]);
});
