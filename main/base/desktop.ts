/** Sets up the desktop platform. Every entry of the program uses this. */
import { join } from "node:path";
import { DesktopApp, type EngineSettings, type Facility, type Unsupported } from "@quorvel/desktop";
import type { Installation } from "./installation.ts";
import { appendLog } from "./log.ts";
import { readEnvFile } from "./settings.ts";

const DEBUGGING_PORT = "QUORVEL_DESKTOP_REMOTE_DEBUGGING_PORT";

const loggedFacilities = new Set<Facility>();

export function createDesktopApp(): DesktopApp {
  const app = new DesktopApp({ name: "Lumaro" });
  // A page whose bridge script has failed can't report that itself.
  app.on("page-created", (page) =>
    page.on("bridge-failed", ({ scriptPath, error }) =>
      appendLog(`[main] bridge script failed in page ${page.id} (${scriptPath}): ${error}`, "ERROR", "main"),
    ),
  );
  return app;
}

/** The configuration of the web engine, for `DesktopApp.start`. */
export function engineSettings({ root }: Pick<Installation, "root">, env = process.env): EngineSettings {
  const settings = { headless: env.QUORVEL_DESKTOP_HEADLESS === "1" };
  const port = env[DEBUGGING_PORT] || readEnvFile(join(root, ".env"), DEBUGGING_PORT);
  if (!port) return settings;
  if (!/^\d+$/.test(port)) {
    appendLog(`[main] ${DEBUGGING_PORT} ignored (not a valid port): ${port}`);
    return settings;
  }
  appendLog(`[main] remote debugging on port ${port}`);
  return { ...settings, remoteDebuggingPort: Number(port) };
}

/** Logs what this desktop doesn't support. The program runs without it. */
export function logUnsupported({ facility, message }: Unsupported): void {
  if (loggedFacilities.has(facility)) return;
  loggedFacilities.add(facility);
  appendLog(`[main] ${facility} is not available: ${message}`, "WARN", "main");
}
