/**
 * Sends requests to an address that was checked before. The host name isn't resolved again, since it might then have
 * another address.
 */
import { lookup } from "node:dns/promises";
import { request as httpRequest, type IncomingMessage, type OutgoingHttpHeaders } from "node:http";
import { request as httpsRequest } from "node:https";
import { isIP, type LookupFunction } from "node:net";
import { hostOf, isBlockedHostName, isBlockedRemoteAddress } from "./blocked-addresses.ts";

interface PinnedRequestInit {
  readonly method?: string;
  readonly headers?: OutgoingHttpHeaders;
  readonly body?: string | Uint8Array;
  /** Aborts the request, even while its body is being read. */
  readonly signal?: AbortSignal;
}

export interface PinnedNetwork {
  /** Returns all addresses of a host name. */
  resolve(host: string): Promise<string[]>;
  /** Sends a request to `address`. The `Host` header and the check of the certificate use the name in `url`. */
  request(url: URL, address: string, init: PinnedRequestInit): Promise<IncomingMessage>;
}

export const SYSTEM_NETWORK: PinnedNetwork = {
  resolve: async (host) => (await lookup(host, { all: true, verbatim: true })).map(({ address }) => address),

  request(url, address, { body, ...init }) {
    const family = isIP(address);
    const pinned: LookupFunction = (_host, { all }, answer) =>
      all ? answer(null, [{ address, family }]) : answer(null, address, family);
    const send = url.protocol === "https:" ? httpsRequest : httpRequest;
    return new Promise((resolve, reject) => {
      // A reused connection might lead to another address of the same name.
      send(url, { ...init, lookup: pinned, agent: false }, resolve)
        .on("error", reject)
        .end(body);
    });
  },
};

/**
 * The address for a request. Undefined unless all addresses of the host are public. Throws if the name can't be
 * resolved.
 */
export async function publicAddressOf(url: URL, network = SYSTEM_NETWORK): Promise<string | undefined> {
  const host = hostOf(url);
  if (isBlockedHostName(host)) return undefined;
  const addresses = isIP(host) ? [host] : await network.resolve(host);
  return addresses.some(isBlockedRemoteAddress) ? undefined : addresses[0];
}
