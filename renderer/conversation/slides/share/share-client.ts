/** A file of a thread becomes a web page of the cloud's, with a link and codes that lead to it. */
import { pause } from "../../../../shared/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { decodeMiniProgramCode, rasterizeQrSvg } from "./pictures.ts";
import { buildShareQrSvg } from "./qr-svg.ts";
import { t } from "./texts.ts";

const MAX_LOOKS = 30;
const LOOK_INTERVAL_MS = 2000;

export interface Share {
  readonly url: string;
  readonly qrCode: Blob;
  /** Not every share gets one. */
  readonly miniProgramCode?: Blob | undefined;
}

/** A review that takes longer is not waited for: the link begins to work when it ends. */
async function waitForShareOnline(id: string, first: string, signal: AbortSignal): Promise<void> {
  let status = first;
  for (let looks = 0; looks < MAX_LOOKS && status !== "online"; looks++) {
    if (status === "offline" || status === "deleted") throw new Error(t.refused());
    await pause(LOOK_INTERVAL_MS, signal);
    ({ status } = await callBackend("shareStatus", { params: { id } }, { signal }));
  }
}

async function requestShareMiniProgramCode(id: string, signal: AbortSignal): Promise<Blob | undefined> {
  const body = { qrcode: true, url_link: false } as const;
  const answer = await callBackend("shareMiniProgramCode", { params: { id }, body }, { signal });
  return answer.share_id === id ? (await decodeMiniProgramCode(answer.qrcode, signal)).png : undefined;
}

export async function shareFile(threadId: string, path: string, signal: AbortSignal): Promise<Share> {
  const body = { thread_id: threadId, message_ids: [], artifact_paths: [path] };
  const { share_id: id, share_url: url, status } = await callBackend("createShare", { body }, { signal });
  await waitForShareOnline(id, status, signal);
  const [qrCode, miniProgramCode] = await Promise.all([
    rasterizeQrSvg(buildShareQrSvg(url), signal),
    requestShareMiniProgramCode(id, signal).catch(() => undefined),
  ]);
  return { url, qrCode, miniProgramCode };
}
