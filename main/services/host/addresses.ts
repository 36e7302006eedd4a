/** Waits until a host reports the addresses of the services. */
import { setTimeout as sleep } from "node:timers/promises";
import { clamp, deferred, withDeadline } from "../../../shared/index.ts";
import { nativeHostExitedError, readNativeStartupFailure } from "../native/diagnostics.ts";
import { NativeServiceHostError } from "../native/errors.ts";
import type { Site } from "../site.ts";
import { childHasExited, mayHaveLeftServices, type ServiceHostHandle } from "./handle.ts";
import { belongsTo, type RuntimeState, readRuntimeState } from "./runtime-state.ts";

const POLL_MS = 500;

export type ServiceUrls = Pick<RuntimeState, "frontendUrl" | "apiUrl">;

/** Waits for the addresses. Throws as soon as the host has ended or reports a failure. */
export async function resolveServiceUrls(
  handle: ServiceHostHandle,
  { timeoutMs = 180_000, signal }: { readonly timeoutMs?: number; readonly signal?: AbortSignal } = {},
): Promise<ServiceUrls> {
  const deadline = Date.now() + timeoutMs;
  let lastState = "";
  let lastInstanceId = "";
  while (true) {
    signal?.throwIfAborted();
    if (childHasExited(handle.child) && !mayHaveLeftServices(handle)) throw nativeHostExitedError(handle);
    const state = readRuntimeState(handle.installation, handle.spawnedAt);
    if (state && (handle.profile !== "native" || isNativeHostReady(handle, state))) {
      if (state.frontendUrl && state.apiUrl) return { frontendUrl: state.frontendUrl, apiUrl: state.apiUrl };
    }
    lastState = state?.state || lastState;
    lastInstanceId = state?.instanceId || lastInstanceId;
    if (Date.now() >= deadline) break;
    await waitForNews(handle, clamp(deadline - Date.now(), 1, POLL_MS), signal);
  }
  const detail = diagnosticsOf(handle, lastInstanceId);
  const context = [lastState && `last state: ${lastState}`, detail && `host diagnostics: ${detail}`].filter(Boolean);
  const suffix = context.length > 0 ? ` (${context.join("; ")})` : "";
  throw new Error(`runtime-state.json service URLs not available within ${timeoutMs}ms${suffix}`);
}

function isNativeHostReady(handle: ServiceHostHandle, file: RuntimeState): boolean {
  const invalid = (text: string) =>
    new NativeServiceHostError("NATIVE_SERVICE_STATE_INVALID", `Native runtime state ${text}`);
  if (!belongsTo(handle, file)) {
    const pids = `expected pid=${handle.child.pid ?? "unknown"}, actual pid=${file.hostPid || "missing"}`;
    throw invalid(`does not belong to the current host (${pids})`);
  }
  const state = file.state.toLowerCase();
  if (state === "stopped" || state === "failed") {
    const detail = diagnosticsOf(handle, file.instanceId);
    throw invalid(`entered ${state}${detail && `: ${detail}`}`);
  }
  return state === "ready";
}

function diagnosticsOf({ installation, launchStartedAt }: ServiceHostHandle, expectedInstanceId: string): string {
  return readNativeStartupFailure(installation, { expectedInstanceId, notBeforeMs: launchStartedAt });
}

/**
 * Waits for the next output of the host, or until the time is over. The supervisor prints a line whenever it has
 * written the state file.
 */
async function waitForNews({ child }: ServiceHostHandle, ms: number, signal?: AbortSignal): Promise<void> {
  const news = deferred();
  const wake = () => news.resolve();
  child.on("exit", wake).stdout.on("data", wake);
  signal?.addEventListener("abort", wake);
  await withDeadline(news.promise, ms, wake);
  child.off("exit", wake).stdout.off("data", wake);
  signal?.removeEventListener("abort", wake);
}

export function resolveFrontendUrl(site: Site, timeoutMs = 60_000, notBeforeMs?: number): Promise<string> {
  return resolveAddress("FrontendUrl", timeoutMs, () => readRuntimeState(site, notBeforeMs)?.frontendUrl);
}

export function resolveApiUrl(site: Site, timeoutMs = 60_000, notBeforeMs?: number): Promise<string> {
  return resolveAddress("ApiUrl", timeoutMs, () => readRuntimeState(site, notBeforeMs)?.apiUrl);
}

async function resolveAddress(key: string, timeoutMs: number, read: () => string | undefined): Promise<string> {
  for (const deadline = Date.now() + timeoutMs; Date.now() < deadline; await sleep(POLL_MS)) {
    const address = read();
    if (address) return address;
  }
  throw new Error(`runtime-state.json ${key} not available within ${timeoutMs}ms`);
}
