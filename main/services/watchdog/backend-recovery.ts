/** Restarts an unresponsive API under its running native host, so that the page needn't be reloaded. */
import type { ControlAddress } from "@quorvel/service-host";
import { errorMessage, pause } from "../../../shared/index.ts";
import { appendLog, type LogLevel } from "../../base/index.ts";
import { requestNativeServiceHostRestart } from "../native/control.ts";
import { type Probe, probeGet } from "../probe.ts";

const READY_PROBE_TIMEOUT_MS = 2000;

type BackendRecoveryOutcome = "controlled-succeeded" | "full-stack" | "budget-exhausted";

export interface ControlledRecoveryDeps extends ControlAddress {
  readonly apiReadyUrl: string;
  /** Tells whether the host is running. Without it, nothing restarts the backend. */
  readonly isHostAlive: () => boolean;
  readonly launchId: string;
  readonly coordinator: {
    beginBackendRecovery(trigger: string): { readonly desktopRecoveryId: string; readonly attempt: number };
    onBackendRecoveryOutcome(outcome: BackendRecoveryOutcome, id: string, payload?: Record<string, unknown>): void;
  };
  readonly requestRestart?: typeof requestNativeServiceHostRestart;
  readonly probeReady?: Probe;
  readonly requestTimeoutMs?: number;
  readonly readyTimeoutMs?: number;
  readonly pollIntervalMs?: number;
}

type ControlledRecoveryResult =
  | { readonly outcome: "aborted" }
  | { readonly outcome: "controlled-succeeded" | "budget-exhausted"; readonly desktopRecoveryId: string }
  | { readonly outcome: "full-stack"; readonly desktopRecoveryId: string; readonly reason: string };

const ABORTED = { outcome: "aborted" } as const;

const log = (text: string, level?: LogLevel) => appendLog(`[backend-recovery] ${text}`, level, "backend-recovery");

/** Runs one cycle of the recovery coordinator. Never fails. After "full-stack" the caller restarts everything. */
export async function tryControlledBackendRecovery(
  deps: ControlledRecoveryDeps,
  signal?: AbortSignal,
): Promise<ControlledRecoveryResult> {
  const { coordinator, system, pipeName, instanceId, launchId } = deps;
  const { requestRestart = requestNativeServiceHostRestart, requestTimeoutMs = 5000, readyTimeoutMs = 300_000 } = deps;
  const { desktopRecoveryId, attempt } = coordinator.beginBackendRecovery("watchdog");
  const fullStackFallback = (reason: string): ControlledRecoveryResult => {
    coordinator.onBackendRecoveryOutcome("full-stack", desktopRecoveryId, { reason });
    log(`falling back to full-stack restart: ${reason}`, "WARN");
    return { outcome: "full-stack", desktopRecoveryId, reason };
  };
  if (signal?.aborted) return ABORTED;

  const context = { launchId, desktopRecoveryId, trigger: "watchdog", attempt };
  const request = { system, pipeName, instanceId, context, timeoutMs: requestTimeoutMs };
  const reply = await requestRestart(request).catch((error) => `restart request threw: ${errorMessage(error)}`);
  if (typeof reply === "string") return fullStackFallback(reply);
  if (signal?.aborted) return ABORTED;

  if (reply.accepted) {
    if (reply.message?.startsWith("deduplicated")) log(`deduplicated restart request: ${reply.message}`);
  } else if (reply.errorCode === "RECOVERY_IN_PROGRESS") {
    log(`another recovery in progress; waiting for readiness (${reply.error ?? ""})`, "WARN");
  } else if (reply.errorCode === "BACKEND_RESTART_BUDGET_EXHAUSTED") {
    coordinator.onBackendRecoveryOutcome("budget-exhausted", desktopRecoveryId, { detail: reply.error });
    log(`host-side budget exhausted (desktopRecoveryId=${desktopRecoveryId})`, "ERROR");
    return { outcome: "budget-exhausted", desktopRecoveryId };
  } else {
    return fullStackFallback(reply.error || "restart rejected");
  }

  const isReady = await waitForBackendReady(deps, Date.now() + readyTimeoutMs, signal);
  if (signal?.aborted) return ABORTED;
  if (!deps.isHostAlive()) return fullStackFallback("the service host has ended");
  if (!isReady) return fullStackFallback(`ready probe not green within ${readyTimeoutMs}ms`);
  coordinator.onBackendRecoveryOutcome("controlled-succeeded", desktopRecoveryId);
  log(`controlled backend recovery ready (desktopRecoveryId=${desktopRecoveryId})`);
  return { outcome: "controlled-succeeded", desktopRecoveryId };
}

async function waitForBackendReady(deps: ControlledRecoveryDeps, deadline: number, signal?: AbortSignal) {
  const { apiReadyUrl, probeReady = probeGet, pollIntervalMs = 500 } = deps;
  while (Date.now() < deadline && !signal?.aborted && deps.isHostAlive()) {
    if ((await probeReady(apiReadyUrl, READY_PROBE_TIMEOUT_MS, signal)).ok) return true;
    await pause(pollIntervalMs, signal);
  }
  return false;
}
