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
  /** In seconds since the epoch; absent for a cookie that ends with the run. */
  readonly expires?: number;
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

  /** All cookies, or those of a name, or those that a request to `url` would carry. */
  async get(filter: { readonly url?: string; readonly name?: string } = {}): Promise<Cookie[]> {
    return (await defaultCookies(this.#browser()))
      .filter((cookie) => filter.name === undefined || cookie.name === filter.name)
      .filter((cookie) => filter.url === undefined || isSentTo(cookie, new URL(filter.url)));
  }

  async set(cookie: NewCookie): Promise<void> {
    await this.#browser().send("Storage.setCookies", { cookies: [cookie] });
  }

  async remove(url: string, name: string): Promise<void> {
    const expired = (await this.get({ url, name })).map((cookie) => ({ ...cookie, expires: 1 }));
    await this.#browser().send("Storage.setCookies", { cookies: expired });
  }
}

/** The browser lists those of in-memory sessions too, as partitioned ones. */
export async function defaultCookies(channel: Channel): Promise<Cookie[]> {
  const { cookies } = await channel.send("Storage.getCookies", {});
  return cookies.filter((cookie) => !cookie.partitionKey && cookie.partitionKeyOpaque === undefined).map(describe);
}

function isSentTo({ domain, path, secure }: Cookie, url: URL): boolean {
  const hostMatches = domain.startsWith(".") ? `.${url.hostname}`.endsWith(domain) : url.hostname === domain;
  const pathMatches = url.pathname === path || url.pathname.startsWith(path.endsWith("/") ? path : `${path}/`);
  return hostMatches && pathMatches && (!secure || url.protocol === "https:" || isLoopbackName(url.hostname));
}

function describe(cookie: Protocol.Network.Cookie): Cookie {
  const { name, value, domain, path, secure, httpOnly, sameSite, expires, session } = cookie;
  return { name, value, domain, path, secure, httpOnly, ...(sameSite && { sameSite }), ...(!session && { expires }) };
}
