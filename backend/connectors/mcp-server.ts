/** A session with a connector's server. */
import type { Client } from "@modelcontextprotocol/sdk/client/index.js";
import type { Transport } from "@modelcontextprotocol/sdk/shared/transport.js";
import type { CallToolResult, Tool } from "@modelcontextprotocol/sdk/types.js";
import { asObject, type JsonObject } from "../../ai-core/index.ts";
import manifest from "../../package.json" with { type: "json" };
import type { ConnectorTool } from "../../shared/conversation/index.ts";
import { CodedError, deferred, ended, withDeadline } from "../../shared/index.ts";
import type { Backend } from "../base/index.ts";
import { hidingCredentials } from "./credentials.ts";
import { ConnectionFailure } from "./failures.ts";
import type { OrphanGuard } from "./orphan-guard.ts";
import type { StoredConnector } from "./records.ts";
import { remoteFetch, reportingLoginDemands } from "./remote-fetch.ts";
import type { ServerLogin } from "./server-login.ts";

/** The limit for a server's list of tools, which comes in pages and may never end. */
const MAX_TOOLS = 1000;
const MAX_PAGES = 100;

export interface McpServer {
  readonly tools: readonly ConnectorTool[];
  call(name: string, input: JsonObject, signal?: AbortSignal): Promise<CallToolResult>;
  /** Removes the connector's keys from answers. */
  readonly hideKeys: (text: string) => string;
  close(): Promise<void>;
}

interface Events {
  /** Called when the server has closed the connection. */
  onLost(): void;
  onToolsChanged(): void;
}

interface ConnectionAttempt {
  readonly transport: Transport;
  /** Returns the last error output of the program. */
  readonly complaint: () => string;
}

/**
 * Connects to a server. `connector` includes its secrets, and `login` is the person's login, if there is one. Errors
 * are thrown as a `ConnectionFailure`.
 */
export async function openServer(
  backend: Backend,
  guard: OrphanGuard,
  connector: StoredConnector,
  login: ServerLogin | undefined,
  signal: AbortSignal,
  events: Events,
): Promise<McpServer> {
  const secrets = [...connector.env, ...connector.headers].flatMap(({ value, sensitive }) =>
    sensitive && value ? [value] : [],
  );
  let earlier: ConnectionFailure | undefined;
  for (const startAttempt of await attemptsFor(backend, guard, connector, login)) {
    const attempt = startAttempt();
    try {
      return await openBy(attempt, connector, signal, events);
    } catch (error) {
      const failure = ConnectionFailure.of(error, attempt.complaint(), secrets);
      // If both transports fail, the first failure tells more: the second transport is only for older servers.
      if (!failure.mayBeOlderServer) throw earlier ?? failure;
      earlier ??= failure;
    }
  }
  throw earlier ?? new Error("There is no way to this server");
}

async function attemptsFor(
  backend: Backend,
  guard: OrphanGuard,
  { id, transport, command, args, env, url, headers }: StoredConnector,
  login: ServerLogin | undefined,
): Promise<(() => ConnectionAttempt)[]> {
  const valuesOf = (items: StoredConnector["env"]) =>
    Object.fromEntries(items.map(({ key, value = "" }) => [key, value]));
  if (transport === "stdio") {
    const { StdioTransport } = await import("./stdio-transport.ts");
    return [
      () => {
        const transport = new StdioTransport({ command: command ?? "", args, env: valuesOf(env) }, guard);
        return { transport, complaint: () => transport.complaint };
      },
    ];
  }
  const [{ StreamableHTTPClientTransport }, { SSEClientTransport }] = await Promise.all([
    import("@modelcontextprotocol/sdk/client/streamableHttp.js"),
    import("@modelcontextprotocol/sdk/client/sse.js"),
  ]);
  const address = new URL(url ?? "");
  const options = {
    requestInit: { headers: valuesOf(headers) },
    fetch: reportingLoginDemands(remoteFetch(backend), (demand) => backend.connectors.loginDemands.set(id, demand)),
    ...(login && { authProvider: login }),
  };
  return [StreamableHTTPClientTransport, SSEClientTransport].map((Kind) => () => ({
    transport: new Kind(address, options),
    complaint: () => "",
  }));
}

async function openBy(
  { transport }: ConnectionAttempt,
  connector: StoredConnector,
  signal: AbortSignal,
  { onLost, onToolsChanged }: Events,
): Promise<McpServer> {
  const [{ Client }, { ToolListChangedNotificationSchema }] = await Promise.all([
    import("@modelcontextprotocol/sdk/client/index.js"),
    import("@modelcontextprotocol/sdk/types.js"),
  ]);
  const client = new Client({ name: "quorvel", version: manifest.version });
  const { timeoutMs } = connector;
  const patience = { timeout: timeoutMs, signal };
  let isOpen = false;
  try {
    await inTime(client.connect(transport, patience), patience);
    let tools = await listTools(client, patience);
    client.setNotificationHandler(ToolListChangedNotificationSchema, async () => {
      tools = await listTools(client, { timeout: timeoutMs });
      onToolsChanged();
    });
    isOpen = true;
    client.onclose = () => {
      if (isOpen) onLost();
    };
    return {
      get tools() {
        return tools;
      },
      hideKeys: hidingCredentials(connector),
      call: (name, input, signal) => callTool(client, name, input, { timeout: timeoutMs, ...(signal && { signal }) }),
      close() {
        isOpen = false;
        return ended(client.close());
      },
    };
  } catch (error) {
    await ended(client.close());
    throw error;
  }
}

interface Patience {
  readonly timeout: number;
  readonly signal?: AbortSignal;
}

/** Applies the time limit to a connection, since some steps before the first request ignore it. */
async function inTime(work: Promise<void>, { timeout, signal }: Patience): Promise<void> {
  const stopped = deferred();
  const stop = () => stopped.reject(signal?.reason);
  signal?.addEventListener("abort", stop);
  try {
    await withDeadline(Promise.race([work, stopped.promise]), timeout, () => {
      throw new CodedError("ETIMEDOUT", "The server did not answer");
    });
  } finally {
    signal?.removeEventListener("abort", stop);
  }
}

async function listTools(client: Client, patience: Patience): Promise<ConnectorTool[]> {
  if (!client.getServerCapabilities()?.tools) return [];
  const { ListToolsResultSchema } = await import("@modelcontextprotocol/sdk/types.js");
  const tools = new Map<string, ConnectorTool>();
  let cursor: string | undefined;
  for (let pages = 0; pages < MAX_PAGES && tools.size < MAX_TOOLS; pages++) {
    // The client's own `listTools` rejects the whole list if one tool has an invalid output schema.
    const params = cursor === undefined ? {} : { cursor };
    const page = await stoppable(patience.signal, (signal) =>
      client.request({ method: "tools/list", params }, ListToolsResultSchema, { ...patience, signal }),
    );
    // Tools that only start a task and require asking for its result aren't supported.
    const callable = page.tools.filter(({ execution }) => execution?.taskSupport !== "required");
    for (const tool of callable) tools.set(tool.name, toolOf(tool));
    cursor = page.nextCursor;
    if (cursor === undefined) break;
  }
  return [...tools.values()].slice(0, MAX_TOOLS);
}

function toolOf({ name, title, description, inputSchema, annotations }: Tool): ConnectorTool {
  const { $schema: _, ...schema } = asObject(JSON.parse(JSON.stringify(inputSchema)));
  const shown = title ?? annotations?.title;
  return {
    name,
    ...(shown && { title: shown }),
    description: description ?? shown ?? "",
    inputSchema: schema,
    readOnly: annotations?.readOnlyHint === true,
  };
}

async function callTool(client: Client, name: string, input: JsonObject, patience: Patience): Promise<CallToolResult> {
  const { CallToolResultSchema } = await import("@modelcontextprotocol/sdk/types.js");
  const request = { method: "tools/call", params: { name, arguments: input } } as const;
  return stoppable(patience.signal, (signal) =>
    client.request(request, CallToolResultSchema, {
      ...patience,
      signal,
      resetTimeoutOnProgress: true,
      onprogress: () => {},
    }),
  );
}

/**
 * Runs a request that can be cancelled. The protocol's client never removes its listener from a signal, and would
 * cancel requests that were answered long ago.
 */
async function stoppable<T>(signal: AbortSignal | undefined, ask: (signal: AbortSignal) => Promise<T>): Promise<T> {
  signal?.throwIfAborted();
  const own = new AbortController();
  const stop = () => own.abort(signal?.reason);
  signal?.addEventListener("abort", stop);
  try {
    return await ask(own.signal);
  } finally {
    signal?.removeEventListener("abort", stop);
  }
}
