/** A name is resolved once, and the request goes to the address that was vetted, so no second answer can lead it astray. */
import { lookup } from "node:dns/promises";
import { request as httpRequest, type IncomingMessage, type OutgoingHttpHeaders } from "node:http";
import { request as httpsRequest } from "node:https";
import { isIP, type LookupFunction } from "node:net";
import { hostOf, isBlockedHostName, isBlockedRemoteAddress } from "./blocked-addresses.ts";

export interface PinnedRequestInit {
  readonly method?: string;
  readonly headers?: OutgoingHttpHeaders;
  readonly body?: string | Uint8Array;
  /** Ends the request at any time, also while its body is being read. */
  readonly signal?: AbortSignal;
}

export interface PinnedNetwork {
  /** Every address of a host name. */
  resolve(host: string): Promise<string[]>;
  /** One request, sent to `address`. The `Host` header and the certificate's check go by the name in `url`. */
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
      // A pooled connection could be one to another address of the same name.
      send(url, { ...init, lookup: pinned, agent: false }, resolve)
        .on("error", reject)
        .end(body);
    });
  },
};

/** The address to connect to, or nothing unless every address of the host is public. A failed look-up throws. */
export async function publicAddressOf(url: URL, network = SYSTEM_NETWORK): Promise<string | undefined> {
  const host = hostOf(url);
  if (isBlockedHostName(host)) return undefined;
  const addresses = isIP(host) ? [host] : await network.resolve(host);
  return addresses.some(isBlockedRemoteAddress) ? undefined : addresses[0];
}
