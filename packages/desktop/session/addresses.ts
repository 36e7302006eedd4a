/**
 * Converts addresses for a page. The program uses `file:` and private schemes, but the browser can only load these as
 * `https:`.
 *
 *     file:///app/index.html       https://SITE-files.localhost/app/index.html
 *     my-scheme://host/path        https://my-scheme.localhost/host/path
 */
import { DesktopError } from "../base/errors.ts";

const SITE_NAME = /^[a-z0-9][a-z0-9-]{0,48}$/;

export function schemeOrigin(scheme: string): string {
  return `https://${scheme}.localhost`;
}

export function schemeOf(url: string): string {
  return url.slice(0, Math.max(0, url.indexOf(":"))).toLowerCase();
}

export function isWebAddress(url: string): boolean {
  return ["http", "https"].includes(schemeOf(url));
}

export function isLoopbackName(hostname: string): boolean {
  return /^(127\.0\.0\.1|\[::1\]|(.+\.)?localhost)$/.test(hostname);
}

export function isInsecureAddress(url: string): boolean {
  return schemeOf(url) === "http" && !isLoopbackName(new URL(url).hostname);
}

export class PageAddresses {
  readonly #filesOrigin: string;
  readonly #schemes: ReadonlyMap<string, unknown>;

  constructor(site: string, schemes: ReadonlyMap<string, unknown>) {
    if (!SITE_NAME.test(site)) throw new DesktopError("DESKTOP_INVALID_ARGUMENT", `Invalid site name: ${site}`);
    this.#filesOrigin = `https://${site}-files.localhost`;
    this.#schemes = schemes;
  }

  /** Converts an address to the browser's form. Undefined if no page can show it. */
  forBrowser(address: string): string | undefined {
    if (!URL.canParse(address)) return undefined;
    const { href, host, pathname, search, hash } = new URL(address);
    const scheme = schemeOf(href);
    if (isWebAddress(href)) return href;
    if (scheme === "file") return host ? undefined : this.#filesOrigin + pathname + search + hash;
    return this.#schemes.has(scheme) ? `${schemeOrigin(scheme)}/${host}${pathname}${search}${hash}` : undefined;
  }

  forProgram(url: string): string {
    if (url.startsWith(`${this.#filesOrigin}/`)) return `file://${url.slice(this.#filesOrigin.length)}`;
    for (const scheme of this.#schemes.keys()) {
      const prefix = `${schemeOrigin(scheme)}/`;
      if (url.startsWith(prefix)) return `${scheme}://${url.slice(prefix.length)}`;
    }
    return url;
  }
}
