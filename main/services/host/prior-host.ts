/** Makes sure that the previous host has ended. Two hosts would use the same ports and the same database. */
import { existsSync } from "node:fs";
import { uptime } from "node:os";
import { setTimeout as sleep } from "node:timers/promises";
import {
  isPidAlive,
  isPipeGone,
  readShutdownMarkerPid,
  removeFile,
  shutdownMarkerPath,
  waitForPidExit,
} from "@quorvel/service-host";
import { appendLog } from "../../base/index.ts";
import { wasModifiedSince } from "../file-age.ts";
import { requestNativeServiceHostStatusWithRetry, requestNativeServiceHostStopWithRetry } from "../native/control.ts";
import { NativeServiceHostError } from "../native/errors.ts";
import { placeOf, type Site } from "../site.ts";
import {
  clearNativeRuntimeState,
  getNativeRuntimeState,
  isSameProjectRoot,
  type NativeHostControl,
} from "./runtime-state.ts";

const PRIOR_EXIT_TIMEOUT_MS = 15_000;

const warn = (text: string) => appendLog(`[services] ${text}`, "WARN", "services");
const blocked = (message: string) => new NativeServiceHostError("NATIVE_SERVICE_HOST_RECOVERY_BLOCKED", message);

/** Waits for the shutdown marker of the last stop, in the script profile. */
export async function waitForPriorShutdown(site: Site, { timeoutMs = 60_000, pollIntervalMs = 500 } = {}) {
  const marker = shutdownMarkerPath(placeOf(site));
  if (!existsSync(marker)) return;
  appendLog("[services] prior shutdown in progress, waiting for it to finish...", "WARN");
  const deadline = Date.now() + timeoutMs;
  // The marker is checked once more after the deadline, since its age is only known then.
  for (let now = 0; now <= deadline; ) {
    await sleep(pollIntervalMs);
    now = Date.now();
    if (!existsSync(marker)) return appendLog("[services] prior shutdown marker cleared");
    const pid = ownerOf(marker);
    // An incomplete marker contains no process id, and would block every later start. It is ignored once it is older
    // than any stop can take.
    const isStale = pid === undefined ? !wasModifiedSince(marker, now - timeoutMs) : !isPidAlive(pid);
    if (isStale) {
      appendLog(
        `[services] prior shutdown stop process ${pid ?? "(unnamed)"} no longer running; removing stale marker`,
        "WARN",
      );
      removeFile(marker);
      return;
    }
  }
  const message = `PRIOR_SHUTDOWN_TIMEOUT: shutdown marker is still active after ${timeoutMs}ms; refusing to start overlapping services`;
  appendLog(`[services] ${message}`, "ERROR");
  throw new Error(message);
}

/** Asks a running earlier host to stop, in the native profile. The host is never killed. */
export async function prepareNativeServiceHostStart(site: Site): Promise<void> {
  const prior = getNativeRuntimeState(site);
  if (prior && isPidAlive(prior.hostPid)) {
    await stopPriorHost(site, prior);
  } else if (prior && nativeRuntimeStatePredatesCurrentSystemBoot(prior)) {
    clearNativeRuntimeState(site, prior);
    warn(`ignoring native runtime state from before the current system boot (pid=${prior.hostPid})`);
  } else if (prior) {
    warn(`ignoring stale native runtime state host pid=${prior.hostPid}`);
  }
  await clearShutdownMarker(shutdownMarkerPath(placeOf(site)));
}

async function stopPriorHost(site: Site, prior: NativeHostControl): Promise<void> {
  const pid = prior.hostPid;
  if (!isSameProjectRoot(prior.projectRoot, site.root)) {
    throw blocked(`A live native service host belongs to another project root (pid=${pid})`);
  }
  const status = await requestNativeServiceHostStatusWithRetry({ ...prior, timeoutMs: 1500 });
  if (status.accepted) {
    const stop = await requestNativeServiceHostStopWithRetry({
      ...prior,
      reason: "launcher-recovery",
      timeoutMs: 3000,
    });
    // A host that was already ending can exit between the two requests.
    if (!(await waitForPidExit(pid, stop.accepted ? PRIOR_EXIT_TIMEOUT_MS : 0))) {
      throw blocked(`Existing native service host did not stop safely (pid=${pid})`);
    }
    warn(`recovered stale native service host pid=${pid}`);
  } else if (!isPidAlive(pid)) {
    // The state file is kept: from it, the next host learns which services may still be running.
    const error = status.error || "unknown error";
    warn(`native host pid=${pid} exited during status probe (${error}); ignoring stale runtime state`);
  } else if (isPipeGone(status)) {
    clearNativeRuntimeState(site, prior);
    warn(`native control pipe is gone for pid=${pid}; ignoring stale runtime state`);
  } else {
    const error = status.error || "status request failed";
    throw blocked(`Unable to verify the existing native service host (pid=${pid}): ${error}`);
  }
}

async function clearShutdownMarker(marker: string): Promise<void> {
  const pid = ownerOf(marker);
  if (pid !== undefined && isPidAlive(pid)) {
    warn(`native shutdown in progress, waiting for pid=${pid} to exit`);
    if (!(await waitForPidExit(pid, PRIOR_EXIT_TIMEOUT_MS))) {
      throw blocked(`Native shutdown is still in progress (pid=${pid}); refusing to start a second host`);
    }
  }
  if (existsSync(marker) && !removeFile(marker)) {
    throw blocked(`Unable to clear stale native shutdown marker: ${marker}`);
  }
}

/**
 * The id of the process that is shutting down. Undefined if the marker is older than the system's start: the process
 * has ended then, and another one may have its id.
 */
function ownerOf(marker: string): number | undefined {
  return wasModifiedSince(marker, systemStartedAt()) ? readShutdownMarkerPid(marker) : undefined;
}

function nativeRuntimeStatePredatesCurrentSystemBoot({ hostStartedAtUtc }: NativeHostControl): boolean {
  return hostStartedAtUtc !== null && hostStartedAtUtc < systemStartedAt();
}

function systemStartedAt(): number {
  return Date.now() - uptime() * 1000;
}
