import { STREAMED_RESOURCE_PREFIX } from "../../../../pptx-runtime/page-service/index.ts";
import { MIB } from "../../../../shared/index.ts";
import { streamOwner } from "../../ipc/index.ts";
import type { Caller } from "../messages/internal-handlers.ts";

const MAX_INLINE_BYTES = 16 * MIB;

/**
 * A picture in the form that `addImageBytes` accepts. A large one is stored on disk, and the page gets a token for it.
 */
export async function pngForPage({ host, entry }: Caller, png: Uint8Array): Promise<{ base64: string; ext: "png" }> {
  if (png.length <= MAX_INLINE_BYTES) return { base64: Buffer.from(png).toString("base64"), ext: "png" };
  const token = await host.streams.admitBytes(streamOwner(host, entry), "image", png);
  return { base64: STREAMED_RESOURCE_PREFIX + token, ext: "png" };
}
