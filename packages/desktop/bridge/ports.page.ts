/** Manages the open ports of a document. This runs both in pages and in the main process. */
import type { BridgePort } from "./bridge-host.ts";
import type { PortMessage } from "./wire-messages.ts";

export type PortTable = ReturnType<typeof createPortTable>;

export function createPortTable(transmit: (message: PortMessage) => void) {
  const open = new Map<number, { deliver(message: unknown): void; end(): void }>();

  /** Runs each call as a separate microtask, so that an error in a listener doesn't affect the others. */
  const later = (call: () => void) => queueMicrotask(call);

  function create(port: number): BridgePort {
    const messageListeners = new Set<(message: unknown) => void>();
    const closeListeners = new Set<() => void>();
    const unheard: unknown[] = [];
    const deliver = (message: unknown) => {
      if (messageListeners.size === 0) unheard.push(message);
      for (const listener of messageListeners) later(() => listener(message));
    };
    const end = () => {
      if (open.delete(port)) for (const listener of closeListeners) later(listener);
    };
    open.set(port, { deliver, end });
    return {
      postMessage(message) {
        if (open.has(port)) transmit({ kind: "port-message", port, message });
      },
      onMessage(listener) {
        messageListeners.add(listener);
        for (const message of unheard.splice(0)) deliver(message);
        return () => void messageListeners.delete(listener);
      },
      onClose(listener) {
        if (open.has(port)) closeListeners.add(listener);
        else later(listener);
        return () => void closeListeners.delete(listener);
      },
      close() {
        if (open.has(port)) transmit({ kind: "port-close", port });
        end();
      },
    };
  }

  function receive(message: PortMessage): void {
    if (message.kind === "port-message") open.get(message.port)?.deliver(message.message);
    else open.get(message.port)?.end();
  }

  function endAll(): void {
    for (const { end } of [...open.values()]) end();
  }

  return { create, receive, endAll };
}
