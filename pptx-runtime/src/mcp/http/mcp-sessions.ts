/** Every MCP session has a tool server of its own. Closing one ends neither the lease nor the capability behind it. */
import { randomUUID } from "node:crypto";
import { StreamableHTTPServerTransport } from "@modelcontextprotocol/sdk/server/streamableHttp.js";
import { compact, ended, runUnobserved } from "../../../../shared/index.ts";
import { sha256 } from "../../host-services/index.ts";
import { LivePptxHttpError } from "../errors.ts";
import type { ToolAccess } from "../framework/tool-session.ts";
import { documentCapabilityOf, invocationOf } from "../leases/invocation.ts";
import { liveLease } from "../leases/lifetime.ts";
import { buildLiveMcpServer } from "../tools/build-server.ts";
import { focusedCapability } from "./focused-binding.ts";
import type { McpSession, McpSessionCloseEvent, Server } from "./records.ts";

/**
 * The close event carries only this many leading characters of the capability's digest, so
 * sessions can be matched in a log without the capability itself.
 */
const FINGERPRINT_DIGITS = 8;

/**
 * The session joins the server's set before the client has initialized it. The transport's
 * callbacks may name `session` ahead of its declaration because they run only after it has been
 * assigned.
 */
export function createSession(server: Server, presented: string | undefined): McpSession {
  const { adapter, snapshotSlide, network, now } = server.settings;
  const mcp = buildLiveMcpServer({ adapter, snapshotSlide, network, ...accessOf(server, presented) });
  const transport = new StreamableHTTPServerTransport({
    sessionIdGenerator: randomUUID,
    onsessioninitialized() {
      // Membership of the set is what marks a session as live, so one closed before its handshake
      // is refused here instead of coming up after it was forgotten.
      if (server.closing || !server.sessions.has(session)) {
        throw new LivePptxHttpError(503, "SERVER_QUIESCING", "Session is closed");
      }
    },
  });
  const session: McpSession = { presented, mcp, transport, active: 0, calls: 0, lastActivity: now() };
  server.sessions.add(session);
  transport.onclose = () => forgetSession(server, session);
  return session;
}

/**
 * Capability is a function, so a session with neither a lease nor a presented capability follows
 * the server's focus as it stands at each call.
 */
function accessOf(server: Server, presented: string | undefined): ToolAccess {
  const { leases } = server;
  const lease = liveLease(leases, presented);
  if (!leases || !lease) return { capability: () => presented ?? focusedCapability(server) };
  return { capability: () => documentCapabilityOf(leases, lease), invocation: invocationOf(leases, lease) };
}

export async function closeSession(server: Server, session: McpSession, reason: McpSessionCloseEvent["reason"]) {
  if (!server.sessions.has(session)) return;
  // The reason is set before closing, since the transport's onclose may reach forgetSession first
  // and log it. The first reason stays if two closes overlap.
  session.closeReason ??= reason;
  await ended(session.mcp.close());
  forgetSession(server, session);
}

function forgetSession({ sessions, settings, focused }: Server, session: McpSession): void {
  // Both closeSession and onclose end up here; only the call that really removes the session goes
  // on, which gives one close event per session.
  if (!sessions.delete(session)) return;
  // Without a presented capability, the fingerprint is of the one focused at the time of closing.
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

/** An open event stream counts as a request, and keeps its session. */
export function sweepIdleSessions(server: Server): void {
  const { now, sessionIdleTtlMs } = server.settings;
  for (const session of server.sessions) {
    // The limit itself is still allowed: with a TTL of 60000 ms, a session idle for 60000 stays
    // and one idle for 60001 is closed. Closes are started without waiting for one another.
    const isIdle = session.active === 0 && now() - session.lastActivity > sessionIdleTtlMs;
    if (isIdle) void closeSession(server, session, "sweep-idle");
  }
}
