import type { OutgoingHttpHeaders } from "node:http";
import { MIB } from "../../shared/index.ts";
import type { PinnedNetwork } from "./pinned-network.ts";
import { DownloadError, downloadFromPublicHost } from "./public-download.ts";

const HEADERS = {
  "User-Agent": "Mozilla/5.0",
  Accept: "image/png,image/jpeg,image/gif,image/webp,image/bmp,image/tiff,*/*;q=0.5",
};

const EXTENSIONS = new Map([
  ["image/png", "png"],
  ["image/jpeg", "jpg"],
  ["image/jpg", "jpg"],
  ["image/gif", "gif"],
  ["image/webp", "webp"],
  ["image/bmp", "bmp"],
  ["image/x-ms-bmp", "bmp"],
  ["image/tiff", "tiff"],
]);

const RULES = {
  maxBytes: 32 * MIB,
  maxRedirects: 5,
  timeoutMs: 20_000,
  isIdleLimit: true,
  httpsOnly: true,
  acceptsType: (mediaType: string) => EXTENSIONS.has(mediaType),
};

interface RemoteImageOptions {
  /** The external AI service. Its hosts only send pictures if the request has the service as its referrer. */
  readonly serviceOrigin?: string | undefined;
  readonly network?: PinnedNetwork;
}

/** Downloads a picture without checking its bytes. Null if the address or the media type is refused. */
export async function fetchRemoteImageBytes(address: string, { serviceOrigin, network }: RemoteImageOptions = {}) {
  if (!URL.canParse(address)) return null;
  const headers = (url: URL) => headersFor(url, serviceOrigin);
  const download = await downloadFromPublicHost(address, { ...RULES, network, headers }).catch((error) => {
    if (!(error instanceof DownloadError)) throw error;
    if (error.code === "TOO_LARGE") throw new Error("Remote image exceeds the 32 MiB limit");
  });
  const ext = download && EXTENSIONS.get(download.mediaType);
  if (!download || !ext) return null;
  if (download.bytes.length === 0) throw new Error("Remote image is empty");
  return { bytes: download.bytes, ext };
}

function headersFor({ hostname }: URL, serviceOrigin = ""): OutgoingHttpHeaders {
  const domain = URL.canParse(serviceOrigin) && new URL(serviceOrigin).hostname.replace(/^www\./, "");
  return domain && `.${hostname}`.endsWith(`.${domain}`) ? { ...HEADERS, Referer: `${serviceOrigin}/` } : HEADERS;
}
