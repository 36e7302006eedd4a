/** Restarts everything: stops the services, starts them again, waits for them and reloads the page. */
import { appendLog } from "../../base/index.ts";
import { isUpgradeInProgress } from "../update/upgrade-marker.ts";
import { TerminalRestartError } from "../watchdog/backend-watchdog.ts";
import { resolveServiceUrls, type ServiceUrls } from "./addresses.ts";
import type { ServiceHostHandle } from "./handle.ts";
import { waitForServices } from "./readiness.ts";
import { type StartOptions, startManagedServices } from "./start.ts";
import { stopManagedServices } from "./stop.ts";

const STOP_TIMEOUT_MS = 10_000;

interface RestartOptions extends StartOptions {
  readonly serviceChild: ServiceHostHandle | undefined;
  readonly serviceReadyTimeoutMs: number;
  /** Called between the steps. Throws if a quit has begun. */
  readonly check?: () => void;
  /** Called with the new host, even if the restart was cancelled meanwhile, so that it can be stopped. */
  readonly publishChild: (handle: ServiceHostHandle) => void;
  /** Updates the addresses, and begins to load the page. */
  readonly reload: (urls: ServiceUrls) => void;
}

export async function restartManagedServicesAndReload(
  options: RestartOptions,
): Promise<ServiceUrls & { readonly serviceChild: ServiceHostHandle }> {
  const { serviceChild: previous, serviceReadyTimeoutMs: timeoutMs, signal } = options;
  const check = () => {
    signal?.throwIfAborted();
    options.check?.();
  };
  check();
  appendLog("[main] watchdog triggered restart, stopping services...", "WARN", "main");
  if (isUpgradeInProgress(options.installation.root)) {
    appendLog("[main] watchdog restart skipped: upgrade/install in progress", "WARN", "main");
    throw new Error("upgrade/install in progress; restart deferred");
  }
  if (previous) await stopPrevious(previous);
  check();
  const serviceChild = await startManagedServices({ ...options, profile: previous?.profile ?? options.profile });
  options.publishChild(serviceChild);
  check();
  const urls = await resolveServiceUrls(serviceChild, { timeoutMs, signal });
  check();
  await waitForServices({ ...urls, serviceHandle: serviceChild, timeoutMs, signal });
  check();
  options.reload(urls);
  return { ...urls, serviceChild };
}

async function stopPrevious(handle: ServiceHostHandle): Promise<void> {
  const result = await stopManagedServices({ handle, timeoutMs: STOP_TIMEOUT_MS });
  if (result.status !== "blocked") return;
  const message = `Native service stop blocked: ${result.detail || result.code}`;
  throw handle.profile === "native" ? new TerminalRestartError(message) : new Error(message);
}
