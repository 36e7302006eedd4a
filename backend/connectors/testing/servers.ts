/** The test server for stock at an address. */
import { randomUUID } from "node:crypto";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { SSEServerTransport } from "@modelcontextprotocol/sdk/server/sse.js";
import { StreamableHTTPServerTransport } from "@modelcontextprotocol/sdk/server/streamableHttp.js";
import { onTestFinished } from "vitest";
import { asObject } from "../../../ai-core/index.ts";
import { freePort } from "../../../e2e/driver/free-port.ts";
import { stockServer } from "./stock-server.ts";

type Handler = (request: IncomingMessage, response: ServerResponse, message?: unknown) => Promise<void>;

/** Starts a server and returns its port. It closes with the test. */
export async function listening(server: Server): Promise<number> {
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return (server.address() as AddressInfo).port;
}

/** Starts a server that requires the token "Bearer open". It uses either the current protocol or the first one. */
export async function stockSite(kind: "streamable" | "sse") {
  let handle: Handler = kind === "sse" ? firstProtocol() : todaysProtocol();
  const server = createServer((request, response) => {
    if (request.headers.authorization === "Bearer open") void handle(request, response);
    else response.writeHead(401).end();
  });
  // A port that the system assigns could be in use by another program when the server is started again.
  const port = Number(await freePort());
  const open = () => new Promise<void>((resolve) => server.listen(port, "127.0.0.1", resolve));
  await open();
  const close = () => {
    server.closeAllConnections();
    server.close();
  };
  onTestFinished(close);
  return {
    url: `http://127.0.0.1:${port}/mcp`,
    close,
    reopen: open,
    /** Deletes all sessions, like a restart. */
    forgetSessions() {
      handle = todaysProtocol();
    },
  };
}

/**
 * Starts a server with a login, to which the person agrees at once. The methods in `forAnyone` don't need it. `revoke`
 * ends all logins.
 */
export async function stockSiteWithLogin(forAnyone: readonly string[] = []) {
  let token = randomUUID();
  const handle = todaysProtocol();
  const server = createServer((request, response) => void answer(request, response));
  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname, searchParams } = new URL(request.url ?? "", origin);
    const json = (value: unknown) =>
      void response.writeHead(200, { "Content-Type": "application/json" }).end(JSON.stringify(value));
    if (pathname.startsWith("/.well-known/oauth-protected-resource"))
      return json({ resource: `${origin}/mcp`, authorization_servers: [origin] });
    if (pathname.startsWith("/.well-known/"))
      return json({
        issuer: origin,
        authorization_endpoint: `${origin}/authorize`,
        token_endpoint: `${origin}/token`,
        registration_endpoint: `${origin}/register`,
        response_types_supported: ["code"],
        code_challenge_methods_supported: ["S256"],
      });
    if (pathname === "/register") return json({ ...asObject(JSON.parse(await text(request))), client_id: "c" });
    if (pathname === "/authorize") {
      const back = new URL(searchParams.get("redirect_uri") ?? "");
      back.search = new URLSearchParams({ code: "agreed", state: searchParams.get("state") ?? "" }).toString();
      return void response.writeHead(302, { Location: back.href }).end();
    }
    if (pathname === "/token") {
      const isAgreed = new URLSearchParams(await text(request)).get("code") === "agreed";
      if (isAgreed) return json({ access_token: token, token_type: "Bearer" });
      return void response.writeHead(400).end('{"error":"invalid_grant"}');
    }
    const message = request.method === "POST" ? asObject(JSON.parse(await text(request))) : undefined;
    const isLoggedIn = request.headers.authorization === `Bearer ${token}`;
    if (isLoggedIn || forAnyone.includes(String(message?.method))) return await handle(request, response, message);
    response.writeHead(401, { "WWW-Authenticate": "Bearer" }).end();
  }
  const origin = `http://127.0.0.1:${await listening(server)}`;
  return {
    url: `${origin}/mcp`,
    revoke() {
      token = randomUUID();
    },
    token: () => token,
  };
}

function todaysProtocol(): Handler {
  const sessions = new Map<string, StreamableHTTPServerTransport>();
  return async (request, response, message) => {
    const id = String(request.headers["mcp-session-id"] ?? "");
    const known = sessions.get(id);
    if (id && !known) return void response.writeHead(404).end();
    const transport =
      known ??
      new StreamableHTTPServerTransport({
        sessionIdGenerator: randomUUID,
        onsessioninitialized: (session) => void sessions.set(session, transport),
      });
    if (!known) await stockServer({ credential: "a guest" }).connect(transport);
    await transport.handleRequest(request, response, message);
  };
}

function firstProtocol(): Handler {
  const sessions = new Map<string, SSEServerTransport>();
  return async (request, response) => {
    const session = new URL(request.url ?? "", "http://localhost").searchParams.get("sessionId");
    if (session) return await sessions.get(session)?.handlePostMessage(request, response);
    if (request.method !== "GET") return void response.writeHead(405).end();
    const transport = new SSEServerTransport("/mcp", response);
    sessions.set(transport.sessionId, transport);
    await stockServer({ credential: "an old guest" }).connect(transport);
  };
}
