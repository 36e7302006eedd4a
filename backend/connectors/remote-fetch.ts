/**
 * Sends requests to connectors' servers with the person's proxy. These can be on this computer or in the office's
 * network.
 */
import { BlockList, isIP } from "node:net";
import type { FetchLike } from "@modelcontextprotocol/sdk/shared/transport.js";
import type { Agent, Response as ServerResponse } from "undici";
import { hostOf } from "../../machine/index.ts";
import { MCP_CONNECTOR_ERROR_MESSAGES as TEXTS } from "../../shared/conversation/index.ts";
import { CodedError } from "../../shared/index.ts";
import type { Backend } from "../base/index.ts";
import { loadUndici, proxyAgentFor, vettedLookup } from "../network/index.ts";
import { checkedLength, WholeLines } from "./whole-lines.ts";

/** An error whose message is for people. */
export class RemoteAddressError extends CodedError<"REMOTE_ADDRESS"> {
  constructor(message: string) {
    super("REMOTE_ADDRESS", message);
  }
}

/** The refused addresses. Nobody has a connector's server there, but in a cloud, they give out the computer's keys. */
const NO_SERVERS = new BlockList();
NO_SERVERS.addSubnet("169.254.0.0", 16, "ipv4");
NO_SERVERS.addSubnet("224.0.0.0", 3, "ipv4");
NO_SERVERS.addSubnet("fe80::", 10, "ipv6");
NO_SERVERS.addSubnet("ff00::", 8, "ipv6");

function isOffLimits(address: string): boolean {
  return NO_SERVERS.check(address, isIP(address) === 6 ? "ipv6" : "ipv4");
}

export function checkAddress(address: string): URL {
  if (!URL.canParse(address)) throw new RemoteAddressError(TEXTS.remoteUrlInvalid);
  const url = new URL(address);
  if (!/^https?:$/.test(url.protocol)) throw new RemoteAddressError(TEXTS.remoteUrlProtocolNotAllowed);
  if (url.username || url.password) throw new RemoteAddressError(TEXTS.remoteUrlCredentialsNotAllowed);
  const host = hostOf(url);
  if (isIP(host) && isOffLimits(host)) throw new RemoteAddressError(TEXTS.remoteUrlBlockedAddress);
  return url;
}

let directAgent: Agent | undefined;

/**
 * There is no time limit here, since a tool can take as long as its connector allows, and a server may send nothing for
 * hours.
 */
async function direct(): Promise<Agent> {
  const { Agent } = await loadUndici();
  directAgent ??= new Agent({
    headersTimeout: 0,
    bodyTimeout: 0,
    connect: {
      lookup: vettedLookup(isOffLimits, () => new RemoteAddressError(TEXTS.remoteUrlBlockedAddress)),
    },
  });
  return directAgent;
}

const MAX_REDIRECTS = 5;

export function remoteFetch(backend: Backend): FetchLike {
  return async (address, { method = "GET", headers, body, signal } = {}) => {
    const request = { method, body: textOf(body), signal: signal ?? null, redirect: "manual" } as const;
    const first = checkAddress(String(address));
    const undici = await loadUndici();
    let url = first;
    for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
      const dispatcher = (await proxyAgentFor(backend, url)) ?? (await direct());
      // Any header can contain a key, so they are only sent to the server for which they were entered.
      const known = isSameServer(first, url) ? new Headers(headers) : withoutKeys(new Headers(headers));
      const response = await undici.fetch(url, { ...request, headers: [...known], dispatcher });
      const next = response.headers.get("location");
      // Only 303 changes the method. Browsers also do that for 301, but it doesn't make sense for this protocol.
      const isMoved = [301, 302, 307, 308, method === "GET" ? 303 : 0].includes(response.status);
      // The form of a login contains keys, so it isn't sent anywhere else.
      if (!next || !isMoved || body instanceof URLSearchParams) return measured(response);
      await response.body?.cancel();
      url = checkAddress(URL.canParse(next, url) ? new URL(next, url).href : next);
    }
    throw new RemoteAddressError(TEXTS.remoteUrlTooManyRedirects);
  };
}

/** How a server that refuses a request wants the person to log in. */
export interface LoginDemand {
  readonly resourceMetadataUrl?: URL | undefined;
  readonly scope?: string | undefined;
}

/** Reports refusals that a login would solve to `onDemand`. */
export function reportingLoginDemands(fetch: FetchLike, onDemand: (demand: LoginDemand) => void): FetchLike {
  return async (address, options) => {
    const response = await fetch(address, options);
    if (response.status === 401 || response.status === 403) {
      const { extractWWWAuthenticateParams } = await import("@modelcontextprotocol/sdk/client/auth.js");
      const { error, ...demand } = extractWWWAuthenticateParams(response);
      if (response.status === 401 || error === "insufficient_scope") onDemand(demand);
    }
    return response;
  };
}

/** Tells whether two addresses belong to the same server. Many servers redirect from HTTP to HTTPS. */
function isSameServer(one: URL, other: URL): boolean {
  const isSafer = one.protocol === "http:" && other.protocol === "https:" && !one.port && !other.port;
  return one.origin === other.origin || (isSafer && one.hostname === other.hostname);
}

function withoutKeys(headers: Headers): Headers {
  const plain = ["accept", "content-type", "last-event-id", "mcp-protocol-version", "mcp-session-id"];
  return new Headers([...headers].filter(([name]) => plain.includes(name)));
}

/** Limits the size of an answer. A message is a line of an event stream, or else the whole answer. */
function measured({ status, headers, body }: ServerResponse): Response {
  const isStream = headers.get("content-type")?.includes("text/event-stream");
  const lines = new WholeLines();
  let length = 0;
  const measure = new TransformStream<Uint8Array, Uint8Array>({
    transform(bytes, controller) {
      if (!isStream) length = checkedLength(length + bytes.length);
      const ready = isStream ? lines.add(bytes) : bytes;
      if (ready) controller.enqueue(ready);
    },
  });
  // Node and the browser have different type declarations for the same class of streams.
  const stream = body as ReadableStream<Uint8Array> | null;
  return new Response(stream?.pipeThrough(measure) ?? null, { status, headers: [...headers] });
}

/** The text of a request's body. The protocol and its logins only send texts. */
function textOf(body: BodyInit | null | undefined): string | null {
  return body === null || body === undefined ? null : String(body);
}
