/** The desktop session's message bus, on Linux. */
import type { MessageBus } from "@homebridge/dbus-native";
import { ignore } from "../base/waiting.ts";

export interface BusInterface {
  readonly name: string;
  /** The signatures of each method's arguments and results. */
  readonly methods: Readonly<Record<string, readonly [string, string]>>;
  readonly properties: Readonly<Record<string, string>>;
}

interface BusCall {
  readonly destination: string;
  readonly path: string;
  readonly interface: string;
  readonly member: string;
  readonly signature?: string;
  readonly body?: readonly unknown[];
}

// The library only declares its functions for clients.
declare module "@homebridge/dbus-native" {
  export function sessionBus(options: { busAddress: string } | { socket: string }): MessageBus;
  interface MessageBus {
    exportInterface(implementation: object, path: string, description: BusInterface): void;
    sendSignal(path: string, interfaceName: string, member: string, signature: string, body: unknown[]): void;
  }
}

export const BUS_ITSELF = {
  destination: "org.freedesktop.DBus",
  path: "/org/freedesktop/DBus",
  interface: "org.freedesktop.DBus",
} as const;

/** Connects to the session bus. Undefined if there is none. */
export async function connectSessionBus(address: string | undefined): Promise<MessageBus | undefined> {
  if (!address?.startsWith("unix:")) return undefined;
  const { sessionBus } = await import("@homebridge/dbus-native");
  const abstractName = /\babstract=([^,;]+)/.exec(address)?.[1];
  const bus = sessionBus(abstractName ? { socket: `\0${abstractName}` } : { busAddress: address });
  bus.connection.on("error", () => bus.connection.stream.destroy());
  return callBus(bus, { ...BUS_ITSELF, member: "GetId" }).then(() => bus, ignore);
}

/** Returns the first result of the call. */
export function callBus(bus: MessageBus, call: BusCall): Promise<unknown> {
  const { stream } = bus.connection;
  return new Promise((resolve, reject) => {
    const closed = () => reject(new Error("The bus has closed"));
    if (stream.destroyed) return closed();
    stream.once("close", closed);
    bus.invoke({ ...call }, (error, result) => {
      stream.off("close", closed);
      if (error) reject(new Error(`${error.name}: ${error.message}`));
      else resolve(result);
    });
  });
}
