/**
 * Opens the agents' port. This can happen before the server is loaded, and requests that arrive earlier have to wait.
 */
import { once } from "node:events";
import { createServer, type Server as HttpServer, type RequestListener } from "node:http";
import { LOCAL_SERVER } from "../../../machine/index.ts";
import { compact } from "../../../shared/index.ts";
import { type LivePptxMcpServerOptions, SERVER_DEFAULTS } from "./records.ts";

export interface Door {
  readonly http: HttpServer;
  readonly port: number;
  /** The address of the MCP endpoint. */
  readonly url: string;
  /** Answers all requests from now on, including those that are waiting. */
  answer(listener: RequestListener): void;
  /** Answers the waiting requests with an error. Later ones wait again. */
  refuse(reason: string): void;
}

export async function openDoor(options: Pick<LivePptxMcpServerOptions, "host" | "port">): Promise<Door> {
  const { host, port: wanted } = { ...SERVER_DEFAULTS, ...compact(options) };
  const waiting: Parameters<RequestListener>[] = [];
  const wait: RequestListener = (...request) => void waiting.push(request);
  const http = createServer(LOCAL_SERVER, wait);
  await once(http.listen(wanted, host), "listening");
  // The socket also reports connections that couldn't be accepted, which must not end the program.
  http.on("error", () => {});
  const address = http.address();
  const port = typeof address === "object" && address ? address.port : wanted;
  return {
    http,
    port,
    url: `http://${host}:${port}/mcp`,
    answer(listener) {
      http.off("request", wait).on("request", listener);
      for (const request of waiting.splice(0)) listener(...request);
    },
    refuse(reason) {
      const body = JSON.stringify({ error: { code: "INTERNAL_ERROR", message: reason } });
      for (const [, response] of waiting.splice(0))
        response.writeHead(503, { "content-type": "application/json" }).end(body);
    },
  };
}
