/** A cloud that puts presentations online, for a page whose edition offers that. */
import { encode as encodePng } from "fast-png";
import { encode as encodeQr } from "uqr";
import { LOCAL_POLICY } from "../../shared/conversation/index.ts";
import type { Chat } from "./chat.ts";

export const SHARE_URL = "https://share.example.com/s/q3-review";
const SHARE_ID = "Q3Review".padEnd(25, "0");

/** A picture of a code, as the cloud draws the one for a mini program. */
function codePng(text: string): string {
  const { data, size } = encodeQr(text, { border: 2 });
  const side = 8 * size;
  const pixels = Uint8Array.from({ length: side * side }, (_, at) =>
    data[Math.floor(at / side / 8)]?.[Math.floor((at % side) / 8)] ? 0 : 255,
  );
  const png = encodePng({ width: side, height: side, data: pixels, channels: 1 });
  return `data:image/png;base64,${Buffer.from(png).toString("base64")}`;
}

export async function offerShares(chat: Chat): Promise<void> {
  const answers: Readonly<Record<string, object>> = {
    "distribution-policy": { ...LOCAL_POLICY, features: { ...LOCAL_POLICY.features, onlineShares: true } },
    shares: { share_id: SHARE_ID, share_url: SHARE_URL, status: "pending_upload" },
    [`shares/${SHARE_ID}`]: { status: "online" },
    [`shares/${SHARE_ID}/wxlink`]: { share_id: SHARE_ID, qrcode: codePng(SHARE_ID) },
  };
  for (const [path, json] of Object.entries(answers)) {
    await chat.window.route(`**/api/${path}`, (route) => route.fulfill({ json }));
  }
  await chat.reload();
}
