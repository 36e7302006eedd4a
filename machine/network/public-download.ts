/**
 * Downloads a file from an address that comes from others. Its size is limited, and each redirect is checked before it
 * is followed.
 */
import type { IncomingMessage, OutgoingHttpHeaders } from "node:http";
import { CodedError, errorMessage } from "../../shared/index.ts";
import { type PinnedNetwork, publicAddressOf, SYSTEM_NETWORK } from "./pinned-network.ts";

export type DownloadErrorCode =
  | "SCHEME_REFUSED"
  | "CREDENTIALS_REFUSED"
  | "HOST_UNKNOWN"
  | "HOST_NOT_PUBLIC"
  | "REDIRECT_REFUSED"
  | "BAD_STATUS"
  | "TYPE_REFUSED"
  | "TOO_LARGE";

/** The error for a refused download. Failed connections and timeouts have their own errors. */
export class DownloadError extends CodedError<DownloadErrorCode> {}

interface DownloadRules {
  readonly maxBytes: number;
  readonly maxRedirects: number;
  /** The time limit for each request with its body. */
  readonly timeoutMs: number;
  /** The time limit is for each piece of the body, so that a slow connection can load a large file. */
  readonly isIdleLimit?: boolean;
  /** Called before the body is read. */
  readonly acceptsType?: (mediaType: string) => boolean;
  readonly httpsOnly?: boolean;
  /** The headers for each request, including those after redirects. */
  readonly headers?: (url: URL) => OutgoingHttpHeaders;
  readonly network?: PinnedNetwork;
}

export interface Download {
  /** The body, which may be empty. */
  readonly bytes: Buffer;
  /** The type in lower case and without parameters. Empty if the server didn't send one. */
  readonly mediaType: string;
  /** The address after all redirects. */
  readonly url: URL;
}

export async function downloadFromPublicHost(address: string, rules: DownloadRules): Promise<Download> {
  const { network = SYSTEM_NETWORK } = rules;
  let url = new URL(address);
  for (let redirects = 0; ; redirects++) {
    const pinned = await vet(url, rules);
    const limit = new AbortController();
    const timer = setTimeout(() => limit.abort(), rules.timeoutMs);
    const onPiece = () => void (rules.isIdleLimit && timer.refresh());
    let response: IncomingMessage | undefined;
    try {
      response = await network.request(url, pinned, { headers: rules.headers?.(url), signal: limit.signal });
      onPiece();
      const { statusCode = 0, headers } = response;
      if (statusCode >= 300 && statusCode < 400) {
        if (!headers.location || redirects >= rules.maxRedirects || !URL.canParse(headers.location, url.href)) {
          throw new DownloadError("REDIRECT_REFUSED", "Too many redirects, or one without a target");
        }
        url = new URL(headers.location, url);
        continue;
      }
      if (statusCode < 200 || statusCode >= 300) throw new DownloadError("BAD_STATUS", `HTTP ${statusCode}`);
      const mediaType = (headers["content-type"] ?? "").replace(/;.*/, "").trim().toLowerCase();
      if (rules.acceptsType?.(mediaType) === false) throw new DownloadError("TYPE_REFUSED", `The type is ${mediaType}`);
      return { bytes: await boundedBody(response, rules.maxBytes, onPiece), mediaType, url };
    } finally {
      clearTimeout(timer);
      response?.destroy();
    }
  }
}

async function vet(url: URL, { httpsOnly, network }: DownloadRules): Promise<string> {
  if (url.protocol !== "https:" && (httpsOnly || url.protocol !== "http:")) {
    throw new DownloadError("SCHEME_REFUSED", `The scheme ${url.protocol} is not accepted`);
  }
  if (url.username || url.password) throw new DownloadError("CREDENTIALS_REFUSED", "The address holds credentials");
  const address = await publicAddressOf(url, network).catch((cause) => {
    throw new DownloadError("HOST_UNKNOWN", errorMessage(cause), { cause });
  });
  if (!address) throw new DownloadError("HOST_NOT_PUBLIC", "The host is not public");
  return address;
}

async function boundedBody(response: IncomingMessage, maxBytes: number, onPiece: () => void): Promise<Buffer> {
  const tooLarge = () => new DownloadError("TOO_LARGE", `The body exceeds ${maxBytes} bytes`);
  if (Number(response.headers["content-length"]) > maxBytes) throw tooLarge();
  const chunks: Buffer[] = [];
  let total = 0;
  for await (const chunk of response) {
    onPiece();
    total += chunk.length;
    if (total > maxBytes) throw tooLarge();
    chunks.push(chunk);
  }
  return Buffer.concat(chunks, total);
}
