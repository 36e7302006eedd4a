/** Makes requests to models and search engines with the configured proxy. */
import type { ProxyAgent } from "undici";
import { errorCode, errorMessage, getOrCreate } from "../../shared/index.ts";
import type { Backend } from "../base/index.ts";
import { bypassesProxy } from "./exceptions.ts";
import { proxyLogin, proxySettings } from "./proxy-settings.ts";
import { readSystemProxy } from "./system-proxy.mjs";

declare module "../base/state.ts" {
  interface Backend {
    readonly proxies: ProxyAgents;
  }
}

/** The text by which this error is recognised, since turns only get the texts of errors. */
export const PROXY_FAILED = "The network proxy gave no way to the AI provider";
export const PROXY_REFUSED = "The network proxy refused the login";

export class ProxyError extends Error {}

/** This is imported late: the client that supports proxies is large, and the start doesn't need it. */
export const loadUndici = () => import("undici");

interface Request {
  readonly method: string;
  readonly headers: Record<string, string>;
  readonly body?: string;
  readonly signal: AbortSignal;
  readonly redirect: "error";
}

interface Proxy {
  /** The proxy's address, with a login if the system's settings have one. */
  readonly address: string;
  readonly authorization?: string | undefined;
}

/** Sends a request. Errors of the proxy, or of the connection behind it, are thrown as a `ProxyError`. */
export async function fetchModel(backend: Backend, address: string, request: Request): Promise<Response> {
  const proxy = await proxyFor(backend, new URL(address));
  try {
    if (!proxy) return await fetch(address, request);
    const dispatcher = await backend.proxies.agentFor(proxy);
    const undici = await loadUndici();
    const { body, status, headers } = await undici.fetch(address, { ...request, dispatcher });
    // Node and the browser have different type declarations for the same class of streams.
    return new Response(body as ReadableStream | null, { status, headers: [...headers] });
  } catch (error) {
    request.signal.throwIfAborted();
    const first = firstCause(error);
    const reason = errorMessage(first) || errorCode(first);
    // `fetch` reports no reason for status 407, which can also come from a proxy that isn't configured here.
    if (!reason || reason.includes("(407)")) throw new ProxyError(PROXY_REFUSED);
    throw proxy ? new ProxyError(`${PROXY_FAILED}: ${reason}`) : error;
  }
}

/** The proxy for other requests. Undefined if this address is reached without one. */
export async function proxyAgentFor(backend: Backend, url: URL): Promise<ProxyAgent | undefined> {
  const proxy = await proxyFor(backend, url);
  return proxy && backend.proxies.agentFor(proxy);
}

/** The original cause of an error. */
export function firstCause(error: unknown): unknown {
  return error instanceof Error && error.cause ? firstCause(error.cause) : error;
}

async function proxyFor(backend: Backend, url: URL): Promise<Proxy | undefined> {
  const settings = proxySettings(backend);
  const { mode, hostname, port, exceptions, authEnabled } = settings;
  // The system's settings aren't read for a model on this computer, so that it needn't wait.
  if (mode === "none" || bypassesProxy(url, [])) return undefined;
  const system = mode === "system" ? await readSystemProxy() : undefined;
  const address = system ? system[url.protocol === "https:" ? "https" : "http"] : `http://${hostname}:${port}`;
  if (!address || bypassesProxy(url, system?.exceptions ?? exceptions.split(", "))) return undefined;
  const login = authEnabled ? proxyLogin(await backend.keys.unlock(), settings) : undefined;
  return { address, authorization: login && `Basic ${Buffer.from(login).toString("base64")}` };
}

/** Keeps the proxy agents, and with them their open connections, from one request to the next. */
export class ProxyAgents {
  readonly #agents = new Map<string, ProxyAgent>();

  async agentFor({ address, authorization }: Proxy): Promise<ProxyAgent> {
    const { ProxyAgent } = await loadUndici();
    return getOrCreate(this.#agents, JSON.stringify([address, authorization]), () => {
      // Only HTTPS uses a tunnel, since few proxies allow it for anything else.
      return new ProxyAgent({ uri: address, token: authorization, proxyTunnel: false });
    });
  }

  async close(): Promise<void> {
    await Promise.all(Array.from(this.#agents.values(), (agent) => agent.destroy()));
  }
}
