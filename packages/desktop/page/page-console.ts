/** Reports the console of a page: the output of its scripts, their uncaught errors, and messages of the browser. */
import type { Protocol } from "devtools-protocol";
import type { Channel } from "../browser/connection.ts";
import type { ConsoleMessage } from "./page-events.ts";

const LEVELS: Readonly<Record<string, ConsoleMessage["level"]>> = {
  verbose: "debug",
  debug: "debug",
  warning: "warning",
  error: "error",
  assert: "error",
};

export function hearConsole(channel: Channel, listener: (message: ConsoleMessage) => void): void {
  channel.on("Runtime.consoleAPICalled", ({ type, args }) => {
    listener({ level: LEVELS[type] ?? "info", message: args.map(describe).join(" ") });
    // The browser keeps all printed objects in memory while there is a listener.
    if (args.some((arg) => arg.objectId)) channel.post("Runtime.releaseObjectGroup", { objectGroup: "console" });
  });
  channel.on("Runtime.exceptionThrown", ({ exceptionDetails: { text, exception } }) => {
    listener({ level: "error", message: exception ? `${text} ${describe(exception)}` : text });
  });
  channel.on("Log.entryAdded", ({ entry }) => listener({ level: LEVELS[entry.level] ?? "info", message: entry.text }));
  channel.post("Log.enable");
}

function describe({ description, value }: Protocol.Runtime.RemoteObject): string {
  return description ?? String(value);
}
