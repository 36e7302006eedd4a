/** Reads the pictures of slides that a page has drawn for an export or a print job. */
import { readFile } from "node:fs/promises";
import type { IngressKind } from "../../../../pptx-runtime/contract/index.ts";
import { streamOwner } from "../../ipc/index.ts";
import type { Caller } from "../messages/internal-handlers.ts";

const MAX_PAGES = 1000;
const BASE64 = /^[A-Za-z0-9+/]*={0,2}$/;

type PageSource = { readonly pngsBase64: readonly string[] } | { readonly streamToken: string };

/** Reads a picture. Each is only read when it is needed, so that a long deck is never in memory as a whole. */
export type RenderedPage = () => Promise<Uint8Array>;

/**
 * Calls `use` with the pictures. If they aren't available, this throws. If `use` fails, the failure is returned, so
 * that the page can show it.
 */
export async function withRenderedPages<Answer>(
  { host, entry }: Caller,
  kind: IngressKind,
  source: PageSource,
  use: (pages: readonly RenderedPage[]) => Promise<Answer>,
): Promise<Answer | { ok: false; error: string }> {
  const run = (pages: RenderedPage[]) => use(pages).catch((error) => ({ ok: false, error: String(error) }) as const);
  if ("pngsBase64" in source) {
    if (source.pngsBase64.length > MAX_PAGES) throw new TypeError(`pngsBase64 must contain 1..${MAX_PAGES} pages`);
    return run(source.pngsBase64.map((text, index) => async () => decode(text, index)));
  }
  const lease = host.streams.acquire(source.streamToken, streamOwner(host, entry), kind);
  try {
    return await run(lease.paths.map((path) => () => readFile(path)));
  } finally {
    await lease.release();
  }
}

function decode(text: string, index: number): Uint8Array {
  if (!BASE64.test(text)) throw new TypeError(`page ${index + 1} is not base64`);
  return Buffer.from(text, "base64");
}
