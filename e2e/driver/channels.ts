/**
 * A simulated cloud with messaging channels, an account, memories and problem reports, for a page whose edition
 * supports them.
 */
import type { Page } from "playwright-core";
import type { MemoryEntry, MemoryStatus } from "../../shared/conversation/index.ts";
import { offerFeatures } from "./cloud.ts";

interface Platform {
  readonly id: string;
  readonly name: string;
  readonly fields?: readonly object[];
  readonly steps?: readonly (string | object)[];
  readonly docsUrl?: string;
  configured?: boolean;
  wecom?: object;
}

const APP_FIELDS = [
  { envName: "APP_ID", label: "App ID", currentValue: "" },
  { envName: "APP_SECRET", label: "App Secret", sensitive: true },
];

export interface ChannelCloud {
  readonly platforms: Platform[];
  /** The values that were sent for being stored or tested, the latest last. */
  readonly values: object[];
  /** The next state of a scanned code. */
  scan: "waiting" | "scanned" | "authorized" | "expired";
}

export async function offerChannels(window: Page): Promise<ChannelCloud> {
  const cloud: ChannelCloud = {
    platforms: [
      { id: "wecom-scan", name: "企业微信", docsUrl: "https://example.com/wecom" },
      { id: "weixin", name: "微信" },
      {
        id: "feishu",
        name: "飞书",
        fields: APP_FIELDS,
        steps: [
          { text: "在飞书开放平台创建企业自建应用", url: "https://example.com/feishu" },
          "开启机器人能力，并发布应用",
          "将 App ID 和 App Secret 填写到下方",
        ],
        docsUrl: "https://example.com/docs",
      },
      { id: "dingtalk", name: "钉钉", fields: APP_FIELDS, configured: true },
      { id: "fenlo", name: "Fenlo", fields: [{ envName: "FENLO_TOKEN", label: "访问令牌", sensitive: true }] },
    ],
    values: [],
    scan: "waiting",
  };
  const platformOf = (id: string | undefined) => cloud.platforms.find((platform) => platform.id === id);
  await offerFeatures(window, "messagingChannels");
  await window.route("**/api/connector/**", (route) => {
    const request = route.request();
    const [first = "", second, third] = new URL(request.url()).pathname.split("/").slice(3);
    if (first === "platforms") return route.fulfill({ json: { platforms: cloud.platforms } });
    if (first === "test") {
      cloud.values.push(request.postDataJSON());
      return route.fulfill({ json: { ok: true, bot: { name: "云岭助手" }, warnings: ["尚未开启群聊权限"] } });
    }
    if (first === "wecom") {
      const [wecom] = cloud.platforms;
      const botId = third === "connect" ? request.postDataJSON().botId : undefined;
      if (wecom) wecom.wecom = botId ? { mode: "manual", phase: "connected", botId } : { phase: "disconnected" };
      return route.fulfill({ json: { ok: true } });
    }
    const platform = platformOf(first);
    if (second === "scan" && !third)
      return route.fulfill({ json: { ticket: "t1", content: `https://example.com/${first}` } });
    if (second === "scan") {
      if (cloud.scan === "authorized" && platform) {
        platform.configured = true;
        if (first === "wecom-scan") platform.wecom = { mode: "qr", phase: "connected" };
      }
      return route.fulfill({ json: { status: cloud.scan } });
    }
    if (second === "fields") cloud.values.push(request.postDataJSON());
    if (platform) platform.configured = second === "fields";
    return route.fulfill({ json: { runtime: { applied: true } } });
  });
  return cloud;
}

export async function offerMemory(window: Page, texts: readonly string[]): Promise<MemoryStatus> {
  const memory: MemoryStatus = {
    status: "idle",
    memory_extraction_enabled: true,
    memory_governance_enabled: true,
    updated_at: new Date(Date.now() - 7_200_000).toISOString(),
  };
  const entries: MemoryEntry[] = texts.map((text, at) => ({ id: `m${at}`, text }));
  await offerFeatures(window, "cloudMemory", "cloudAccount", "onlineShares", "analytics", "problemFeedback");
  await window.route("**/api/problem-feedback**", (route) =>
    route.fulfill({ status: 202, json: { feedbackId: "F7" } }),
  );
  await window.route("**/api/analytics/events", (route) => route.fulfill({ json: { ok: true } }));
  await window.route("**/api/privacy/model-improvement", (route) =>
    route.fulfill({ json: { success: true, enabled: route.request().postDataJSON()?.enabled ?? false } }),
  );
  await window.route("**/api/account/cancel-subscription", (route) =>
    route.fulfill({ json: { success: false, message: "还有未结清的账单" } }),
  );
  await window.route("**/api/memory/**", (route) => {
    const request = route.request();
    const [what, id] = new URL(request.url()).pathname.split("/").slice(3);
    if (what === "update") Object.assign(memory, { status: "updating" });
    if (request.method() === "PATCH") Object.assign(memory, request.postDataJSON());
    if (what !== "entries") return route.fulfill({ json: memory });
    if (request.method() === "GET") return route.fulfill({ json: { entries } });
    entries.splice(
      entries.findIndex((entry) => entry.id === id),
      1,
    );
    return route.fulfill({ json: { ok: true } });
  });
  return memory;
}
