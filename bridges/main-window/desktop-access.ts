/** Passes requests to the desktop, and its events to the page. The main process checks who may do what. */
import type { BridgeHost } from "@quorvel/desktop";
import { DESKTOP_EVENT_CHANNEL, DESKTOP_REQUEST_CHANNEL, type DesktopAccess } from "../../shared/desktop/index.ts";
import { getOrCreate, isRecord, runUnobserved } from "../../shared/index.ts";

type Callback = (event: unknown) => void;

export function desktopAccess(host: BridgeHost, redispatch: Callback): Record<keyof DesktopAccess, unknown> {
  const subscriptions = new Map<unknown, Set<Callback>>();

  host.on(DESKTOP_EVENT_CHANNEL, (event) => {
    if (!isRecord(event) || !event.type) return;
    for (const callback of [...(subscriptions.get(event.type) ?? []), redispatch]) runUnobserved(() => callback(event));
  });

  return {
    platform: host.platform,
    invoke: (request: unknown) => host.invoke(DESKTOP_REQUEST_CHANNEL, request),
    localPathOfFile: (file: unknown) => host.pathForFile(file).catch(() => ""),
    subscribe(type: unknown, callback: Callback) {
      const callbacks = getOrCreate(subscriptions, type, () => new Set<Callback>()).add(callback);
      return () => void callbacks.delete(callback);
    },
  };
}
