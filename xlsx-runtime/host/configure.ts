import type { Unsubscribe } from "@quorvel/desktop";
import manifest from "../../package.json" with { type: "json" };
import { registerRequests } from "./requests.ts";
import type { SheetsRuntimeOptions } from "./state/options.ts";
import { setRuntime } from "./state/runtime.ts";

export const XLSX_HOST_VERSION = manifest.version;

/**
 * Configures the engine. This must be called once, before the first view is created. The returned function shuts
 * everything down.
 */
export function configureSheetsRuntime(options: SheetsRuntimeOptions): Unsubscribe {
  setRuntime({ options, views: new Map() });
  const registrations = registerRequests(options.app.messages);
  return () => {
    for (const unregister of registrations) unregister();
    setRuntime(undefined);
  };
}
