import type { WebSocketRoute } from "playwright-core";
import type { Chat } from "../driver/index.ts";

type Frame = string | Buffer;

/** Stands between the page and the backend's socket, to delay, lose and cut what passes. */
export class SocketTap {
  #socket: WebSocketRoute | undefined;
  #isCut = false;
  #holdFrom: string | undefined;
  #held: Frame[] | undefined;
  #lose: string | undefined;

  /** Reloads the page, whose socket is open already. */
  static async insert(chat: Chat): Promise<SocketTap> {
    const tap = new SocketTap();
    await chat.window.routeWebSocket(/socket\.io/, (socket) => tap.#connect(socket));
    await chat.reload();
    return tap;
  }

  /** The first frame with this text waits, and all after it. */
  holdFrom(text: string): void {
    this.#holdFrom = text;
  }

  release(): void {
    for (const frame of this.#held ?? []) this.#socket?.send(frame);
    this.#held = this.#holdFrom = undefined;
  }

  /** The next frame with this text never arrives. */
  lose(text: string): void {
    this.#lose = text;
  }

  /** No connection lasts until `mend`. */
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
      if (this.#holdFrom && frame.includes(this.#holdFrom)) this.#held ??= [];
      if (this.#lose && frame.includes(this.#lose)) this.#lose = undefined;
      else if (this.#held) this.#held.push(frame);
      else socket.send(frame);
    });
  }
}
