/** Ends MCP sessions. Their leases and capabilities stay valid. */

import { sha256 } from "../../../machine/index.ts";
import { compact, ended, runUnobserved } from "../../../shared/index.ts";
import type { McpSession, McpSessionCloseEvent, Server } from "./records.ts";

const FINGERPRINT_DIGITS = 8;

export async function closeSession(server: Server, session: McpSession, reason: McpSessionCloseEvent["reason"]) {
  if (!server.sessions.has(session)) return;
  session.closeReason ??= reason;
  await ended(session.mcp.close());
  forgetSession(server, session);
}

export function forgetSession({ sessions, settings, focused }: Server, session: McpSession): void {
  if (!sessions.delete(session)) return;
  const capability = session.presented ?? focused?.capability;
  const event = compact<McpSessionCloseEvent>({
    event: "close",
    reason: session.closeReason ?? "transport-closed",
    sessionId: session.transport.sessionId,
    capabilityFingerprint: capability && sha256(capability).slice(0, FINGERPRINT_DIGITS),
    active: session.active,
    calls: session.calls,
    idleMs: Math.max(0, settings.now() - session.lastActivity),
  });
  runUnobserved(() => settings.onSessionLog?.(event));
}

/** Ends sessions without requests. An open event stream counts as a request. */
export function sweepIdleSessions(server: Server): void {
  const { now, sessionIdleTtlMs } = server.settings;
  for (const session of server.sessions) {
    const isIdle = session.active === 0 && now() - session.lastActivity > sessionIdleTtlMs;
    if (isIdle) void closeSession(server, session, "sweep-idle");
  }
}
