/**
 * Loads pictures, sounds and scripts from the web that are mentioned in foreign texts. An address can contain data that
 * the text's author has read, so a host is only contacted if the person agrees, either for a single file or for all
 * files there.
 */
import { isIP } from "node:net";
import type { Agent } from "undici";
import type { z } from "zod";
import { hostOf, isBlockedHostName, isBlockedRemoteAddress } from "../../machine/index.ts";
import type { WebFile, WebFileRequestSchema } from "../../shared/conversation/index.ts";
import { isSvgDrawable, MIB } from "../../shared/index.ts";
import type { Backend } from "../base/index.ts";
import { allowsWebHost, keepGrant } from "../interactions/index.ts";
import { loadUndici, proxyAgentFor, vettedLookup } from "../network/index.ts";

const MAX_BYTES = 32 * MIB;
const TIMEOUT_MS = 20_000;
const MAX_REDIRECTS = 5;
const MISSING = { state: "missing" } as const;

let publicAgent: Agent | undefined;

/**
 * An HTTP agent that refuses addresses on this computer and in the office's network, whatever host name refers to them.
 */
async function directAgent(): Promise<Agent> {
  const { Agent } = await loadUndici();
  publicAgent ??= new Agent({
    connect: { lookup: vettedLookup(isBlockedRemoteAddress, () => new Error("The host is not public")) },
  });
  return publicAgent;
}

function isPublic(url: URL): boolean {
  const host = hostOf(url);
  const isKnownToBeNear = isBlockedHostName(host) || (isIP(host) > 0 && isBlockedRemoteAddress(host));
  return /^https?:$/.test(url.protocol) && !url.username && !url.password && !isKnownToBeNear;
}

type Request = z.infer<typeof WebFileRequestSchema>;

export function readWebFile(backend: Backend, request: Request): Promise<WebFile> {
  return read(backend, request).catch(() => MISSING);
}

async function read(backend: Backend, { address, consent }: Request): Promise<WebFile> {
  const first = new URL(address);
  if (!isPublic(first)) return MISSING;
  if (consent === "host" && !allowsWebHost(backend, first.host)) keepGrant(backend, null, "load-from-web", first.host);
  const signal = AbortSignal.timeout(TIMEOUT_MS);
  const undici = await loadUndici();
  let url = first;
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    // A redirect to another host also transfers the address's parameters.
    const isWanted = (consent && url.host === first.host) || allowsWebHost(backend, url.host);
    if (!isWanted) return { state: "unasked", address: url.href, host: url.host };
    const dispatcher = (await proxyAgentFor(backend, url)) ?? (await directAgent());
    const response = await undici.fetch(url, { dispatcher, signal, redirect: "manual" });
    const next = response.headers.get("location");
    if (response.status < 300 || response.status >= 400 || !next) {
      const mediaType = response.headers.get("content-type")?.replace(/;.*/, "").trim().toLowerCase() ?? "";
      const bytes = response.ok ? await bounded(response.body ?? []) : undefined;
      if (!bytes || (mediaType.includes("svg") && !isSvgDrawable(bytes.toString()))) return MISSING;
      return { state: "here", mediaType, contentBase64: bytes.toString("base64") };
    }
    await response.body?.cancel();
    if (!URL.canParse(next, url) || !isPublic(new URL(next, url))) break;
    url = new URL(next, url);
  }
  return MISSING;
}

async function bounded(body: AsyncIterable<Uint8Array> | Iterable<Uint8Array>): Promise<Buffer | undefined> {
  const pieces: Uint8Array[] = [];
  let length = 0;
  for await (const piece of body) {
    length += piece.length;
    if (length > MAX_BYTES) return undefined;
    pieces.push(piece);
  }
  return Buffer.concat(pieces, length);
}
