/**
 * Connects a bridge script with the main process, as the desktop does: in order, asynchronously, and with copied
 * values.
 */
import type { BridgePort } from "@quorvel/desktop";
import { createPortTable, type PortTable } from "../../../packages/desktop/bridge/ports.page.ts";
import { deferred } from "../../../shared/index.ts";
import type { Host } from "../link/line.ts";

interface MainEnd {
  invoke(channel: string, ...args: unknown[]): unknown;
  send(channel: string, ...args: unknown[]): void;
  port(channel: string, port: BridgePort, message: unknown): void;
}

/** Gets a request before the main process does. `pass` passes it on, and can be called several times. */
type Interceptor = (pass: (payload?: unknown) => Promise<unknown>, payload: unknown) => Promise<unknown>;

export function testLine(main: MainEnd, startArguments: readonly string[]) {
  const listeners = new Map<string, (...args: unknown[]) => void>();
  const interceptors = new Map<string, Interceptor>();
  const traffic: { readonly to: "main" | "page"; readonly channel: string; readonly value: unknown }[] = [];

  function cross<Value>(to: "main" | "page", channel: string, sent: Value, arrive: (value: Value) => void): void {
    const value = structuredClone(sent);
    traffic.push({ to, channel, value });
    setImmediate(() => arrive(value));
  }

  function request(channel: string, args: unknown[]): Promise<unknown> {
    const { promise, resolve, reject } = deferred<unknown>();
    cross("main", channel, args, async (received) => {
      try {
        cross("page", channel, await main.invoke(channel, ...received), resolve);
      } catch (error) {
        setImmediate(() => reject(error));
      }
    });
    return promise;
  }

  const pagePorts: PortTable = createPortTable((message) => cross("main", "port", message, mainPorts.receive));
  const mainPorts: PortTable = createPortTable((message) => cross("page", "port", message, pagePorts.receive));
  let lastPort = 0;

  const host: Host = {
    startArguments,
    invoke(channel, ...args) {
      const intercept = interceptors.get(channel);
      interceptors.delete(channel);
      return intercept?.((payload = args[0]) => request(channel, [payload]), args[0]) ?? request(channel, args);
    },
    send: (channel, ...args) => cross("main", channel, args, (received) => main.send(channel, ...received)),
    on(channel, listener) {
      listeners.set(channel, listener);
      return () => listeners.delete(channel);
    },
    openPort(channel, message) {
      const id = ++lastPort;
      cross("main", channel, message, (received) => main.port(channel, mainPorts.create(id), received));
      return pagePorts.create(id);
    },
    pathForFile: async (file) => (file instanceof File && file.name ? `/home/ada/${file.name}` : ""),
  };

  return {
    host,
    traffic,
    toPage: (channel: string, message: unknown) =>
      cross("page", channel, message, (received) => listeners.get(channel)?.(received)),
    /** Intercepts the next request on the channel. */
    intercept: (channel: string, interceptor: Interceptor) => void interceptors.set(channel, interceptor),
  };
}
