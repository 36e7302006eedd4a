/**
 * Monitors the API while the program runs, and requests a restart after repeated failures. It starts and stops no
 * processes itself.
 */
import { errorMessage, isRecord, withDeadline } from "../../../shared/index.ts";
import { appendLog, type LogLevel } from "../../base/index.ts";
import { apiRoute, type Probe, type ProbeResult, probeGet, QUORVEL_API_IDENTITY_PATTERN } from "../probe.ts";
import { SlidingBudget } from "./sliding-budget.ts";

type WatchdogState = "Disabled" | "Probing" | "Healthy" | "Degraded" | "Restarting";
export type RestartTrigger = "probe-failure" | "unresponsive" | "not-ready";

/**
 * The error of a restart that couldn't stop the services safely. The watchdog then gives up, and only the person can
 * act.
 */
export class TerminalRestartError extends Error {
  readonly terminal = true;
}

const DEFAULTS = {
  probeIntervalMs: 5000,
  failureThreshold: 3,
  busyFailureThreshold: 24,
  notReadyFailureThreshold: 12,
  maxRestartsPerWindow: 3,
  windowMs: 300_000,
};

const MAX_REQUEST_MS = 10_000;

/** The kinds of failures, which are counted separately. The launcher looks for these words in the reasons. */
const TROUBLES = {
  "probe-failure": { word: "failure", threshold: "failureThreshold" },
  unresponsive: { word: "unresponsive", threshold: "busyFailureThreshold" },
  "not-ready": { word: "not-ready", threshold: "notReadyFailureThreshold" },
} as const;

const NO_TROUBLE = { "probe-failure": 0, unresponsive: 0, "not-ready": 0 };

export interface BackendWatchdogOptions extends Partial<typeof DEFAULTS> {
  readonly probeUrl: string;
  /** Restarts the backend. Resolves when it responds again, and stops when the signal fires. */
  readonly onRestart?: (signal: AbortSignal, trigger: RestartTrigger) => Promise<void>;
  readonly onStateChange?: (state: WatchdogState, reason: string) => void;
  readonly probe?: Probe;
}

const log = (text: string, level?: LogLevel) => appendLog(`[watchdog] ${text}`, level, "watchdog");

export class BackendWatchdog {
  readonly #options: BackendWatchdogOptions & typeof DEFAULTS;
  readonly #budget: SlidingBudget;
  #probeUrl: string;
  #state: WatchdogState = "Disabled";
  #counts = { ...NO_TROUBLE };
  #isSuspended = false;
  #isUpgrading = false;
  #epoch = 0;
  #timer: NodeJS.Timeout | undefined;
  #probeInFlight: AbortController | undefined;
  #wantsImmediateProbe = false;
  #restartCount = 0;
  #restart: { readonly controller: AbortController; readonly settled: Promise<void> } | undefined;

  constructor(options: BackendWatchdogOptions) {
    this.#options = { ...DEFAULTS, ...options };
    this.#probeUrl = options.probeUrl;
    this.#budget = new SlidingBudget(this.#options.maxRestartsPerWindow, this.#options.windowMs);
  }

  get state(): WatchdogState {
    return this.#state;
  }

  get isRestarting(): boolean {
    return this.#restart !== undefined;
  }

  setProbeUrl(url: string): void {
    if (!url || url === this.#probeUrl) return;
    this.#invalidateProbe("probe URL changed");
    this.#probeUrl = url;
    log(`probe URL updated to ${url}`);
    this.triggerImmediateProbe();
  }

  start(): void {
    if (this.#state !== "Disabled") return;
    this.#invalidateProbe("start");
    this.#begin("Probing", "start()");
    this.#scheduleProbe();
  }

  stop(): void {
    this.#invalidateProbe("stop");
    this.#restart?.controller.abort(new Error("Watchdog stopped"));
    this.#isSuspended = false;
    this.#isUpgrading = false;
    this.#begin("Disabled", "stop()");
  }

  /** Waits until the restart callback has really returned, even after it was aborted. */
  async waitForIdle(timeoutMs = 20_000): Promise<void> {
    if (!this.#restart) return;
    await withDeadline(this.#restart.settled, timeoutMs, () => {
      throw new Error("Watchdog restart did not settle before shutdown");
    });
  }

  notifyServiceHostExited(exitCode: number): void {
    log(`service host exited with code ${exitCode}`, "WARN");
    if (this.#isUpgrading) log("service host exit during upgrade — suppressing restart probe");
    else this.triggerImmediateProbe();
  }

  /** Pauses the watchdog while a quit or an update controls the services. */
  markUpgrading(): void {
    if (this.#isUpgrading) return;
    this.#isUpgrading = true;
    this.#invalidateProbe("upgrade");
    this.#restart?.controller.abort(new Error("Watchdog paused for upgrade"));
    log("upgrade mode activated — probe failures will be suppressed");
  }

  clearUpgrading(): void {
    if (!this.#isUpgrading) return;
    this.#isUpgrading = false;
    log("upgrade mode cleared");
    this.#counts = { ...NO_TROUBLE };
    this.triggerImmediateProbe();
  }

  triggerImmediateProbe(): void {
    if (!this.#canProbe()) return;
    this.#wantsImmediateProbe = true;
    void this.#probeOnce();
  }

  notifySuspend(): void {
    if (this.#state === "Disabled") return;
    this.#isSuspended = true;
    this.#invalidateProbe("suspend");
    log("system suspending — probe failures will be ignored");
  }

  notifyResume(desktopRecoveryId?: string | null): void {
    const wasSuspended = this.#isSuspended;
    this.#isSuspended = false;
    if (!wasSuspended || this.#state === "Disabled") return;
    const failures = this.#counts["probe-failure"];
    if (failures > 0) log(`system resumed — discarding ${failures} suspend-era failures`);
    this.#counts = { ...NO_TROUBLE };
    log(`post-resume probe${desktopRecoveryId ? ` (desktopRecoveryId=${desktopRecoveryId})` : ""}`);
    this.triggerImmediateProbe();
  }

  #setState(next: WatchdogState, reason: string): void {
    if (next === this.#state) return;
    log(`${this.#state} → ${next} (${reason})`);
    this.#state = next;
    this.#options.onStateChange?.(next, reason);
  }

  /** Enters a state and resets all counters. */
  #begin(next: WatchdogState, reason: string): void {
    this.#counts = { ...NO_TROUBLE };
    this.#setState(next, reason);
  }

  #canProbe(): boolean {
    return this.#state !== "Disabled" && !this.#restart && !this.#isSuspended && !this.#isUpgrading;
  }

  #invalidateProbe(reason: string): void {
    this.#epoch++;
    clearTimeout(this.#timer);
    this.#wantsImmediateProbe = false;
    this.#probeInFlight?.abort(new Error(`Watchdog probe invalidated: ${reason}`));
  }

  #scheduleProbe(): void {
    if (!this.#canProbe() || this.#probeInFlight) return;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.#probeOnce(), this.#wantsImmediateProbe ? 0 : this.#options.probeIntervalMs);
  }

  async #probeOnce(): Promise<void> {
    if (!this.#canProbe() || this.#probeInFlight) return;
    clearTimeout(this.#timer);
    this.#wantsImmediateProbe = false;
    this.#probeInFlight = new AbortController();
    try {
      await this.#examine(this.#probeInFlight.signal, this.#epoch);
      await this.#restart?.settled;
    } finally {
      this.#probeInFlight = undefined;
      this.#scheduleProbe();
    }
  }

  async #examine(signal: AbortSignal, epoch: number): Promise<void> {
    const { probe = probeGet, probeIntervalMs } = this.#options;
    const timeoutMs = Math.min(probeIntervalMs, MAX_REQUEST_MS);

    const liveness = await probe(apiRoute(this.#probeUrl, "/health"), timeoutMs, signal);
    if (signal.aborted) return log(`ignored stale probe result epoch=${epoch}`);
    const failure = describeFailure(liveness);
    if (failure !== undefined) return this.#handleProbeFailure(failure);
    this.#counts["probe-failure"] = 0;
    this.#counts.unresponsive = 0;

    const { status } = await probe(apiRoute(this.#probeUrl, "/health/ready"), timeoutMs, signal);
    if (signal.aborted) return log(`ignored stale ready-probe result epoch=${epoch}`);
    if (status === 503) return this.#count("not-ready", " (ready 503)");
    if (status === 200) this.#counts["not-ready"] = 0;
    this.#setState("Healthy", "probe OK");
  }

  #handleProbeFailure(detail: string): void {
    this.#counts["not-ready"] = 0;
    if (detail.startsWith("timeout after")) {
      this.#count("unresponsive", ` (timeout): ${detail}`);
    } else {
      this.#counts.unresponsive = 0;
      this.#count("probe-failure", `: ${detail}`);
    }
  }

  #count(trigger: RestartTrigger, detail: string): void {
    const { word, threshold } = TROUBLES[trigger];
    const count = ++this.#counts[trigger];
    const tally = `${word} ${count}/${this.#options[threshold]}`;
    log(`probe ${tally}${detail}`, "WARN");
    if (count < this.#options[threshold]) this.#setState("Degraded", tally);
    else this.#maybeTriggerRestart(`${word} threshold reached`, trigger);
  }

  #maybeTriggerRestart(reason: string, trigger: RestartTrigger): void {
    if (this.#budget.isSpent) {
      this.#invalidateProbe("restart budget exhausted");
      this.#setState("Disabled", "restart budget exhausted");
      return;
    }
    this.#budget.use();
    this.#invalidateProbe("restart");
    const controller = new AbortController();
    // The callback runs later, so that the restart is registered already if the callback uses the watchdog.
    const settled = Promise.resolve()
      .then(() => this.#runRestart(controller.signal, ++this.#restartCount, trigger))
      .finally(() => {
        this.#restart = undefined;
      });
    this.#restart = { controller, settled };
    this.#setState("Restarting", reason);
  }

  async #runRestart(signal: AbortSignal, id: number, trigger: RestartTrigger): Promise<void> {
    try {
      signal.throwIfAborted();
      log(`restart ${id} started (trigger=${trigger})`);
      await this.#options.onRestart?.(signal, trigger);
      signal.throwIfAborted();
    } catch (error) {
      if (signal.aborted) {
        log(`restart ${id} cancelled`);
        if (this.#state === "Restarting") this.#begin("Probing", "restart cancelled");
        return;
      }
      log(`restart ${id} failed: ${errorMessage(error)}`, "ERROR");
      if (isRecord(error) && error.terminal === true)
        this.#begin("Disabled", "restart blocked; manual recovery required");
      else this.#begin("Probing", "restart failed, resuming probes");
      return;
    }
    log(`restart ${id} completed`);
    this.#begin("Probing", "restart complete, resuming probes");
  }
}

function describeFailure({ ok, status, body, error }: ProbeResult): string | undefined {
  if (!ok) return error ?? `probe failed: status ${status}`;
  if (QUORVEL_API_IDENTITY_PATTERN.test(body)) return undefined;
  return `identity mismatch: status ${status}, body "${body.slice(0, 120)}"`;
}
