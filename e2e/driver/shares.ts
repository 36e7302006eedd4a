/** Simulates a cloud that publishes presentations, for a page whose edition supports that. */
import { encode as encodePng } from "fast-png";
import { encode as encodeQr } from "uqr";
import type { Chat } from "./chat.ts";
import { offerFeatures } from "./cloud.ts";

export const SHARE_URL = "https://share.example.com/s/q3-review";
const SHARE_ID = "Q3Review".padEnd(25, "0");

/** A picture of a code, similar to the cloud's own. */
function codePng(text: string): string {
  const { data, size } = encodeQr(text, { border: 2 });
  const side = 8 * size;
  const pixels = Uint8Array.from({ length: side * side }, (_, at) =>
    data[Math.floor(at / side / 8)]?.[Math.floor((at % side) / 8)] ? 0 : 255,
  );
  const png = encodePng({ width: side, height: side, data: pixels, channels: 1 });
  return `data:image/png;base64,${Buffer.from(png).toString("base64")}`;
}

const DAY_MS = 86_400_000;

interface Shared {
  readonly share_id: string;
  readonly title: string;
  readonly type: "chat" | "artifact";
  readonly status: "online" | "pending_upload" | "offline";
  readonly sharedAt: number;
  readonly revoked_at?: string;
}

/** Simulates the list of shares, which a test can fill in advance. */
export async function offerShares(chat: Chat, shares: Shared[] = []): Promise<void> {
  await offerFeatures(chat.window, "onlineShares");
  const answers: Readonly<Record<string, object>> = {
    [`shares/${SHARE_ID}`]: { status: "online" },
    [`shares/${SHARE_ID}/wxlink`]: { share_id: SHARE_ID, qrcode: codePng(SHARE_ID) },
  };
  for (const [path, json] of Object.entries(answers)) {
    await chat.window.route(`**/api/${path}`, (route) => route.fulfill({ json }));
  }
  await chat.window.route(/\/api\/shares(\?|$)/, (route) => {
    const request = route.request();
    if (request.method() === "POST") {
      const { title = "", message_ids: ids } = request.postDataJSON();
      const type = ids.length > 0 ? "chat" : "artifact";
      shares.unshift({ share_id: SHARE_ID, title, type, status: "online", sharedAt: Date.now() });
      return route.fulfill({
        status: 201,
        json: { share_id: SHARE_ID, share_url: SHARE_URL, status: "pending_upload" },
      });
    }
    const kind = new URL(request.url()).searchParams.get("type");
    const data = shares.flatMap(({ sharedAt, ...share }) => ({
      ...share,
      share_url: SHARE_URL,
      created_at: new Date(sharedAt).toISOString(),
      expires_at: new Date(sharedAt + 30 * DAY_MS).toISOString(),
    }));
    const shown = data.filter(({ type }) => type === kind);
    return route.fulfill({ json: { data: shown, total: shown.length } });
  });
  await chat.window.route("**/api/shares/*", (route) => {
    if (route.request().method() !== "DELETE") return route.fallback();
    const id = route.request().url().split("/").at(-1);
    const at = shares.findIndex((share) => share.share_id === id);
    const [share] = shares.slice(at, at + 1);
    if (share) shares[at] = { ...share, revoked_at: new Date().toISOString() };
    return route.fulfill({ json: { ok: true } });
  });
  await chat.reload();
}
