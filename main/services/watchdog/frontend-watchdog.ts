/** Reloads a page that is blank, doesn't respond, has lost its graphics process twice, or uses too much memory. */
import { MIB, runUnobserved, withDeadline } from "../../../shared/index.ts";
import { appendLog, type LogLevel } from "../../base/index.ts";
import { SlidingBudget } from "./sliding-budget.ts";

/** Evaluates to "no-root", "blank" or "ok" in a page. */
const BLANK_PROBE_EXPRESSION = `(() => {
  const root = document.getElementById("root");
  if (!root) return "no-root";
  return root.childElementCount === 0 && !(root.innerText || root.textContent || "").trim() ? "blank" : "ok";
})()`;

/** How many checks in a row must find a blank page. A single one may happen during a change of route. */
const BLANK_THRESHOLD = 2;

const DEFAULTS = {
  probeIntervalMs: 30_000,
  probeTimeoutMs: 5000,
  settleMs: 45_000,
  unresponsiveGraceMs: 45_000,
  memoryWarnBytes: 1536 * MIB,
  memoryReloadBytes: 3072 * MIB,
  maxReloadsPerWindow: 3,
  windowMs: 600_000,
  backoffBaseMs: 30_000,
  backoffMaxMs: 600_000,
  devMode: false,
  getRendererMemoryKb: (): number | undefined => undefined,
  log: (message: string, level: LogLevel) => appendLog(message, level, "frontend-watchdog"),
};

export interface WatchedPage {
  readonly isDestroyed: boolean;
  evaluate(expression: string): Promise<unknown>;
  reload(): unknown;
}

export interface FrontendWatchdogOptions extends Partial<typeof DEFAULTS> {
  readonly getWindow: () => { readonly isDestroyed: boolean; readonly page: WatchedPage } | undefined;
}

type Verdict = "ok" | "blank" | "no-root" | "error";

export class FrontendWatchdog {
  readonly #options: FrontendWatchdogOptions & typeof DEFAULTS;
  readonly #reloads: SlidingBudget;
  readonly #gpuCrashes = new SlidingBudget(2, 300_000);
  /** Identifies the current run, so that a check that continues after a stop can be recognised. */
  #run: symbol | undefined;
  #probeTimer: NodeJS.Timeout | undefined;
  #unresponsiveTimer: NodeJS.Timeout | undefined;
  #tickCount = 0;
  #consecutiveBlanks = 0;
  #exhaustionCount = 0;
  #backoffUntil = 0;
  #lastReloadAt = 0;

  constructor(options: FrontendWatchdogOptions) {
    this.#options = { ...DEFAULTS, ...options };
    this.#reloads = new SlidingBudget(this.#options.maxReloadsPerWindow, this.#options.windowMs);
  }

  start(): void {
    if (this.#run) return;
    this.#run = Symbol();
    this.#options.log("runtime renderer watchdog started", "INFO");
    this.#scheduleProbe(this.#run);
  }

  stop(): void {
    clearTimeout(this.#probeTimer);
    this.#cancelGrace();
    this.#run = undefined;
    this.#consecutiveBlanks = 0;
    this.#exhaustionCount = 0;
    this.#backoffUntil = 0;
    this.#reloads.reset();
    this.#gpuCrashes.reset();
  }

  notifyUnresponsive(): void {
    const { devMode, unresponsiveGraceMs, log } = this.#options;
    if (!this.#run || this.#unresponsiveTimer) return;
    if (devMode) {
      log("renderer unresponsive (dev mode — logging only, debugger pause looks identical)", "WARN");
      return;
    }
    log(`renderer unresponsive — reloading in ${unresponsiveGraceMs}ms unless it recovers`, "WARN");
    this.#unresponsiveTimer = setTimeout(() => this.#reloadIfStillUnresponsive(), unresponsiveGraceMs);
  }

  notifyResponsive(): void {
    if (!this.#unresponsiveTimer) return;
    this.#cancelGrace();
    this.#options.log("renderer responsive again — unresponsive reload cancelled", "INFO");
  }

  notifyChildProcessGone({ type, reason }: { readonly type: string; readonly reason: string }): void {
    const { devMode, log } = this.#options;
    if (!this.#run || type !== "GPU" || (reason !== "crashed" && reason !== "oom")) return;
    if (devMode) {
      log(`GPU process gone (reason=${reason}, dev mode — logging only)`, "WARN");
      return;
    }
    this.#gpuCrashes.use();
    log(`GPU process gone (reason=${reason}, ${this.#gpuCrashes.used}/2 in 5min)`, "WARN");
    if (!this.#gpuCrashes.isSpent) return;
    this.#gpuCrashes.reset();
    this.#requestReload("GPU process crashed repeatedly");
  }

  #cancelGrace(): void {
    clearTimeout(this.#unresponsiveTimer);
    this.#unresponsiveTimer = undefined;
  }

  #livePage(): WatchedPage | undefined {
    const window = this.#options.getWindow();
    return window && !window.isDestroyed && !window.page.isDestroyed ? window.page : undefined;
  }

  #scheduleProbe(run: symbol): void {
    if (run !== this.#run) return;
    const tick = () => this.#probeOnce().finally(() => this.#scheduleProbe(run));
    this.#probeTimer = setTimeout(() => runUnobserved(tick), this.#options.probeIntervalMs);
  }

  async #probeOnce(): Promise<void> {
    if (!this.#livePage()) return;
    if (++this.#tickCount % 2 === 0) this.#checkRendererMemory();
    const verdict = await this.#probeBlank();
    if (verdict === "ok") this.#consecutiveBlanks = 0;
    if (verdict !== "blank") return;
    const blanks = ++this.#consecutiveBlanks;
    this.#options.log(`blank renderer probe (${blanks}/${BLANK_THRESHOLD})`, "WARN");
    if (blanks >= BLANK_THRESHOLD) this.#requestReload(`renderer blank on ${blanks} consecutive probes`);
  }

  /**
   * Checks whether the page is blank. Undefined if there is no page, if it has just been reloaded, or if the watchdog
   * was stopped meanwhile.
   */
  async #probeBlank(): Promise<Verdict | undefined> {
    const run = this.#run;
    const page = this.#livePage();
    if (!page || Date.now() - this.#lastReloadAt < this.#options.settleMs) return undefined;
    const answer = page.evaluate(BLANK_PROBE_EXPRESSION).catch(() => "error");
    const value = await withDeadline(answer, this.#options.probeTimeoutMs, () => "error");
    if (run !== this.#run) return undefined;
    return value === "blank" || value === "no-root" || value === "error" ? value : "ok";
  }

  async #reloadIfStillUnresponsive(): Promise<void> {
    this.#cancelGrace();
    const verdict = await this.#probeBlank();
    if (verdict === "ok")
      this.#options.log("renderer recovered during unresponsive grace probe — reload cancelled", "INFO");
    else if (verdict) this.#requestReload("renderer unresponsive beyond grace window (confirmed by probe)");
  }

  #checkRendererMemory(): void {
    const { getRendererMemoryKb, memoryReloadBytes, memoryWarnBytes, log } = this.#options;
    const bytes = (getRendererMemoryKb() ?? 0) * 1024;
    const use = `renderer memory ${Math.round(bytes / MIB)}MB`;
    if (bytes <= 0) return;
    if (bytes >= memoryReloadBytes) this.#requestReload(`${use} ≥ reload threshold`);
    else if (bytes >= memoryWarnBytes)
      log(`${use} above warn threshold (${Math.round(memoryWarnBytes / MIB)}MB)`, "WARN");
  }

  #requestReload(reason: string): void {
    const { backoffBaseMs, backoffMaxMs, log } = this.#options;
    const page = this.#livePage();
    this.#consecutiveBlanks = 0;
    if (Date.now() < this.#backoffUntil) {
      log(`reload suppressed (backoff active): ${reason}`, "INFO");
    } else if (this.#reloads.isSpent) {
      const backoffMs = Math.min(backoffBaseMs * 2 ** this.#exhaustionCount++, backoffMaxMs);
      this.#backoffUntil = Date.now() + backoffMs;
      log(`reload budget exhausted — suppressing reloads for ${Math.round(backoffMs / 1000)}s`, "WARN");
    } else if (page) {
      this.#reloads.use();
      this.#exhaustionCount = 0;
      this.#lastReloadAt = Date.now();
      log(`reloading renderer: ${reason}`, "WARN");
      runUnobserved(() => page.reload());
    }
  }
}
