import { lookup } from "node:dns";
import type { LookupFunction } from "node:net";

/** Looks up a host for a connection, and refuses forbidden addresses. */
export function vettedLookup(isRefused: (address: string) => boolean, refusal: () => Error): LookupFunction {
  return (host, options, done) =>
    lookup(host, options, (error, found, family) => {
      const addresses = Array.isArray(found) ? found.map(({ address }) => address) : [found];
      done(!error && addresses.some(isRefused) ? refusal() : error, found, family);
    });
}
