import { once } from "node:events";
import * as http from "node:http";
import * as https from "node:https";
import type { AddressInfo } from "node:net";
import { json } from "node:stream/consumers";
import { setImmediate } from "node:timers/promises";
import { generate } from "selfsigned";
import { endpointFor, type JsonObject, PROVIDER_IDS, providerDefaults } from "../index.ts";
import { type ReceivedRequest, readRequest, type Wire, wireOf } from "./received.ts";
import { type Refusal, refusalOf } from "./refusals.ts";
import { type ScriptedReply, type WireEvent, WORDINGS } from "./replies.ts";

/** A host name that belongs to no provider. It is used for custom providers and other servers. */
export const SCRIPTED_HOST = "models.example.com";

/** The host names in the certificate, in addition to 127.0.0.1. */
export const SCRIPTED_HOSTS: readonly string[] = [
  SCRIPTED_HOST,
  ...PROVIDER_IDS.flatMap((id) => endpointFor(id, providerDefaults(id)).baseUrl || []).map((url) => new URL(url).host),
];

export type ScriptStep = ScriptedReply | ((request: ReceivedRequest) => ScriptedReply | Promise<ScriptedReply>);

const UNSCRIPTED: ScriptedReply = { error: "The scripted model has no reply left" };

/**
 * A model server for tests. It supports all protocols, which it distinguishes by their paths, and sends scripted
 * replies. Under the host name of a provider, it also imitates that provider's errors.
 */
export class ScriptedModel {
  readonly requests: ReceivedRequest[] = [];
  /** The requests that were refused with a provider's error. They don't use up a step of the script. */
  readonly refusals: Refusal[] = [];
  /** The reply for requests after the end of the script. */
  fallback: ScriptStep = UNSCRIPTED;
  readonly #steps: ScriptStep[] = [];
  readonly #routes = new Map<string, http.RequestListener>();
  readonly #server: http.Server;
  #calls = 0;
  #random = 1;

  private constructor(
    /** The certificate in PEM format. Empty without TLS. */
    readonly certificate: string,
    key: string,
  ) {
    const listener: http.RequestListener = (request, response) => {
      this.#answer(request, response).catch((error) => response.destroy(error));
    };
    this.#server = certificate ? https.createServer({ cert: certificate, key }, listener) : http.createServer(listener);
  }

  static async start({ tls = false } = {}): Promise<ScriptedModel> {
    const { cert, private: key } = tls ? await selfSigned() : { cert: "", private: "" };
    const model = new ScriptedModel(cert, key);
    await once(model.#server.listen(0, "127.0.0.1"), "listening");
    return model;
  }

  get port(): number {
    return (this.#server.address() as AddressInfo).port;
  }

  /** A base URL for any of the protocols. */
  get url(): string {
    return `${this.certificate ? "https" : "http"}://127.0.0.1:${this.port}`;
  }

  /** Adds steps to the script. Each one answers one request. */
  script(...steps: ScriptStep[]): void {
    this.#steps.push(...steps);
  }

  /** Handles requests for a path without the model. */
  serve(path: string, listener: http.RequestListener): void {
    this.#routes.set(path, listener);
  }

  async close(): Promise<void> {
    const closed = once(this.#server, "close");
    this.#server.close().closeAllConnections();
    await closed;
  }

  async #answer(request: http.IncomingMessage, response: http.ServerResponse): Promise<unknown> {
    const { url: path = "" } = request;
    const route = this.#routes.get(path);
    if (route) return route(request, response);
    const wire = wireOf(path);
    if (!wire) return response.writeHead(404).end();

    const received = readRequest(wire, request, (await json(request)) as JsonObject);
    const host = String(request.headers["x-forwarded-host"] ?? request.headers.host);
    const refusal = refusalOf(host, wire, received.body);
    if (refusal) {
      this.refusals.push(refusal);
      response.writeHead(refusal.status, { "content-type": "application/json" });
      return response.end(JSON.stringify(refusal.body));
    }
    response.on("close", () => Object.assign(received, { closed: true }));
    this.requests.push(received);
    const step = this.#steps.shift() ?? this.fallback;
    return this.#play(wire, host, typeof step === "function" ? await step(received) : step, response);
  }

  async #play(wire: Wire, host: string, reply: ScriptedReply, response: http.ServerResponse): Promise<void> {
    const { status = 200, headers, raw, hold, error } = reply;
    const { content, ending } = WORDINGS[wire];
    const contentType = status === 200 ? (raw?.contentType ?? "text/event-stream") : "application/json";
    response.writeHead(status, { "content-type": contentType, ...headers }).flushHeaders();
    if (status !== 200) response.write(JSON.stringify({ error: { message: error ?? "Scripted failure" } }));
    else if (raw) await this.#trickle(response, raw.body);
    else {
      await this.#trickle(response, eventStream(content(reply, () => this.#newId(host), host)));
      for await (const text of reply.more ?? []) response.write(eventStream(content({ text }, () => "", host)));
      if (hold) await (hold === true ? new Promise(() => {}) : hold);
      await this.#trickle(
        response,
        eventStream(error ? [{ type: "error", error: { message: error } }] : ending(reply)),
      );
    }
    response.end();
  }

  #newId(host: string): string {
    const count = ++this.#calls;
    if (host === "api.mistral.ai") return `m${String(count).padStart(8, "0")}`;
    // Moonshot's ids contain characters that other providers refuse.
    return host === "api.moonshot.cn" ? `functions.edit:${count}` : `call_${count}`;
  }

  /** Sends a text in pieces that may end within a character. They are the same in every run. */
  async #trickle(response: http.ServerResponse, text: string): Promise<void> {
    const bytes = Buffer.from(text);
    const longest = Math.max(48, bytes.length >> 6);
    for (let at = 0; at < bytes.length && !response.destroyed; ) {
      this.#random = (this.#random * 48_271) % 0x7fffffff;
      const end = at + 1 + (this.#random % longest);
      response.write(bytes.subarray(at, end));
      at = end;
      await setImmediate();
    }
  }
}

function eventStream(events: readonly WireEvent[]): string {
  return events.map((event) => `data: ${typeof event === "string" ? event : JSON.stringify(event)}\r\n\r\n`).join("");
}

function selfSigned() {
  const altNames = [
    ...SCRIPTED_HOSTS.map((value) => ({ type: 2, value }) as const),
    { type: 7, ip: "127.0.0.1" } as const,
  ];
  return generate([{ name: "commonName", value: "Scripted model" }], {
    keyType: "ec",
    algorithm: "sha256",
    extensions: [
      { name: "basicConstraints", cA: true },
      { name: "subjectAltName", altNames },
    ],
  });
}
