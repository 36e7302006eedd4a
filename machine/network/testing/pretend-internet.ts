import { once } from "node:events";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { onTestFinished } from "vitest";
import { type PinnedNetwork, SYSTEM_NETWORK } from "../pinned-network.ts";

export const PUBLIC_ADDRESS = "93.184.216.34";

/**
 * A simulated network. Host names have the addresses in `hosts`, or else a public one, and `serve` answers all
 * requests.
 */
export async function pretendInternet(serve: RequestListener, hosts: Record<string, string[]> = {}) {
  const server = createServer(serve).listen(0, "127.0.0.1");
  await once(server, "listening");
  onTestFinished(() => void server.close().closeAllConnections());
  const { port } = server.address() as AddressInfo;
  /** The requests, each as the address and the URL with a space between them. */
  const requests: string[] = [];
  const network: PinnedNetwork = {
    resolve: async (host) => hosts[host] ?? [PUBLIC_ADDRESS],
    request(url, address, init) {
      requests.push(`${address} ${url}`);
      return SYSTEM_NETWORK.request(new URL(`http://${url.hostname}:${port}${url.pathname}`), "127.0.0.1", init);
    },
  };
  return { network, requests };
}
