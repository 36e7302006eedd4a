/** Checks requests to the program's own servers on this computer. */
import { timingSafeEqual } from "node:crypto";
import type { IncomingMessage } from "node:http";

const LOOPBACK_NAMES = ["127.0.0.1", "localhost", "[::1]"];

/**
 * Options for servers that are only used on this computer. By default, connections are closed after five seconds
 * without a request. If the program was busy for longer, this would happen just when the client sends the next request,
 * which would fail. Clients close idle connections themselves.
 */
export const LOCAL_SERVER = { keepAliveTimeout: 0 };

/** The value of a header. If it occurs several times, this is the first one. */
export function headerOf(request: IncomingMessage, name: string): string | undefined {
  return request.headersDistinct[name]?.[0];
}

/** Refuses requests from web pages, including those whose host name resolves to this computer. */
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

/**
 * Reads the body of a request. Undefined if it is too large. In that case it is still read to the end, because the
 * client might not receive the answer otherwise.
 */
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
