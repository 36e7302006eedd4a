/** Simulates a page with real HTTPS and a real socket. */
import { randomUUID } from "node:crypto";
import type { IncomingHttpHeaders } from "node:http";
import { request } from "node:https";
import { text } from "node:stream/consumers";
import { io, type Socket } from "socket.io-client";
import {
  applyAgentEvent,
  type ChatMessage,
  type ClientToServerEvents,
  DESKTOP_CAPABILITY_HEADER,
  followsGap,
  type ModelImport,
  ROUTES,
  type RouteAnswer,
  type RouteInput,
  type RouteName,
  routeBody,
  routePath,
  type Send,
  type ServerToClientEvents,
  threadRoom,
} from "../../shared/conversation/index.ts";

export const CAPABILITY = "the desktop's capability";
export const API_KEY = "k3y-0f-the-person-4471";

type Headers = Record<string, string>;
type PageSocket = Socket<ServerToClientEvents, ClientToServerEvents>;

export class Client {
  token = "";
  readonly #sockets: PageSocket[] = [];

  constructor(
    public url: string,
    readonly certificate: string,
  ) {}

  /** Sends a request with only the given headers. */
  raw(method: string, path: string, headers: Headers = {}, body?: unknown) {
    return new Promise<{ status: number; headers: IncomingHttpHeaders; text: string }>((resolve, reject) => {
      const options = { method, path, headers, ca: this.certificate, servername: "localhost", agent: false };
      request(this.url, options, (response) => {
        text(response).then(
          (text) => resolve({ status: response.statusCode ?? 0, headers: response.headers, text }),
          reject,
        );
      })
        .on("error", reject)
        .end(body === undefined || body instanceof Uint8Array ? body : JSON.stringify(body));
    });
  }

  /** Calls a route. If it is refused, an error with the code in its message is thrown. */
  async call<Name extends RouteName>(
    name: Name,
    input: RouteInput<Name>,
    headers: Headers = {},
  ): Promise<RouteAnswer<Name>> {
    const sent = new Response(routeBody(name, input.body).body);
    const all = { Authorization: `Bearer ${this.token}`, ...Object.fromEntries(sent.headers), ...headers };
    const body = input.body && new Uint8Array(await sent.arrayBuffer());
    const { status, text } = await this.raw(ROUTES[name].method, routePath(name, input), all, body);
    if (status !== 200) throw new Error(`${status} ${text}`);
    return JSON.parse(text);
  }

  async logIn(): Promise<void> {
    const code = await this.call("loginCode", {}, { [DESKTOP_CAPABILITY_HEADER]: CAPABILITY });
    this.token = (await this.call("loginCallback", { body: code })).sessionId ?? "";
  }

  async addModel(baseUrl: string, change: Partial<ModelImport> = {}) {
    const body = {
      providerName: "本机",
      protocol: "openai" as const,
      baseUrl,
      apiKey: API_KEY,
      models: [{ name: "small" }],
    };
    const [model] = (await this.call("importModels", { body: { ...body, ...change } })).models;
    if (!model) throw new Error("No model was imported");
    return model;
  }

  upload(name: string, content: string | Uint8Array) {
    return this.call("upload", { body: { file: new File([Buffer.from(content)], name) } });
  }

  newThread() {
    return this.call("createThread", { body: {} });
  }

  send(id: string, content: string, more: Partial<Send> = {}) {
    return this.call("sendMessage", { params: { id }, body: { content, idempotencyKey: randomUUID(), ...more } });
  }

  async history(id: string): Promise<ChatMessage[]> {
    return (await this.call("listMessages", { params: { id } })).messages;
  }

  connect(token = this.token, extraHeaders: Headers = {}, transport = "websocket"): Promise<PageSocket> {
    const options = {
      auth: { token },
      extraHeaders,
      transports: [transport],
      ca: this.certificate,
      servername: "localhost",
    };
    const socket: PageSocket = io(this.url, { ...options, reconnection: false, forceNew: true });
    this.#sockets.push(socket);
    return new Promise((resolve, reject) => socket.on("connect", () => resolve(socket)).on("connect_error", reject));
  }

  /** Joins the threads' rooms, and collects their events like a page. */
  async watch(...threadIds: string[]): Promise<{ socket: PageSocket; seen(): ChatMessage[] }> {
    const socket = await this.connect();
    const messages = new Map<string, ChatMessage>();
    socket.on("user_message", ({ message }) => messages.set(message.id, message));
    socket.on("agent_message", (event) => {
      const before = messages.get(event.messageId);
      if (!followsGap(before, event)) messages.set(event.messageId, applyAgentEvent(before, event));
    });
    for (const id of threadIds) {
      await new Promise<void>((resolve) =>
        socket.emit("join_room", threadRoom(id), (joined) => {
          if (joined.ok && joined.running) messages.set(joined.running.id, joined.running);
          resolve();
        }),
      );
    }
    return { socket, seen: () => [...messages.values()] };
  }

  close(): void {
    for (const socket of this.#sockets) socket.close();
  }
}
