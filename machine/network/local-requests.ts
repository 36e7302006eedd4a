/** What the program's own loopback servers ask of a request. */
import { timingSafeEqual } from "node:crypto";
import type { IncomingMessage } from "node:http";

const LOOPBACK_NAMES = ["127.0.0.1", "localhost", "[::1]"];

/**
 * Options for servers that are only used on this computer. By default, connections are closed after five seconds
 * without a request. If the program was busy for longer, this would happen just when the client sends the next request,
 * which would fail. Clients close idle connections themselves.
 */
export const LOCAL_SERVER = { keepAliveTimeout: 0 };

/** A repeated header counts with its first value. */
export function headerOf(request: IncomingMessage, name: string): string | undefined {
  return request.headersDistinct[name]?.[0];
}

/** Keeps out web pages, also one whose name has been made to resolve to this machine. */
export function isLocalRequest({ headers: { host, origin }, socket }: IncomingMessage): boolean {
  const hosts = LOOPBACK_NAMES.map((name) => `${name}:${socket.localPort}`);
  const isOwnOrigin = origin === undefined || hosts.some((own) => origin === `http://${own}`);
  return isOwnOrigin && hosts.some((own) => own === host);
}

export function tokenMatches(presented: string | undefined, expected: string): boolean {
  if (!presented || !expected) return false;
  const [given, wanted] = [Buffer.from(presented), Buffer.from(expected)];
  return given.length === wanted.length && timingSafeEqual(given, wanted);
}

/** Nothing for a body that is larger. That is read to its end all the same, or the client may never hear the refusal. */
export async function readBody(request: IncomingMessage, maxBytes: number): Promise<Buffer | undefined> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request) {
    size += chunk.length;
    if (size > maxBytes) chunks.length = 0;
    else chunks.push(chunk);
  }
  return size > maxBytes ? undefined : Buffer.concat(chunks);
}
