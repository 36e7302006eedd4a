import type { Backend } from "../base/index.ts";

/**
 * Any site can send a browser to a loopback port, also under a name of its own that it has pointed there. A sandboxed
 * frame of our own page names the origin "null". Programs name none.
 */
export function isOwnRequest({ origins }: Backend, host: string | undefined, origin: string | undefined): boolean {
  const isOwnHost = [...origins].some((own) => new URL(own).host === host);
  return isOwnHost && (origin === undefined || origins.has(origin));
}
