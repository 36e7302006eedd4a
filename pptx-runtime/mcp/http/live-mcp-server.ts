/** The loopback HTTP server: who is admitted, which route answers, and how it starts and stops. */
import { once } from "node:events";
import type { Server as HttpServer, IncomingMessage, ServerResponse } from "node:http";
import { isLocalRequest } from "../../../machine/index.ts";
import { compact, isOneOf } from "../../../shared/index.ts";
import { LivePptxHttpError, requestErrorStatus, serverErrorPayload } from "../errors.ts";
import { createLeases, releaseAllLeases } from "../leases/lifetime.ts";
import { bootstrap, rebind, taskUsage } from "./control-routes.ts";
import { isExAgentDebugEnabled } from "./debug-setting.ts";
import { DISCOVERY_PATHS, traceRequest } from "./development-mode.ts";
import { openDoor } from "./door.ts";
import { recall, release, remember, renew, reportNews, takeOverTyping } from "./lease-routes.ts";
import { serveMcp } from "./mcp-route.ts";
import { closeSession, sweepIdleSessions } from "./mcp-sessions.ts";
import { type LivePptxMcpServerOptions, SERVER_DEFAULTS, type Server } from "./records.ts";
import { sendJson } from "./wire.ts";

const MIN_PROCESS_TOKEN_BYTES = 32;

const POST_ROUTES = new Map([
  ["/task-usage", taskUsage],
  ["/bootstrap", bootstrap],
  ["/rebind", rebind],
  ["/renew", renew],
  ["/release", release],
  ["/remember", remember],
  ["/recall", recall],
  ["/news", reportNews],
  ["/take-over-typing", takeOverTyping],
]);

export interface LivePptxMcpServerHandle {
  readonly port: number;
  /** The address of the MCP endpoint. */
  readonly url: string;
  /** Ends all sessions and leases, and disposes the adapter. If it fails, it can be called again. */
  close(): Promise<void>;
}

export async function startLivePptxMcpServer(options: LivePptxMcpServerOptions): Promise<LivePptxMcpServerHandle> {
  const settings = { ...SERVER_DEFAULTS, ...compact(options) };
  const { openPptxCopy, sessionIdleTtlMs, sessionSweepIntervalMs } = settings;
  if (Buffer.byteLength(settings.processToken) < MIN_PROCESS_TOKEN_BYTES) {
    throw new Error(`Live PPT MCP processToken must contain at least ${MIN_PROCESS_TOKEN_BYTES} bytes`);
  }
  if (![sessionIdleTtlMs, sessionSweepIntervalMs].every((ms) => Number.isFinite(ms) && ms > 0)) {
    throw new RangeError("Live PPT MCP session timing must be positive and finite");
  }
  const leases = openPptxCopy && createLeases({ ...settings, openPptxCopy });
  const server: Server = { settings, leases, sessions: new Set(), closing: false };

  const { http, port, url, answer } = settings.door ?? (await openDoor(settings));
  answer((request, response) => {
    route(server, request, response).catch((error) => {
      request.resume();
      sendJson(response, requestErrorStatus(error), { error: serverErrorPayload(error) });
    });
  });
  const sweep = setInterval(sweepIdleSessions, sessionSweepIntervalMs, server).unref();

  return {
    port,
    url,
    close() {
      clearInterval(sweep);
      return shutDown(server, http);
    },
  };
}

async function route(server: Server, request: IncomingMessage, response: ServerResponse): Promise<void> {
  if (server.closing) throw new LivePptxHttpError(503, "SERVER_QUIESCING", "Live PPT MCP is shutting down");
  if (!isLocalRequest(request)) {
    throw new LivePptxHttpError(403, "LOCAL_REQUEST_REQUIRED", "Loopback same-origin request required");
  }
  const { method, url = "", headers } = request;
  const [path = ""] = url.split("?");
  const answer = method === "POST" && POST_ROUTES.get(path);
  if (answer) return sendJson(response, 200, await answer(server, request));
  if (isExAgentDebugEnabled(server.settings.env)) {
    if (method === "GET" && DISCOVERY_PATHS.includes(path)) {
      return sendJson(response, 200, { resource: `http://${headers.host}/mcp` });
    }
    traceRequest(request, response, path);
  }
  if (path === "/mcp" && isOneOf(method, ["POST", "GET", "DELETE"])) return serveMcp(server, request, response);
  throw new LivePptxHttpError(404, "NOT_FOUND", "Not found");
}

async function shutDown(server: Server, http: HttpServer): Promise<void> {
  server.closing = true;
  await Promise.all([...server.sessions].map((session) => closeSession(server, session, "server-close")));
  if (http.listening) {
    const stopped = once(http.close(), "close");
    http.closeAllConnections();
    await stopped;
  }
  if (server.leases) await releaseAllLeases(server.leases);
  await server.settings.adapter.dispose();
}
