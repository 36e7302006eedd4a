/**
 * Processes one MCP message. Nothing is stored between the messages of a client, so each has a server of its own. This
 * module includes the protocol, and is loaded when the first agent connects.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { Server } from "@modelcontextprotocol/sdk/server/index.js";
import { StreamableHTTPServerTransport } from "@modelcontextprotocol/sdk/server/streamableHttp.js";
import { CallToolRequestSchema, ListToolsRequestSchema } from "@modelcontextprotocol/sdk/types.js";
import manifest from "../../package.json" with { type: "json" };
import { ended } from "../../shared/index.ts";
import type { Caller } from "./callers.ts";
import type { XlsxMcpHost } from "./host.ts";
import { callTool } from "./tools/call.ts";
import { toolsFor } from "./tools/definitions.ts";

export async function serveCall(
  host: XlsxMcpHost,
  caller: Caller,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const server = new Server({ name: "quorvel-workbooks", version: manifest.version }, { capabilities: { tools: {} } });
  server.setRequestHandler(ListToolsRequestSchema, () => ({ tools: toolsFor(caller.agent.toolProfile) }));
  server.setRequestHandler(CallToolRequestSchema, ({ params }) =>
    callTool(host, caller, params.name, params.arguments),
  );
  const transport = new StreamableHTTPServerTransport({ enableJsonResponse: true });
  response.once("close", () => ended(server.close()));
  await server.connect(transport);
  await transport.handleRequest(request, response);
}
