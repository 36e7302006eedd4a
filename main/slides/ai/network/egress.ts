/**
 * The only way in which the slides AI accesses the internet: by HTTPS, to hosts that only have public addresses, and
 * over a connection to the address that was checked. No option changes that. Tests pass in a simulated network.
 */
import type { IncomingMessage } from "node:http";
import {
  hostOf,
  isBlockedHostName,
  type PinnedNetwork,
  publicAddressOf,
  SYSTEM_NETWORK,
} from "../../../../machine/index.ts";
import { MIB } from "../../../../shared/index.ts";

const MAX_REDIRECTS = 3;
const DEFAULT_MAX_RESPONSE_BYTES = 128 * MIB;
const DEFAULT_TIMEOUT_MS = 600_000;
const CREDENTIAL_HEADERS = ["authorization", "x-api-key", "x-goog-api-key", "api-key"];
const WITHOUT_BODY = [204, 205, 304];

interface EgressRequest {
  readonly url: string;
  readonly init?: {
    readonly method?: string;
    readonly headers?: Readonly<Record<string, string>>;
    readonly body?: string | Uint8Array;
    readonly redirect?: "follow" | "error" | "manual";
    readonly signal?: AbortSignal;
  };
  /** How long the connection may stay silent. */
  readonly timeoutMs?: number;
  readonly maxResponseBytes?: number;
}

class EgressTimeoutError extends Error {
  override readonly name = "TimeoutError";
  override readonly message = "AI egress request timed out";
}

export class PinnedAiNetworkEgress {
  constructor(readonly network: PinnedNetwork = SYSTEM_NETWORK) {}

  async request(request: EgressRequest): Promise<Response> {
    const { redirect = "follow" } = request.init ?? {};
    let url = new URL(request.url);
    const { origin } = url;
    for (let redirects = 0; ; redirects++) {
      const { incoming, sawTraffic } = await this.#send(url, request, url.origin === origin);
      const { statusCode: status = 0, headers } = incoming;
      if (status < 300 || status > 399 || !headers.location) return toResponse(incoming, request, sawTraffic);
      incoming.destroy();
      if (redirect === "manual") return new Response(null, headOf(incoming));
      if (redirect === "error") throw new Error(`AI egress rejected HTTP redirect ${status}`);
      if (redirects === MAX_REDIRECTS) throw new Error("AI egress redirect limit exceeded");
      url = new URL(headers.location, url);
    }
  }

  /** Whether a request to the address would be allowed. */
  async isPublicHttps(address: string): Promise<boolean> {
    return (
      address.startsWith("https://") && URL.canParse(address) && this.#vet(new URL(address)).then(Boolean, () => false)
    );
  }

  async #vet(url: URL): Promise<string> {
    if (url.protocol !== "https:" || url.username || url.password) {
      throw new Error("AI egress accepts only credential-free HTTPS URLs");
    }
    if (isBlockedHostName(hostOf(url))) throw new Error("AI egress target is not a public host");
    const address = await publicAddressOf(url, this.network);
    if (!address) throw new Error("AI egress target resolves to a blocked address");
    return address;
  }

  async #send(url: URL, { init = {}, timeoutMs = DEFAULT_TIMEOUT_MS }: EgressRequest, withCredentials: boolean) {
    const address = await this.#vet(url);
    const dropped = ["host", ...(withCredentials ? [] : CREDENTIAL_HEADERS)];
    const headers = Object.entries(init.headers ?? {}).filter(([name]) => !dropped.includes(name.toLowerCase()));
    init.signal?.throwIfAborted();

    const stop = new AbortController();
    let incoming: IncomingMessage | undefined;
    const end = (reason: Error) => (incoming ? incoming.destroy(reason) : stop.abort(reason));
    const cancel = () => end(init.signal?.reason instanceof Error ? init.signal.reason : new Error("aborted"));
    const timer = setTimeout(() => end(new EgressTimeoutError()), timeoutMs).unref();
    init.signal?.addEventListener("abort", cancel);
    const release = () => {
      clearTimeout(timer);
      init.signal?.removeEventListener("abort", cancel);
    };
    try {
      incoming = await this.network.request(url, address, {
        method: init.method ?? "GET",
        headers: Object.fromEntries(headers),
        body: init.body,
        signal: stop.signal,
      });
    } catch (error) {
      release();
      throw stop.signal.reason ?? error;
    }
    timer.refresh();
    return { incoming: incoming.on("close", release), sawTraffic: () => void timer.refresh() };
  }
}

function toResponse(incoming: IncomingMessage, request: EgressRequest, sawTraffic: () => void): Response {
  const { maxResponseBytes = DEFAULT_MAX_RESPONSE_BYTES } = request;
  const head = headOf(incoming);
  const count = (size: number) => {
    if (!(size > maxResponseBytes)) return;
    incoming.destroy();
    throw new Error(`AI response exceeds ${maxResponseBytes} bytes`);
  };
  count(Number(incoming.headers["content-length"]));
  if (WITHOUT_BODY.includes(head.status)) {
    incoming.destroy();
    return new Response(null, head);
  }
  const chunks: AsyncIterator<Uint8Array> = incoming[Symbol.asyncIterator]();
  let received = 0;
  const body = new ReadableStream<Uint8Array>({
    async pull(controller) {
      const chunk = await chunks.next();
      if (chunk.done) return controller.close();
      sawTraffic();
      received += chunk.value.length;
      count(received);
      controller.enqueue(chunk.value);
    },
    cancel: () => void incoming.destroy(),
  });
  return new Response(body, head);
}

function headOf({ statusCode = 0, statusMessage, headersDistinct }: IncomingMessage) {
  const headers = new Headers();
  for (const [name, values = []] of Object.entries(headersDistinct))
    for (const value of values) headers.append(name, value);
  return { status: statusCode, statusText: statusMessage, headers };
}
