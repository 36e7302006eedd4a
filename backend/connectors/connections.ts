/** Manages the connections to connectors, and remembers why others have failed. */
import type { CallToolResult } from "@modelcontextprotocol/sdk/types.js";
import type { JsonObject } from "../../ai-core/index.ts";
import { type McpConnector, MCP_CONNECTOR_ERROR_MESSAGES as TEXTS } from "../../shared/conversation/index.ts";
import { deferred, ended, errorMessage, waitForAll } from "../../shared/index.ts";
import { type Backend, logFailure } from "../base/index.ts";
import { ConnectionFailure, isBroken, isForgotten, isLate, isUnauthorized } from "./failures.ts";
import { mayLogIn, offersLogin } from "./logging-in.ts";
import { type McpServer, openServer } from "./mcp-server.ts";
import { OrphanGuard } from "./orphan-guard.ts";
import {
  allConnectors,
  connectorById,
  credentialStateOf,
  findConnector,
  forPages,
  noteOnConnector,
  withSecrets,
} from "./records.ts";
import type { LoginDemand } from "./remote-fetch.ts";
import { ServerLogin } from "./server-login.ts";
import { shortenedTo } from "./tool-definitions.ts";

declare module "../base/state.ts" {
  interface Backend {
    readonly connectors: ConnectorConnections;
  }
}

export interface ConnectionState extends Pick<McpConnector, "status" | "statusMessage"> {
  /** Whether the server requires a login. */
  readonly needsLogin?: boolean;
}

interface Link {
  readonly attempt: AbortController;
  /** Resolves when the attempt has ended, whether or not it was successful. */
  readonly settled: Promise<void>;
  state: ConnectionState;
  server?: McpServer;
  /** Whether the connection was lost. */
  isLost: boolean;
}

const DISCONNECTED: ConnectionState = { status: "disconnected", statusMessage: null };
const ENDING_MS = 3000;
/** The maximum length of a server's error. Some answer with a whole web page. */
const MAX_REFUSAL_LENGTH = 2000;
const BROKEN_OFF = "The connection to the service broke off.";
const MAY_BE_DONE = "Find out whether the call was carried out before you repeat it.";
const KEY_REFUSED =
  "The service did nothing: it refuses the key that the person gave it. Ask them to check it at 扩展中心 > 连接器.";
const LOGIN_WANTED =
  "The service did nothing: it wants the person to authorize this first, and offers that now at 扩展中心 > 连接器. Tell them so.";
const SECRETS_LOST = "凭据已丢失，请在配置中重新输入";

export class ConnectorConnections {
  /** The functions that end the wait for a person's login, by connector. */
  readonly logins = new Map<string, () => void>();
  /** The logins that servers have asked for, by connector. */
  readonly loginDemands = new Map<string, LoginDemand>();
  readonly #links = new Map<string, Link>();
  readonly #guard = new OrphanGuard();

  stateOf(id: string): ConnectionState {
    return this.#links.get(id)?.state ?? DISCONNECTED;
  }

  serverOf(id: string): McpServer | undefined {
    return this.#links.get(id)?.server;
  }

  /**
   * Connects to a server. Resolves when this has succeeded or failed, which is then in its state. `isLost` means that
   * it was connected before this backend started.
   */
  connect(backend: Backend, id: string, isLost = false): Promise<void> {
    const link = this.#links.get(id);
    if (link && link.state.status !== "connection_failed") return link.settled;
    return this.#open(backend, id, link?.isLost ?? isLost);
  }

  /** Connects for an agent, which is told the reason if the server can't be reached. */
  async connectFor(backend: Backend, id: string, signal: AbortSignal): Promise<void> {
    const stopped = deferred();
    const stop = () => stopped.resolve();
    signal.addEventListener("abort", stop);
    await Promise.race([this.connect(backend, id), stopped.promise]);
    signal.removeEventListener("abort", stop);
    signal.throwIfAborted();
    if (!this.serverOf(id)) this.#refuse(id);
  }

  /** Reconnects lost connections in the background. */
  revive(backend: Backend): void {
    for (const [id, link] of this.#links) {
      if (link.isLost && link.state.status === "connection_failed") void ended(this.connect(backend, id));
    }
  }

  /** Calls a tool for an agent, which is told in plain words if the server has gone. */
  async call(
    backend: Backend,
    id: string,
    tool: string,
    input: JsonObject,
    signal: AbortSignal,
  ): Promise<{ answer: CallToolResult; hideKeys: McpServer["hideKeys"] }> {
    const server = this.serverOf(id) ?? this.#refuse(id);
    const answer = await this.#ask(backend, id, server, (one) => one.call(tool, input, signal), signal);
    return { answer, hideKeys: server.hideKeys };
  }

  async #ask(
    backend: Backend,
    id: string,
    server: McpServer,
    call: (server: McpServer) => Promise<CallToolResult>,
    signal: AbortSignal,
  ): Promise<CallToolResult> {
    try {
      return await call(server);
    } catch (error) {
      signal.throwIfAborted();
      if (await this.wantsLogin(backend, id, error)) throw new Error(LOGIN_WANTED);
      if (isLate(error)) throw new Error(`The service did not answer in time, and may still be at it. ${MAY_BE_DONE}`);
      if (!isBroken(error)) throw new Error(shortenedTo(server.hideKeys(errorMessage(error)), MAX_REFUSAL_LENGTH));
      if (!findConnector(backend, id)?.isWanted) this.#refuse(id);
      await this.giveUp(id, server);
      await this.connect(backend, id);
      const again = this.serverOf(id) ?? this.#refuse(id);
      if (isForgotten(error)) return call(again);
      throw new Error(isUnauthorized(error) ? KEY_REFUSED : `${BROKEN_OFF} It is back now. ${MAY_BE_DONE}`);
    }
  }

  /**
   * Returns whether a call has failed because of a missing login. Pages offer the login in this case, and the tools
   * that work without one stay available.
   */
  async wantsLogin(backend: Backend, id: string, error: unknown): Promise<boolean> {
    if (!isUnauthorized(error) || !this.loginDemands.has(id)) return false;
    const link = this.#links.get(id);
    if (!link || !(await offersLogin(backend, findConnector(backend, id)))) return false;
    link.state = { ...link.state, needsLogin: true };
    publishConnectors(backend);
    return true;
  }

  /** Ends a lost connection, unless another call has already noticed this and the server is being connected again. */
  async giveUp(id: string, server: McpServer): Promise<void> {
    const link = this.#links.get(id);
    if (link?.server !== server) return;
    link.isLost = true;
    link.state = { status: "connection_failed", statusMessage: TEXTS.mcpConnectionFailed };
    delete link.server;
    await server.close();
  }

  #refuse(id: string): never {
    const { statusMessage, needsLogin } = this.stateOf(id);
    if (needsLogin) throw new Error(LOGIN_WANTED);
    throw new Error(`The service is not connected${statusMessage ? ` (${statusMessage})` : ""}. Tell the person so.`);
  }

  async disconnect(id: string): Promise<void> {
    const link = this.#links.get(id);
    this.#links.delete(id);
    this.loginDemands.delete(id);
    link?.attempt.abort();
    await link?.server?.close();
    // Two instances of a program could interfere with each other.
    if (link) await waitForAll([link.settled], ENDING_MS);
  }

  async close(): Promise<void> {
    for (const stop of [...this.logins.values()]) stop();
    await Promise.all(Array.from(this.#links.keys(), (id) => this.disconnect(id)));
    this.#guard.close();
  }

  #open(backend: Backend, id: string, isLost: boolean): Promise<void> {
    const attempt = new AbortController();
    // The attempt uses its own entry in the list, so it begins after that was added.
    const settled = Promise.resolve().then(() => this.#attempt(backend, id, link));
    const link: Link = { attempt, settled, state: { status: "connecting", statusMessage: null }, isLost };
    this.#links.set(id, link);
    return settled;
  }

  async #attempt(backend: Backend, id: string, link: Link): Promise<void> {
    const isCurrent = () => this.#links.get(id) === link;
    const settle = (state: ConnectionState) => {
      if (!isCurrent() || backend.isStopping) return;
      link.state = state;
      noteOnConnector(backend, id, {
        lastCheckedAt: Date.now(),
        ...(link.server && { toolCount: link.server.tools.length }),
      });
      publishConnectors(backend);
    };
    const fail = (statusMessage: string, needsLogin = false) => {
      delete link.server;
      settle({ status: "connection_failed", statusMessage, needsLogin });
    };
    publishConnectors(backend);
    try {
      const keys = await backend.keys.unlock();
      const connector = findConnector(backend, id);
      if (!connector || !isCurrent()) return;
      if (credentialStateOf(keys, connector) === "missing") return fail(SECRETS_LOST);
      const login = mayLogIn(connector) ? ServerLogin.stored(keys, id) : undefined;
      const server = await openServer(backend, this.#guard, withSecrets(keys, connector), login, link.attempt.signal, {
        onLost() {
          link.isLost = true;
          fail(TEXTS.mcpConnectionFailed);
        },
        onToolsChanged: () => settle(link.state),
      });
      if (!isCurrent()) return await server.close();
      link.server = server;
      link.isLost = false;
      settle({ status: "connected", statusMessage: null });
    } catch (error) {
      const isUnauthorized = error instanceof ConnectionFailure && error.isUnauthorized;
      fail(errorMessage(error), isUnauthorized && (await offersLogin(backend, findConnector(backend, id))));
    }
  }
}

export async function connectorsForPages(backend: Backend): Promise<McpConnector[]> {
  const keys = await backend.keys.unlock();
  return allConnectors(backend).map((connector) =>
    forPages(backend, keys, connector, backend.connectors.stateOf(connector.id)),
  );
}

export async function connectorForPages(backend: Backend, id: string): Promise<McpConnector> {
  const keys = await backend.keys.unlock();
  return forPages(backend, keys, connectorById(backend, id), backend.connectors.stateOf(id));
}

export function publishConnectors(backend: Backend): void {
  void connectorsForPages(backend).then(
    (connectors) => backend.pages.emit("connectors_changed", { connectors }),
    (error) => backend.isStopping || logFailure("telling pages of connectors", error),
  );
}

/** Connects in the background to the servers that were connected when the backend stopped. */
export function connectWanted(backend: Backend): void {
  for (const { id, isWanted, toolCount } of allConnectors(backend)) {
    // The network may not be available yet. A server that worked before then counts as lost, and is connected again
    // later.
    if (isWanted) void ended(backend.connectors.connect(backend, id, toolCount > 0));
  }
}
