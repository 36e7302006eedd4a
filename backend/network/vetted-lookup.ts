import { lookup } from "node:dns";
import type { LookupFunction } from "node:net";

/** Looks a host up for a connection, and lets it reach none of the addresses that are refused. */
export function vettedLookup(isRefused: (address: string) => boolean, refusal: () => Error): LookupFunction {
  return (host, options, done) =>
    lookup(host, options, (error, found, family) => {
      const addresses = Array.isArray(found) ? found.map(({ address }) => address) : [found];
      done(!error && addresses.some(isRefused) ? refusal() : error, found, family);
    });
}
