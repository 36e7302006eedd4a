/** The MCP endpoint. Each request is authorised separately, before it reaches the transport. */
import type { IncomingMessage, ServerResponse } from "node:http";
import { headerOf, tokenMatches } from "../../../machine/index.ts";
import { LivePptxHttpError } from "../errors.ts";
import { liveLease } from "../leases/lifetime.ts";
import { debugLeaseToken } from "./development-mode.ts";
import { authorizeFocused } from "./focused-binding.ts";
import { closeSession } from "./mcp-sessions.ts";
import type { McpSession, Server } from "./records.ts";
import { invalidRequest, presentedCapability, readJson } from "./wire.ts";

export function serveMcp(server: Server, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const sessionId = headerOf(request, "mcp-session-id");
  if (sessionId === undefined) return initializeSession(server, request, response);
  return continueSession(server, sessionId, request, response);
}

async function initializeSession(server: Server, request: IncomingMessage, response: ServerResponse) {
  if (request.method !== "POST") throw new LivePptxHttpError(400, "MCP_SESSION_REQUIRED", "Mcp-Session-Id is required");
  const presented = presentedCapability(request) ?? (await debugLeaseToken(server));
  if (!presented && server.settings.authMode !== "none") throw unauthorized("Missing PPT session capability");
  await authorize(server, presented);
  const { createSession } = await import("./new-session.ts");
  const body = await readJson(request);
  const session = createSession(server, presented, body);
  if (!session) throw invalidRequest("A valid initialize request is required");
  try {
    await session.mcp.connect(session.transport);
    await session.transport.handleRequest(request, response, body);
  } catch (error) {
    await closeSession(server, session, "initialize-error");
    throw error;
  }
  if (!session.transport.sessionId) await closeSession(server, session, "initialize-no-session");
}

async function continueSession(server: Server, sessionId: string, request: IncomingMessage, response: ServerResponse) {
  const session = [...server.sessions].find(({ transport }) => transport.sessionId === sessionId);
  if (!session) throw unknownSession();
  if (!mayUse(server, session, request)) throw unauthorized("PPT session capability does not match the MCP session");
  const calls = request.method === "POST" ? 1 : 0;
  const body = calls ? await readJson(request) : undefined;
  if (!server.sessions.has(session)) throw unknownSession();
  if (request.method === "DELETE") session.closeReason ??= "client-delete";

  session.active++;
  session.calls += calls;
  try {
    await authorize(server, session.presented);
    await session.transport.handleRequest(request, response, body);
  } finally {
    session.active--;
    session.calls -= calls;
    session.lastActivity = server.settings.now();
  }
  if (request.method === "DELETE") await closeSession(server, session, "client-delete");
}

function mayUse(server: Server, { presented }: McpSession, request: IncomingMessage): boolean {
  if (server.settings.authMode === "none" || !presented || presented === server.debugLeaseToken) return true;
  return tokenMatches(presentedCapability(request), presented);
}

/** Authorises a request. For a lease, the document is only checked by each tool call, since a lease may have none. */
async function authorize(server: Server, presented: string | undefined): Promise<void> {
  if (!presented) await authorizeFocused(server);
  else if (!liveLease(server.leases, presented)) server.settings.adapter.documentId(presented);
}

function unauthorized(message: string): LivePptxHttpError {
  return new LivePptxHttpError(401, "CAPABILITY_INVALID", message);
}

function unknownSession(): LivePptxHttpError {
  return new LivePptxHttpError(404, "MCP_SESSION_UNKNOWN", "Unknown session");
}
