/** The three ways in which an agent names an image: a data URL, a public address, a local path. */

import { isAbsolute } from "node:path";
import {
  DownloadError,
  type DownloadErrorCode,
  downloadFromPublicHost,
  type PinnedNetwork,
} from "../../../machine/index.ts";
import { GuidedError } from "../../ops/index.ts";
import type { FileScope } from "./authorized-scope.ts";
import { type FileBytes, MAX_IMAGE_BYTES, readAuthorizedFileBytes } from "./local-files.ts";

export const LOCAL_IMAGE_EXTENSIONS = ["png", "jpg", "jpeg", "gif", "bmp", "webp", "tif", "tiff"];

const DOWNLOAD_RULES = { maxBytes: MAX_IMAGE_BYTES, maxRedirects: 3, timeoutMs: 15_000 };

/** Explanations for refused downloads. The messages of other errors are clear enough. */
const DOWNLOAD_REFUSALS: Partial<Record<DownloadErrorCode, string>> = {
  SCHEME_REFUSED: "only http(s) or data: image URLs are supported",
  CREDENTIALS_REFUSED: "image URLs must not contain credentials",
  HOST_NOT_PUBLIC: "refusing to fetch from a private/loopback address",
  REDIRECT_REFUSED: "image redirect limit exceeded",
  TOO_LARGE: "image exceeds 20MB cap",
};

export async function resolveImageBytes(
  source: string,
  scope?: FileScope,
  network?: PinnedNetwork,
): Promise<FileBytes> {
  if (source.startsWith("data:")) return decodeDataUrl(source);
  if (/^https?:/i.test(source)) return fetchImageBytes(source, network);
  if (!scope) {
    throw new GuidedError(
      "local image paths need an invocation workspace; pass an absolute path inside the authorized scope, or a data:/https: URL",
    );
  }
  if (!isAbsolute(source)) throw new GuidedError("local image paths must be absolute");
  return readAuthorizedFileBytes(source, scope, LOCAL_IMAGE_EXTENSIONS, "image");
}

function decodeDataUrl(url: string): FileBytes {
  const [, subtype, payload] = /^data:image\/([a-z0-9.+-]+);base64,(.+)$/i.exec(url) ?? [];
  if (!subtype || !payload) throw new GuidedError("data URL must be image/<ext>;base64,…");
  const bytes = Buffer.from(payload, "base64");
  if (bytes.length === 0 || bytes.length > MAX_IMAGE_BYTES) throw new GuidedError("image is empty or exceeds 20MB cap");
  return { bytes, ext: subtype.toLowerCase().replace("jpeg", "jpg") };
}

async function fetchImageBytes(address: string, network?: PinnedNetwork): Promise<FileBytes> {
  const { bytes, mediaType, url } = await downloadFromPublicHost(address, { ...DOWNLOAD_RULES, network }).catch(
    (cause) => {
      const refusal = cause instanceof DownloadError && DOWNLOAD_REFUSALS[cause.code];
      throw refusal ? new GuidedError(refusal, { cause }) : cause;
    },
  );
  if (bytes.length === 0) throw new GuidedError("empty image response");
  const named = mediaType.split("/")[1] || /\.([a-z0-9]+)$/.exec(url.pathname.toLowerCase())?.[1] || "png";
  return { bytes, ext: named.replace("jpeg", "jpg").replace(/[^a-z0-9]/g, "") };
}
