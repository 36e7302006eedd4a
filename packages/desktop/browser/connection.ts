/**
 * Implements the browser's debugging protocol with a pair of pipes. Messages are JSON and end with NUL, and each target
 * has a `Channel`.
 */
import type { Readable, Writable } from "node:stream";
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping.js";
import { DesktopError, destroyedError } from "../base/errors.ts";
import { Observable } from "../base/events.ts";
import { type Deferred, deferred, ignore } from "../base/waiting.ts";

type Commands = ProtocolMapping.Commands;
type ChannelEvents = { [Name in keyof ProtocolMapping.Events]: ProtocolMapping.Events[Name] } & { closed: [] };

interface Incoming {
  readonly id?: number;
  readonly sessionId?: string;
  readonly method?: keyof ProtocolMapping.Events;
  readonly params: never;
  readonly result?: unknown;
  readonly error?: { readonly message: string };
}

const BROWSER_ITSELF = "";
/** The size limit of a command. At 100 MiB the browser closes the pipe, and with it every window. */
const MAX_COMMAND_BYTES = 96 * 2 ** 20;

/**
 * Sends commands to the browser or one of its targets, such as a window, a frame or a worker, and receives their
 * events.
 */
export class Channel extends Observable<ChannelEvents> {
  readonly #connection: Connection;
  readonly #sessionId: string;
  readonly #pending = new Map<number, { method: string; answer: Deferred<unknown> }>();
  readonly #children = new Set<Channel>();
  #closed = false;

  constructor(connection: Connection, sessionId: string) {
    super();
    this.#connection = connection;
    this.#sessionId = sessionId;
    this.on("Target.detachedFromTarget", (target) => connection.find(target.sessionId)?.close());
    this.on("Inspector.targetCrashed", () => this.#failPending());
  }

  get isClosed(): boolean {
    return this.#closed;
  }

  send<Method extends keyof Commands>(
    method: Method,
    ...[params]: Commands[Method]["paramsType"]
  ): Promise<Commands[Method]["returnType"]> {
    if (this.#closed) return Promise.reject(destroyedError());
    const answer = deferred<unknown>();
    const id = this.#connection.write(this.#sessionId, method, params);
    if (id === undefined) answer.reject(new DesktopError("DESKTOP_INVALID_ARGUMENT", `${method}: too large`));
    else this.#pending.set(id, { method, answer });
    return answer.promise as Promise<Commands[Method]["returnType"]>;
  }

  /** Sends a command whose answer isn't needed, to a target that may be paused or about to close. */
  post<Method extends keyof Commands>(method: Method, ...params: Commands[Method]["paramsType"]): void {
    this.send(method, ...params).catch(ignore);
  }

  /**
   * The channel of a target that was attached by this one. It is closed together with this one, if it isn't closed
   * before.
   */
  child(sessionId: string): Channel {
    const child = this.#connection.open(sessionId);
    this.#children.add(child);
    child.on("closed", () => this.#children.delete(child));
    return child;
  }

  receive({ id, method, params, result, error }: Incoming): void {
    if (method) {
      this.events.emit(method, params);
      return;
    }
    const call = id === undefined ? undefined : this.#pending.get(id);
    if (id === undefined || !call) return;
    this.#pending.delete(id);
    if (error) call.answer.reject(new DesktopError("DESKTOP_COMMAND_FAILED", `${call.method}: ${error.message}`));
    else call.answer.resolve(result);
  }

  close(): void {
    if (this.#closed) return;
    this.#closed = true;
    this.#failPending();
    this.events.emit("closed");
    this.events.clear();
    for (const child of this.#children) child.close();
  }

  #failPending(): void {
    for (const { answer } of this.#pending.values()) answer.reject(destroyedError());
    this.#pending.clear();
  }
}

export class Connection {
  readonly #channels = new Map<string, Channel>();
  readonly #output: Writable;
  readonly root: Channel;
  #unfinished: Buffer[] = [];
  #lastId = 0;

  constructor(input: Readable, output: Writable) {
    this.#output = output;
    this.root = this.open(BROWSER_ITSELF);
    input.on("data", (chunk: Buffer) => this.#read(chunk));
    input.on("close", () => this.root.close());
    input.on("error", () => this.root.close());
    output.on("error", () => this.root.close());
  }

  open(sessionId: string): Channel {
    const channel = new Channel(this, sessionId);
    this.#channels.set(sessionId, channel);
    channel.on("closed", () => this.#channels.delete(sessionId));
    return channel;
  }

  find(sessionId: string): Channel | undefined {
    return this.#channels.get(sessionId);
  }

  /** Sends a command and returns its id. Undefined if it is too large. */
  write(sessionId: string, method: string, params: unknown): number | undefined {
    const id = ++this.#lastId;
    const bytes = Buffer.from(`${JSON.stringify({ id, method, params, sessionId: sessionId || undefined })}\0`);
    if (bytes.length > MAX_COMMAND_BYTES) return undefined;
    this.#output.write(bytes);
    return id;
  }

  #read(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      const message: Incoming = JSON.parse(Buffer.concat([...this.#unfinished, chunk.subarray(start, end)]).toString());
      this.#unfinished = [];
      start = end + 1;
      this.find(message.sessionId ?? BROWSER_ITSELF)?.receive(message);
    }
    if (start < chunk.length) this.#unfinished.push(chunk.subarray(start));
  }
}
