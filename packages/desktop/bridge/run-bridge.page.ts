/** Runs a bridge script with its `desktopBridge`, separated from the page's own scripts. */
import type { BridgeHost } from "./bridge-host.ts";
import type { IsolatedWorld } from "./line.page.ts";
import type { createPortTable } from "./ports.page.ts";
import type { BridgeCall } from "./wire-messages.ts";
import type { LinkWorlds } from "./world-link.page.ts";

interface BridgeStart {
  readonly origin: string;
  readonly greeting: string;
  readonly platform: string;
  readonly startArguments: readonly string[];
  readonly besideModules: boolean;
}

export function runBridge(start: BridgeStart, link: LinkWorlds, makePorts: typeof createPortTable, script: () => void) {
  const world = globalThis as unknown as IsolatedWorld;
  const line = world.desktopLine;
  if (!line || world.desktopBridge || origin !== start.origin) return;

  type Listener = (...args: unknown[]) => void;
  const listeners = new Map<string, Set<Listener>>();
  const visibilityListeners = new Set<(visible: boolean) => void>();
  const requests = new Map<number, { resolve(value: unknown): void; reject(error: unknown): void }>();
  const ports = makePorts(line.post);
  let lastId = 0;
  let visible = true;

  const request = (call: (id: number) => BridgeCall) =>
    new Promise<unknown>((resolve, reject) => {
      line.post(call(++lastId));
      requests.set(lastId, { resolve, reject });
    });

  function notify<Args extends unknown[]>(all: Iterable<(...args: Args) => void>, ...args: Args): void {
    for (const listener of [...all]) {
      try {
        listener(...args);
      } catch (error) {
        reportError(error);
      }
    }
  }

  line.listen((message) => {
    if (message.kind === "event") notify(listeners.get(message.channel) ?? [], ...message.args);
    else if (message.kind === "reply" || message.kind === "failure") {
      if (message.kind === "reply") requests.get(message.id)?.resolve(message.value);
      else requests.get(message.id)?.reject(message.error);
      requests.delete(message.id);
    } else if (message.kind !== "conduct") ports.receive(message);
    else if (message.conduct.visible !== visible) {
      visible = message.conduct.visible;
      notify(visibilityListeners, visible);
    }
  });

  const meetingPlace = document.createTextNode("");
  const page = link(meetingPlace, "bridge");
  dispatchEvent(new FocusEvent(start.greeting, { relatedTarget: meetingPlace }));

  world.desktopBridge = {
    platform: start.platform,
    startArguments: start.startArguments,
    expose: page.expose,
    invoke: (channel, ...args) => request((id) => ({ kind: "invoke", id, channel, args })),
    send: (channel, ...args) => line.post({ kind: "send", channel, args }),
    on(channel, listener) {
      const ofChannel = listeners.get(channel) ?? new Set();
      listeners.set(channel, ofChannel.add(listener));
      return () => void ofChannel.delete(listener);
    },
    openPort(channel, message) {
      line.post({ kind: "port-open", port: ++lastId, channel, message });
      return ports.create(lastId);
    },
    async pathForFile(file) {
      if (!(file instanceof File)) return "";
      return String(await request((id) => ({ kind: "file-path", id, heldId: line.hold(file) })));
    },
    onVisibilityChange(listener) {
      visibilityListeners.add(listener);
      return () => void visibilityListeners.delete(listener);
    },
  } satisfies BridgeHost;

  const run = () => {
    try {
      script();
    } catch (error) {
      line.post({
        kind: "bridge-failed",
        error: error instanceof Error ? (error.stack ?? error.message) : String(error),
      });
    }
  };
  // This event first occurs between the end of the document and its modules.
  if (start.besideModules) document.addEventListener("readystatechange", run, { once: true });
  else run();
}
