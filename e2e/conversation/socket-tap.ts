import type { WebSocketRoute } from "playwright-core";
import type { SocketEventName } from "../../shared/conversation/index.ts";
import { deferred } from "../../shared/index.ts";
import type { Chat } from "../driver/index.ts";

type Frame = string | Buffer;

/** Intercepts the page's connection to the backend's socket, to delay, drop and interrupt what is sent. */
export class SocketTap {
  #socket: WebSocketRoute | undefined;
  #isCut = false;
  #holdFrom: string | undefined;
  #held: Frame[] | undefined;
  #lose: string | undefined;
  readonly #connected = deferred();

  /** Inserts the tap. The page is loaded again for that, because its socket is open already. */
  static async insert(chat: Chat): Promise<SocketTap> {
    const tap = new SocketTap();
    await chat.window.routeWebSocket(/socket\.io/, (socket) => tap.#connect(socket));
    await chat.reload();
    return tap;
  }

  /** Holds back the first frame with this text, and all frames after it. */
  holdFrom(text: string): void {
    this.#holdFrom = text;
  }

  release(): void {
    for (const frame of this.#held ?? []) this.#socket?.send(frame);
    this.#held = this.#holdFrom = undefined;
  }

  /** Drops the next frame with this text. */
  lose(text: string): void {
    this.#lose = text;
  }

  /** Sends an event to the page, for instance one that only other editions' backends send. */
  async tell(event: SocketEventName, payload: object): Promise<void> {
    await this.#connected.promise;
    this.#socket?.send(`42${JSON.stringify([event, payload])}`);
  }

  /** Cuts the connection, and every new one until `mend` is called. */
  async cut(): Promise<void> {
    this.#isCut = true;
    await this.#socket?.close();
  }

  mend(): void {
    this.#isCut = false;
  }

  async #connect(socket: WebSocketRoute): Promise<void> {
    if (this.#isCut) return socket.close();
    this.#socket = socket;
    socket.connectToServer().onMessage((frame) => {
      if (frame.toString().startsWith("40")) this.#connected.resolve();
      if (this.#holdFrom && frame.includes(this.#holdFrom)) this.#held ??= [];
      if (this.#lose && frame.includes(this.#lose)) this.#lose = undefined;
      else if (this.#held) this.#held.push(frame);
      else socket.send(frame);
    });
  }
}
