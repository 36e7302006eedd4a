/** Pictures that lead to a share. */
import { decodeMiniProgramCode, rasterizeQrSvg } from "./pictures.ts";
import { buildShareQrSvg } from "./qr-svg.ts";
import { requestShareMiniProgramCode, type ShareResult } from "./share-client.ts";

export interface ShareCodes {
  readonly qrCode: Blob;
  /** Not every share gets one. */
  readonly miniProgramCode: Blob | undefined;
}

async function miniProgramCode(shareId: string, signal: AbortSignal): Promise<Blob> {
  return (await decodeMiniProgramCode(await requestShareMiniProgramCode(shareId, signal), signal)).png;
}

export async function makeShareCodes({ shareId, shareUrl }: ShareResult, signal: AbortSignal): Promise<ShareCodes> {
  const [qrCode, ownCode] = await Promise.all([
    rasterizeQrSvg(buildShareQrSvg(shareUrl), signal),
    miniProgramCode(shareId, signal).catch(() => undefined),
  ]);
  return { qrCode, miniProgramCode: ownCode };
}
