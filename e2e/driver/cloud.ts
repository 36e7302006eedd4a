/** Simulates the maker's cloud for the pages that need it. */
import type { Page, Route } from "playwright-core";
import { startWebServer } from "../../packages/desktop/testing/web-server.ts";
import {
  type CloudFeature,
  type DistributionPolicy,
  LOCAL_POLICY,
  type Wish,
} from "../../shared/conversation/index.ts";
import type { Launcher } from "./launcher.ts";
import type { Home } from "./program.ts";
import { trustedCertificate } from "./trusted-site.ts";

/** Changes the edition's policy, which applies after the page is reloaded. */
export async function answerPolicy(window: Page, policy: Partial<DistributionPolicy>): Promise<void> {
  const json = { ...LOCAL_POLICY, ...policy };
  await window.route("**/api/distribution-policy", (route) => route.fulfill({ json }));
}

export function offerFeatures(window: Page, ...features: CloudFeature[]): Promise<void> {
  return answerPolicy(window, { features });
}

const SCREENSHOT = `<svg xmlns="http://www.w3.org/2000/svg" width="1200" height="800">
  <rect width="1200" height="800" fill="#eef2f8"/><rect x="60" y="60" width="1080" height="90" fill="#2f7bea"/>
  ${[0, 1, 2, 3].map((row) => `<rect x="${100 + 130 * row}" y="${220 + 120 * row}" width="${300 + 90 * row}" height="70" rx="8" fill="#1f9d55"/>`).join("")}
</svg>`;

const NAMES: Readonly<Record<string, string>> = {
  feature: "新功能",
  improvement: "体验改进",
  problem: "问题反馈",
  other: "其他",
  pending: "待评估",
  planned: "已采纳",
  developing: "开发中",
  done: "已实现",
  rejected: "已驳回",
};
const nameOf = (key: string) => NAMES[key] ?? key;

export type WallEntry = Partial<Wish> & Pick<Wish, "title">;

/** Simulates a list of wishes, with the person as its administrator. Returns the stored wishes. */
export async function offerWishes({ window }: Launcher, entries: readonly WallEntry[] = []): Promise<Wish[]> {
  let count = 0;
  const make = (entry: WallEntry): Wish => ({
    id: `wish-${++count}`,
    type: "feature",
    type_name: nameOf(entry.type ?? "feature"),
    status: "pending",
    status_name: nameOf(entry.status ?? "pending"),
    boost_count: 0,
    boosted_by_me: false,
    author_name: "林晓",
    created_at: new Date(Date.now() - 3_600_000 * count).toISOString(),
    ...entry,
  });
  const wishes = entries.map(make);

  async function sent(route: Route) {
    const request = route.request();
    const headers = { "Content-Type": request.headers()["content-type"] ?? "" };
    const body = new Response(new Uint8Array(request.postDataBuffer() ?? []), { headers });
    if (!headers["Content-Type"].startsWith("multipart/")) return { ...(await body.json()), images: [] };
    const form = await body.formData();
    const images = form.getAll("images[]").map((_, at) => ({ id: `new-${at}` }));
    return { ...JSON.parse(String(form.get("metadata"))), images };
  }

  await offerFeatures(window, "wishWall");
  await window.route(/\/api\/wish-wall\/wishes(\?|$)/, async (route) => {
    if (route.request().method() === "POST") {
      const wish = await sent(route);
      wishes.unshift(make({ ...wish, created_by_me: true }));
      return route.fulfill({ json: { ok: true } });
    }
    const { searchParams: query } = new URL(route.request().url());
    const shown = wishes.filter(
      (wish) =>
        (query.get("type") ?? wish.type) === wish.type &&
        (query.get("status") ?? wish.status) === wish.status &&
        (!query.has("mine") || wish.created_by_me),
    );
    if (query.get("order") === "boosts") shown.sort((one, other) => other.boost_count - one.boost_count);
    const [offset, limit] = [Number(query.get("offset")), Number(query.get("limit"))];
    return route.fulfill({
      json: { wishes: shown.slice(offset, offset + limit), total: shown.length, is_admin: true },
    });
  });
  await window.route(/\/api\/wish-wall\/wishes\/[^/?]+/, async (route) => {
    const { pathname } = new URL(route.request().url());
    const [id, what] = pathname.split("/").slice(4);
    const wish = wishes.find((one) => one.id === id);
    if (!wish) return route.fulfill({ status: 404, json: { code: "NOT_FOUND", error: "心愿不存在或已被删除。" } });
    if (what === "images") return route.fulfill({ contentType: "image/svg+xml", body: SCREENSHOT });
    const method = route.request().method();
    if (method === "GET") return route.fulfill({ json: wish });
    if (method === "DELETE") {
      wishes.splice(wishes.indexOf(wish), 1);
      return route.fulfill({ json: { ok: true } });
    }
    const { retainImageIds = [], images, action, rejectReason, ...change } = await sent(route);
    const updated_at = new Date().toISOString();
    if (what === "boost") {
      const boosted = action === "boost";
      Object.assign(wish, { boosted_by_me: boosted, boost_count: wish.boost_count + (boosted ? 1 : -1) });
      return route.fulfill({ json: { boosted, boost_count: wish.boost_count } });
    }
    if (what === "status") {
      Object.assign(wish, { ...change, status_name: nameOf(change.status), reject_reason: rejectReason, updated_at });
      return route.fulfill({ json: wish });
    }
    const kept = retainImageIds.map((kept: string) => ({ id: kept }));
    Object.assign(wish, { ...change, type_name: nameOf(change.type), images: [...kept, ...images], updated_at });
    return route.fulfill({ json: { ok: true } });
  });
  return wishes;
}

function documentsPage(title: string): string {
  const names = ["三季度经营分析.docx", "客户回访记录.xlsx", "新品发布方案.pptx", "差旅报销说明.docx"];
  return `<!doctype html><meta charset="utf-8"><title>${title}</title>
    <body style="margin:0;font:14px/22px 'Noto Sans CJK SC',sans-serif;color:#1f2329;background:#fff">
    <h1 style="margin:24px 32px 8px;font-size:20px">${title}</h1>
    ${names.map((name) => `<p style="margin:0 32px;padding:14px 0;border-bottom:1px solid #e8e8e8">${name}</p>`).join("")}`;
}

interface DocumentService {
  /** The environment for the program, which only accepts this site as the service. */
  readonly env: NodeJS.ProcessEnv;
  readonly origin: string;
  /** The paths that the desktop's view has requested. */
  readonly visited: readonly string[];
  /** Enables cloud documents, which are available after the page is reloaded. */
  offer(program: Pick<Launcher, "window">): Promise<void>;
  close(): void;
}

/** Simulates the cloud-document service with two spaces. */
export async function startDocumentService(home: Home): Promise<DocumentService> {
  const visited: string[] = [];
  const names: Readonly<Record<string, string>> = { "/marketing": "市场部", "/projects": "项目资料" };
  const server = await startWebServer(
    ({ url = "" }, response) => {
      if (url !== "/favicon.ico" && url !== "/health") visited.push(url);
      response.setHeader("Content-Type", "text/html");
      response.end(documentsPage(names[url.replace(/\?.*/, "")] ?? "全部文档"));
    },
    await trustedCertificate(home),
  );
  // The host name differs from that of the conversation page.
  const origin = server.origin.replace("127.0.0.1", "localhost");
  async function offer({ window }: Pick<Launcher, "window">) {
    const spaces = Object.entries(names).map(([path, name]) => ({ id: path, name, url: origin + path }));
    await answerPolicy(window, { features: ["cloudDocuments"], documentsUrl: origin });
    await window.route("**/api/spaces", (route) => route.fulfill({ json: { spaces } }));
    let tickets = 0;
    await window.route("**/api/cloud-documents/ticket", (route) => {
      const url = new URL(route.request().postDataJSON().url ?? origin);
      url.searchParams.set("ticket", `t${++tickets}`);
      return route.fulfill({ json: { url: url.href } });
    });
  }
  return { env: { TESSARY_BASE_URL: origin }, origin, visited, offer, close: server.close };
}
