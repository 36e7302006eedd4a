/**
 * Serves a deck's large videos and sounds to its pages. Each address belongs to a grant, which expires and can be
 * revoked.
 */
import { randomBytes } from "node:crypto";
import { clamp, getOrCreate, MIB } from "../../../../shared/index.ts";

export const PPTX_MEDIA_SCHEME = "quorvel-pptx-media";

const MINUTE_MS = 60_000;
const GRANT_LIFE_MS = 10 * MINUTE_MS;
const VIEW_BUDGET_WINDOW_MS = 10 * MINUTE_MS;
const MAX_GLOBAL_STREAMS = 8;
const MAX_VIEW_STREAMS = 2;
const MAX_RANGES_PER_MINUTE = 120;
const MIN_TOTAL_SERVED_BYTES = 256 * MIB;
const MAX_TOTAL_SERVED_BYTES = 2048 * MIB;
const MAX_VIEW_SERVED_BYTES = 4096 * MIB;
const CHUNK_BYTES = MIB / 2;

export interface MediaGrantRequest {
  readonly owner: number;
  readonly viewToken: string;
  readonly mime: string;
  /** The content, which is the package's own buffer and never changes. */
  readonly bytes: Uint8Array;
  isCurrent(): boolean;
}

interface MediaGrant extends MediaGrantRequest {
  readonly token: string;
  expiresAt: number;
  rangeWindowStartedAt: number;
  rangeCount: number;
  servedBytes: number;
}

export class PptxMediaProtocolBroker {
  readonly #grants = new Map<string, MediaGrant>();
  /** The amounts of data that were sent recently, by view token. */
  readonly #budgets = new Map<string, { owner: number; startedAt: number; servedBytes: number }>();
  readonly #streams = new Set<{ owner: number }>();
  readonly #now: () => number;
  readonly #maxViewServedBytes: number;

  constructor({ now = Date.now, maxViewServedBytes = MAX_VIEW_SERVED_BYTES } = {}) {
    this.#now = now;
    this.#maxViewServedBytes = maxViewServedBytes;
  }

  issue(request: MediaGrantRequest): string {
    const now = this.#sweepExpired();
    const token = randomBytes(32).toString("base64url");
    const counts = { rangeWindowStartedAt: now, rangeCount: 0, servedBytes: 0 };
    this.#grants.set(token, { ...request, ...counts, token, expiresAt: now + GRANT_LIFE_MS });
    return `${PPTX_MEDIA_SCHEME}://resource/${token}`;
  }

  revokeView(owner: number): void {
    for (const kept of [this.#grants, this.#budgets]) {
      for (const [key, entry] of kept) if (entry.owner === owner) kept.delete(key);
    }
  }

  dispose(): void {
    this.#grants.clear();
    this.#budgets.clear();
  }

  handle({ url, method, headers }: Pick<Request, "url" | "method" | "headers">): Response {
    const now = this.#sweepExpired();
    if (!URL.canParse(url)) return answer(400);
    const [, token] = /^quorvel-pptx-media:\/\/resource\/([\w-]{43})$/.exec(url) ?? [];
    if (!token) return answer(404);
    if (method !== "GET" && method !== "HEAD") return answer(405, { Allow: "GET, HEAD" });
    const grant = this.#grants.get(token);
    if (!grant) return answer(404);
    if (!isCurrent(grant)) return this.#withdraw(grant, 404);
    // The grant is extended, since a long video requests ranges for as long as it is played.
    grant.expiresAt = now + GRANT_LIFE_MS;

    const asked = headers.get("Range");
    if (asked !== null && countRange(grant, now) > MAX_RANGES_PER_MINUTE) return this.#withdraw(grant, 429);
    const size = grant.bytes.length;
    const range = asked === null ? { start: 0, end: size - 1 } : parseSingleRange(asked, size);
    if (!range) return answer(416, { "Content-Range": `bytes */${size}` });
    const body = method === "GET" ? this.#admit(grant, range, now) : null;
    if (body instanceof Response) return body;
    const described = {
      "Accept-Ranges": "bytes",
      "Content-Length": String(range.end - range.start + 1),
      "Content-Type": grant.mime,
      ...(asked !== null && { "Content-Range": `bytes ${range.start}-${range.end}/${size}` }),
    };
    return answer(asked === null ? 200 : 206, described, body);
  }

  /** Returns the response's body, or a refusal if a limit is exceeded. */
  #admit(grant: MediaGrant, { start, end }: ByteRange, now: number): ReadableStream | Response {
    const { owner, viewToken, bytes } = grant;
    const length = end - start + 1;
    const view = getOrCreate(this.#budgets, viewToken, () => ({ owner, startedAt: now, servedBytes: 0 }));
    const allowed = clamp(4 * bytes.length, MIN_TOTAL_SERVED_BYTES, MAX_TOTAL_SERVED_BYTES);
    if (grant.servedBytes + length > allowed || view.servedBytes + length > this.#maxViewServedBytes) {
      return this.#withdraw(grant, 429);
    }
    const ofOwner = [...this.#streams].filter((stream) => stream.owner === owner);
    if (this.#streams.size >= MAX_GLOBAL_STREAMS || ofOwner.length >= MAX_VIEW_STREAMS) return answer(429);
    grant.servedBytes += length;
    view.servedBytes += length;
    const stream = { owner };
    this.#streams.add(stream);
    return inChunks(bytes.subarray(start, end + 1), () => this.#streams.delete(stream));
  }

  #withdraw({ token }: MediaGrant, status: number): Response {
    this.#grants.delete(token);
    return answer(status);
  }

  /** Deletes expired grants. Returns the present time. */
  #sweepExpired(): number {
    const now = this.#now();
    for (const [token, { expiresAt }] of this.#grants) if (expiresAt <= now) this.#grants.delete(token);
    for (const [key, { startedAt }] of this.#budgets) {
      if (now - startedAt >= VIEW_BUDGET_WINDOW_MS) this.#budgets.delete(key);
    }
    return now;
  }
}

function isCurrent(grant: MediaGrant): boolean {
  try {
    return grant.isCurrent();
  } catch {
    return false;
  }
}

function countRange(grant: MediaGrant, now: number): number {
  if (now - grant.rangeWindowStartedAt >= MINUTE_MS) Object.assign(grant, { rangeWindowStartedAt: now, rangeCount: 0 });
  return ++grant.rangeCount;
}

function inChunks(bytes: Uint8Array, release: () => void): ReadableStream {
  let sent = 0;
  const pull = (controller: ReadableStreamDefaultController) => {
    if (sent < bytes.length) controller.enqueue(new Uint8Array(bytes.subarray(sent, sent + CHUNK_BYTES)));
    else {
      release();
      controller.close();
    }
    sent += CHUNK_BYTES;
  };
  return new ReadableStream({ pull, cancel: release }, { highWaterMark: 0 });
}

function answer(status: number, headers: Record<string, string> = {}, body: ReadableStream | null = null): Response {
  const always = { "Cache-Control": "no-store", "X-Content-Type-Options": "nosniff" };
  return new Response(body, { status, headers: { ...always, ...headers } });
}

/** A range of bytes, with both ends included. */
interface ByteRange {
  readonly start: number;
  readonly end: number;
}

/** Parses a range header. Undefined if it is malformed, names several ranges or can't be satisfied. */
function parseSingleRange(raw: string, size: number): ByteRange | undefined {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(raw.trim()) ?? [];
  if ((!first && !last) || ![first, last].every((digits) => Number.isSafeInteger(Number(digits)))) return undefined;
  const start = first ? Number(first) : Math.max(size - Number(last), 0);
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1;
  return start <= end ? { start, end } : undefined;
}
