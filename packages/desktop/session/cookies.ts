/** The cookies of the default session. */
import type { Protocol } from "devtools-protocol";
import type { Channel } from "../browser/connection.ts";
import { isLoopbackName } from "./addresses.ts";

export interface Cookie {
  readonly name: string;
  readonly value: string;
  readonly domain: string;
  readonly path: string;
  readonly secure: boolean;
  readonly httpOnly: boolean;
  readonly sameSite?: "Strict" | "Lax" | "None";
  /** The time in seconds since the epoch. Undefined for a cookie that is only kept until the program ends. */
  readonly expires?: number;
}

interface CookieFilter {
  readonly url?: string;
  readonly name?: string;
}

export interface NewCookie extends Partial<Cookie> {
  readonly url: string;
  readonly name: string;
  readonly value: string;
}

export class CookieJar {
  readonly #browser: () => Channel;

  constructor(browser: () => Channel) {
    this.#browser = browser;
  }

  /** Reads all cookies, or those with a name, or those that a request to `url` would carry. */
  async get(filter: CookieFilter = {}): Promise<Cookie[]> {
    return (await this.#find(filter)).map(describe);
  }

  /** Sets a cookie. Like one from a server, it belongs to the port in `url`, unless it has a domain. */
  async set(cookie: NewCookie): Promise<void> {
    await this.#browser().send("Storage.setCookies", { cookies: [{ ...cookie, sourcePort: portOf(cookie.url) }] });
  }

  async remove(url: string, name: string): Promise<void> {
    const expired = (await this.#find({ url, name })).map((cookie) => ({ ...cookie, expires: 1 }));
    await this.#browser().send("Storage.setCookies", { cookies: expired });
  }

  async #find({ url, name }: CookieFilter): Promise<Protocol.Network.Cookie[]> {
    return (await defaultCookies(this.#browser()))
      .filter((cookie) => name === undefined || cookie.name === name)
      .filter((cookie) => url === undefined || isSentTo(cookie, new URL(url)));
  }
}

/** The cookies of the default session. The browser's list also has those of in-memory sessions, as partitioned ones. */
export async function defaultCookies(channel: Channel): Promise<Protocol.Network.Cookie[]> {
  const { cookies } = await channel.send("Storage.getCookies", {});
  return cookies.filter((cookie) => !cookie.partitionKey && cookie.partitionKeyOpaque === undefined);
}

export async function putCookiesBack(channel: Channel, cookies: readonly Protocol.Network.Cookie[]): Promise<void> {
  const kept = cookies.map(({ session, expires, ...cookie }) => ({ ...cookie, ...(!session && { expires }) }));
  await channel.send("Storage.setCookies", { cookies: kept });
}

function portOf(url: string): number {
  const { port, protocol } = new URL(url);
  return Number(port) || (protocol === "https:" ? 443 : 80);
}

function isSentTo({ domain, path, secure, sourcePort }: Protocol.Network.Cookie, url: URL): boolean {
  const isForDomain = domain.startsWith(".");
  const hostMatches = isForDomain ? `.${url.hostname}`.endsWith(domain) : url.hostname === domain;
  const portMatches = isForDomain || sourcePort === portOf(url.href);
  const pathMatches = url.pathname === path || url.pathname.startsWith(path.endsWith("/") ? path : `${path}/`);
  const isSafe = !secure || url.protocol === "https:" || isLoopbackName(url.hostname);
  return hostMatches && portMatches && pathMatches && isSafe;
}

function describe(cookie: Protocol.Network.Cookie): Cookie {
  const { name, value, domain, path, secure, httpOnly, sameSite, expires, session } = cookie;
  return { name, value, domain, path, secure, httpOnly, ...(sameSite && { sameSite }), ...(!session && { expires }) };
}
