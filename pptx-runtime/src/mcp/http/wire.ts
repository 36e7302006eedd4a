/** Headers, bodies and answers. */
import { timingSafeEqual } from "node:crypto";
import type { IncomingMessage, ServerResponse } from "node:http";
import { errorMessage, isRecord, MIB } from "../../../../shared/index.ts";
import { LivePptxHttpError } from "../errors.ts";
import { LIVE_MCP_CAPABILITY_HEADER } from "../portable.ts";

/**
 * Counted in bytes as received; a body of exactly this size is still accepted.
 */
const MAX_BODY_BYTES = 2 * MIB;
/**
 * The IPv6 address has its brackets because it is compared with Host and Origin text.
 */
const LOOPBACK_NAMES = ["127.0.0.1", "localhost", "[::1]"];

/** A repeated header counts with its first value. */
export function headerOf(request: IncomingMessage, name: string): string | undefined {
  // Node keys these headers in lower case, so `name` must be lower case too.
  return request.headersDistinct[name]?.[0];
}

export function presentedCapability(request: IncomingMessage): string | undefined {
  // An empty header counts as no capability.
  return headerOf(request, LIVE_MCP_CAPABILITY_HEADER) || undefined;
}

/** Keeps out web pages, also one whose name has been made to resolve to this machine. */
export function isLocalRequest({ headers: { host, origin }, socket }: IncomingMessage): boolean {
  const hosts = LOOPBACK_NAMES.map((name) => `${name}:${socket.localPort}`);
  const isOwnOrigin = origin === undefined || hosts.some((own) => origin === `http://${own}`);
  return isOwnOrigin && hosts.some((own) => own === host);
}

export function tokenMatches(presented: string | undefined, expected: string): boolean {
  if (!presented) return false;
  const [given, wanted] = [Buffer.from(presented), Buffer.from(expected)];
  // The lengths are compared first because timingSafeEqual throws on buffers of unequal length.
  return given.length === wanted.length && timingSafeEqual(given, wanted);
}

/** Nothing for an empty body. */
export async function readJson(request: IncomingMessage): Promise<unknown> {
  const chunks: Buffer[] = [];
  let size = 0;
  // The connection has to outlast a refusal, or the client would never hear it.
  for await (const chunk of request.iterator({ destroyOnReturn: false })) {
    size += chunk.length;
    // Checked before the chunk is kept, so the stored chunks never exceed the limit.
    if (size > MAX_BODY_BYTES) throw new LivePptxHttpError(400, "INTERNAL_ERROR", "request body is too large");
    chunks.push(chunk);
  }
  try {
    // The chunks are joined before decoding, so a character split between two of them survives. A
    // body of only spaces is not empty and fails to parse.
    return size === 0 ? undefined : JSON.parse(Buffer.concat(chunks).toString());
  } catch (error) {
    throw new LivePptxHttpError(400, "INTERNAL_ERROR", errorMessage(error));
  }
}

/**
 * An empty body or a bare value such as 5 reads as no fields, but malformed JSON still throws.
 */
export async function readFields(request: IncomingMessage): Promise<Record<string, unknown>> {
  const body = await readJson(request);
  return isRecord(body) ? body : {};
}

/**
 * Undefined means that no lifetime was requested; 0, 1.5, "60" and null are all refused.
 */
export function requestedTtlMs({ ttlMs }: Record<string, unknown>): number | undefined {
  if (ttlMs === undefined || (typeof ttlMs === "number" && Number.isSafeInteger(ttlMs) && ttlMs > 0)) return ttlMs;
  throw invalidRequest("ttlMs must be a positive integer");
}

export function invalidRequest(message: string): LivePptxHttpError {
  return new LivePptxHttpError(400, "INVALID_REQUEST", message);
}

export function sendJson(response: ServerResponse, status: number, body: object): void {
  // Headers can be written only once, so a late second answer is dropped here instead of throwing.
  if (response.headersSent || response.destroyed) return;
  response.writeHead(status, { "content-type": "application/json; charset=utf-8" }).end(JSON.stringify(body));
}
