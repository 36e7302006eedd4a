/** The local HTTP server with its access control and its routes. */
import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { headerOf, isLocalRequest, LOCAL_SERVER, readBody, tokenMatches } from "../../machine/index.ts";
import { errorMessage, isRecord, MIB } from "../../shared/index.ts";
import { surfaceHandle, taskUsageSnapshot } from "../../shared/surfaces/index.ts";
import { isXlsxRuntimeIdentity, xlsxToolProfileSchema } from "../../shared/workbook/index.ts";
import { Callers } from "./callers.ts";
import { publicFailure } from "./failures.ts";
import type { XlsxAgentIdentity, XlsxMcpHost } from "./host.ts";
import { XLSX_CAPABILITY_HEADER, XLSX_PROCESS_TOKEN_HEADER } from "./portable.ts";

const MAX_BODY_BYTES = 16 * MIB;

interface XlsxMcpServerOptions {
  readonly host: XlsxMcpHost;
  /** The port. 0 chooses any free one. */
  readonly port: number;
  /** The secret with which a program can give agents access. */
  readonly processToken: string;
}

export interface XlsxMcpServer {
  readonly port: number;
  readonly url: string;
  close(): Promise<void>;
}

interface Server extends XlsxMcpServerOptions {
  readonly callers: Callers;
}

type Route = (server: Server, fields: Readonly<Record<string, unknown>>) => unknown;

/** The routes that need the process token. */
const ROUTES = new Map<string | undefined, Route>([
  ["/bootstrap", bootstrap],
  ["/release", release],
  ["/open", open],
  ["/describe", describe],
  ["/save", save],
  ["/remember", remember],
  ["/recall", recall],
]);

export async function startRelayXlsxMcp(options: XlsxMcpServerOptions): Promise<XlsxMcpServer> {
  const server: Server = { ...options, callers: new Callers() };
  const http = createServer(LOCAL_SERVER, (request, response) => {
    answer(server, request, response).catch((error) => {
      request.resume();
      const { status, code } = publicFailure(error);
      refuse(response, status, code);
    });
  });
  await once(http.listen(options.port, "127.0.0.1"), "listening");
  // If a connection can't be accepted, the socket emits an error, which must not end the program.
  http.on("error", () => {});
  const address = http.address();
  const port = typeof address === "object" && address ? address.port : options.port;
  return {
    port,
    url: `http://127.0.0.1:${port}/mcp`,
    async close() {
      const closed = once(http, "close");
      http.close();
      http.closeAllConnections();
      await closed;
    },
  };
}

async function answer(server: Server, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const { url, method } = request;
  if (!isLocalRequest(request)) return refuse(response, 403, "XLSX_LOCAL_REQUEST_REQUIRED");
  if (url === "/mcp") return serveMcp(server, request, response);
  const route = ROUTES.get(url);
  if (method !== "POST" || !(route || url === "/task-usage")) return void response.writeHead(404).end();
  if (!tokenMatches(headerOf(request, XLSX_PROCESS_TOKEN_HEADER), server.processToken))
    return refuse(response, 403, "XLSX_PROCESS_TOKEN_INVALID");
  if (!route) return updateTaskUsage(server, request, response);
  const fields = JSON.parse(String(await readBody(request, MAX_BODY_BYTES)));
  if (!isRecord(fields)) throw new Error("invalid IPC body");
  sendJson(response, 200, (await route(server, fields)) ?? null);
}

function sendJson(response: ServerResponse, status: number, body: unknown): void {
  if (response.headersSent || response.destroyed) return;
  response.writeHead(status, { "content-type": "application/json" }).end(JSON.stringify(body));
}

function refuse(response: ServerResponse, status: number, code: string): void {
  sendJson(response, status, { error: code });
}

/** Returns the token for `/mcp`, and the workbook that the agent gets. */
function bootstrap({ host, callers }: Server, fields: Readonly<Record<string, unknown>>) {
  const agent = identityIn(fields);
  const { identity, ...workbook } = host.describeWorkbook(agent);
  return { workbook, capability: callers.admit({ ...agent, workbook: identity }) };
}

function identityIn({
  threadId,
  invocationId,
  surface,
  toolProfile,
}: Readonly<Record<string, unknown>>): XlsxAgentIdentity {
  if (!isXlsxRuntimeIdentity(threadId)) throw new Error("No active workbook: the thread is malformed");
  return {
    threadId,
    clientId: typeof invocationId === "string" ? invocationId : undefined,
    surface: surfaceHandle.optional().parse(surface),
    toolProfile: xlsxToolProfileSchema.catch("edit").parse(toolProfile),
  };
}

function callerIn({ callers }: Server, { capability }: Readonly<Record<string, unknown>>) {
  const caller = isXlsxRuntimeIdentity(capability) && callers.find(capability);
  if (!caller) throw new Error("Xlsx capability is revoked or expired");
  return caller;
}

function release({ callers }: Server, { capability }: Readonly<Record<string, unknown>>): void {
  if (isXlsxRuntimeIdentity(capability)) callers.dismiss(capability);
}

function describe(server: Server, fields: Readonly<Record<string, unknown>>) {
  const { title, path } = server.host.describeWorkbook(callerIn(server, fields).agent);
  return { title, path };
}

async function save(server: Server, fields: Readonly<Record<string, unknown>>) {
  return { path: await server.host.saveWorkbook(callerIn(server, fields).agent) };
}

/** Returns what the agent knows about its workbook, for its next session. */
async function remember(server: Server, fields: Readonly<Record<string, unknown>>) {
  return (await server.host.callWorkbook(callerIn(server, fields).agent, "remember", {})).result;
}

async function recall(server: Server, { known, isCertain, ...fields }: Readonly<Record<string, unknown>>) {
  await server.host.callWorkbook(callerIn(server, fields).agent, "recall", { known, isCertain });
}

/** This route also returns the reason of an error, since the agent can often solve the problem. */
async function open({ host }: Server, { path, threadId }: Readonly<Record<string, unknown>>) {
  if (!host.openWorkbook || !isXlsxRuntimeIdentity(threadId) || typeof path !== "string")
    throw new Error("Workbooks can't be opened here");
  try {
    return { surface: await host.openWorkbook(path, threadId) };
  } catch (error) {
    return { error: errorMessage(error) };
  }
}

async function updateTaskUsage({ host }: Server, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const refuseUsage = (status: number) => refuse(response, status, "XLSX_SURFACE_UNAVAILABLE");
  const body = await readBody(request, MAX_BODY_BYTES);
  if (!body) return refuseUsage(413);
  let usage: ReturnType<typeof taskUsageSnapshot.parse>;
  try {
    usage = taskUsageSnapshot.parse(JSON.parse(String(body)));
  } catch {
    return refuseUsage(400);
  }
  if (!host.updateTaskUsage) return refuseUsage(503);
  try {
    host.updateTaskUsage(usage);
  } catch (error) {
    return refuseUsage(isRecord(error) && error.status === 503 ? 503 : 409);
  }
  sendJson(response, 200, { ok: true });
}

async function serveMcp(server: Server, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const caller = server.callers.find(headerOf(request, XLSX_CAPABILITY_HEADER));
  if (!caller) return refuse(response, 401, "XLSX_CAPABILITY_INVALID");
  // The server has no sessions, and never sends messages by itself.
  if (request.method !== "POST") return void response.writeHead(405, { allow: "POST" }).end();
  const { serveCall } = await import("./protocol.ts");
  await serveCall(server.host, caller, request, response);
}
