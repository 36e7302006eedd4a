/** Checks the credentials of a request. A user id alone isn't one. */
import { timingSafeEqual } from "node:crypto";
import type { IncomingHttpHeaders } from "node:http";
import { parse } from "hono/utils/cookie";
import { sha256 } from "../../machine/index.ts";
import { DESKTOP_CAPABILITY_HEADER, SESSION_COOKIE, SESSION_HEADER } from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";
import { findSession } from "./sessions.ts";

/** The sessions in a request. The header and the cookie may have different ones. */
export function sessionsOf(backend: Backend, headers: IncomingHttpHeaders, handshakeToken?: unknown): string[] {
  const tokens = new Set([
    handshakeToken,
    headers.authorization?.match(/^Bearer (.+)$/)?.[1],
    headers[SESSION_HEADER.toLowerCase()],
    parse(headers.cookie ?? "", SESSION_COOKIE)[SESSION_COOKIE],
  ]);
  return [...tokens].flatMap((token) => (typeof token === "string" && findSession(backend, token)) || []);
}

export function sessionOf(...request: Parameters<typeof sessionsOf>): string | undefined {
  return sessionsOf(...request)[0];
}

export function holdsDesktopCapability({ settings }: Backend, headers: IncomingHttpHeaders): boolean {
  const shown = headers[DESKTOP_CAPABILITY_HEADER.toLowerCase()];
  if (!settings.desktopCapability || typeof shown !== "string") return false;
  return timingSafeEqual(Buffer.from(sha256(shown)), Buffer.from(sha256(settings.desktopCapability)));
}
