/** Receives the requests, messages and ports of all pages in the main process, by channel. */
import { DesktopError } from "../base/errors.ts";
import { Emitter, type Unsubscribe } from "../base/events.ts";
import type { BridgePort } from "./bridge-host.ts";

/**
 * The sender of a message. This is always the page's main frame, with a document of the origin that the program has
 * loaded.
 */
export interface Sender<Page> {
  readonly page: Page;
  readonly frameId: string;
  readonly isMainFrame: true;
  /** The document's address when it sent the message. */
  readonly url: string;
}

type RequestHandler<Page> = (sender: Sender<Page>, ...args: unknown[]) => unknown;
type PortHandler<Page> = (sender: Sender<Page>, port: BridgePort, message: unknown) => void;

export class MessageHub<Page> {
  readonly #requestHandlers = new Map<string, RequestHandler<Page>>();
  readonly #portHandlers = new Map<string, PortHandler<Page>>();
  readonly #listeners = new Emitter<Record<`on:${string}`, [Sender<Page>, ...unknown[]]>>();

  /** Handles a channel's requests. The page gets the name, the message and the code of a thrown error. */
  handle(channel: string, handler: RequestHandler<Page>): Unsubscribe {
    return occupy(this.#requestHandlers, channel, handler);
  }

  /** Handles the ports that are opened on a channel. Without a handler, a port is closed. */
  handlePorts(channel: string, handler: PortHandler<Page>): Unsubscribe {
    return occupy(this.#portHandlers, channel, handler);
  }

  on(channel: string, listener: (sender: Sender<Page>, ...args: unknown[]) => void): Unsubscribe {
    return this.#listeners.on(`on:${channel}`, listener);
  }

  /** @internal */
  answer(channel: string, sender: Sender<Page>, args: unknown[]): unknown {
    const handler = this.#requestHandlers.get(channel);
    if (!handler) throw new DesktopError("DESKTOP_NO_HANDLER", `No handler registered for '${channel}'`);
    return handler(sender, ...args);
  }

  /** @internal */
  deliver(channel: string, sender: Sender<Page>, args: unknown[]): void {
    this.#listeners.emit(`on:${channel}`, sender, ...args);
  }

  /** @internal */
  offerPort(channel: string, sender: Sender<Page>, port: BridgePort, message: unknown): void {
    const handler = this.#portHandlers.get(channel);
    if (handler) queueMicrotask(() => handler(sender, port, message));
    else port.close();
  }
}

function occupy<Handler>(handlers: Map<string, Handler>, channel: string, handler: Handler): Unsubscribe {
  if (handlers.has(channel)) throw new DesktopError("DESKTOP_CHANNEL_TAKEN", `'${channel}' has a handler already`);
  handlers.set(channel, handler);
  return () => {
    if (handlers.get(channel) === handler) handlers.delete(channel);
  };
}
