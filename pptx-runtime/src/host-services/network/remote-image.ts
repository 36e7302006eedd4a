import { MIB } from "../../../../shared/index.ts";
import { readImageHeader } from "../media/image-header.ts";
import { downloadFromPublicHost } from "./public-download.ts";

const RULES = { maxBytes: 32 * MIB, maxRedirects: 5, timeoutMs: 20_000, httpsOnly: true };

/** A picture for a slide, of the type that its bytes state. Null when the address or what it serves is refused. */
export async function downloadRemoteImage(address: string) {
  const download = await downloadFromPublicHost(address, RULES).catch(() => undefined);
  const header = download?.mediaType.startsWith("image/") && readImageHeader(download.bytes);
  if (!download || !header) return null;
  const { type, ...natural } = header;
  return { bytes: download.bytes, ext: type === "jpeg" ? "jpg" : type, natural };
}
