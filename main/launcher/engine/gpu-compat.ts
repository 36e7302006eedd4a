/**
 * Handles machines on which the web engine's GPU process keeps crashing. A flag file stores the current tier: tier 1
 * runs without hardware acceleration, and tier 2 without the sandbox. There are no further tiers, so repeated crashes
 * never cause endless restarts.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { EngineSettings, ProcessGone } from "@quorvel/desktop";
import { errorCode, errorMessage } from "../../../shared/index.ts";
import { appendLog, type LogLevel } from "../../base/index.ts";

type Tier = 0 | 1 | 2;

export const GPU_COMPAT_RESET = "--gpu-compat-reset";
const FLAG_FILE = "gpu-compat.flag.json";
const GPU_CRASH_REASONS: readonly ProcessGone["reason"][] = ["crashed", "launch-failed"];
const GPU_CRASH_WINDOW_MS = 60_000;

export class GpuCompatibility {
  readonly #flagPath: string;
  readonly #pinnedTier: Tier | undefined;
  #lastCrashAt = Number.NEGATIVE_INFINITY;
  #hasRequestedRestart = false;

  constructor(userDataFolder: string, args: readonly string[], env = process.env) {
    const pin = args.includes("--gpu-compat") ? "1" : env.QUORVEL_GPU_COMPAT;
    this.#pinnedTier = pin === "1" ? 1 : pin === "2" ? 2 : undefined;
    this.#flagPath = env.QUORVEL_GPU_COMPAT_PATH || join(userDataFolder, FLAG_FILE);
    if (args.includes(GPU_COMPAT_RESET)) this.#resetFlag();
  }

  engineSettings(): EngineSettings {
    const tier = this.#pinnedTier ?? this.#readFlagTier();
    if (tier === 1) log("tier 1: disabling hardware acceleration", "INFO");
    if (tier === 2) log("tier 2: disabling the web engine's process sandbox (--no-sandbox)");
    return { hardwareAcceleration: tier !== 1, sandbox: tier !== 2 };
  }

  handleChildProcessGone({ type, reason, exitCode }: ProcessGone, requestRestart: () => void, now = Date.now()): void {
    if (type !== "gpu") return;
    const details = `(reason=${reason}, exitCode=${exitCode ?? "n/a"})`;
    const counts = GPU_CRASH_REASONS.includes(reason);
    if (counts) log(`GPU process crashed ${details}`);
    else log(`GPU process gone ${details}, not triggering compat mode`, "INFO");
    if (!counts) return;

    const next = this.#readFlagTier() + 1;
    const objection = this.#objectionTo(next, now);
    if (objection) log(objection);
    else if (!this.#writeFlag(next, now)) log("compat flag not persisted, skipping restart", "ERROR");
    else {
      this.#hasRequestedRestart = true;
      log(
        next === 1
          ? "repeated GPU crashes within 60s; requesting restart with hardware acceleration disabled (tier 1)"
          : "repeated GPU crashes within 60s under tier-1 compat; requesting restart with the web engine's sandbox disabled (tier 2)",
      );
      requestRestart();
    }
  }

  /**
   * The reason why this crash doesn't lead to the next tier. Undefined if it does. Crashes that count are remembered.
   */
  #objectionTo(next: number, now: number): string | undefined {
    if (this.#hasRequestedRestart) return "restart already requested, skipping restart";
    if (this.#pinnedTier) {
      return `tier ${this.#pinnedTier} pinned via --gpu-compat / QUORVEL_GPU_COMPAT; auto-escalation disabled`;
    }
    if (next > 2) return "tier 2 (sandbox disabled) already active; no further fallback available";
    const isFirst = now - this.#lastCrashAt > GPU_CRASH_WINDOW_MS;
    this.#lastCrashAt = now;
    return isFirst ? "first crash in window, allowing the web engine to recover" : undefined;
  }

  /** Reads the current tier. Any file at the path, even an invalid one, counts as tier 1 at least. */
  #readFlagTier(): Tier {
    try {
      return JSON.parse(readFileSync(this.#flagPath, "utf8")).tier === 2 ? 2 : 1;
    } catch {
      return existsSync(this.#flagPath) ? 1 : 0;
    }
  }

  #writeFlag(tier: number, createdAt: number): boolean {
    try {
      mkdirSync(dirname(this.#flagPath), { recursive: true });
      writeFileSync(this.#flagPath, JSON.stringify({ tier, createdAt }, null, 2));
      log(`flag written: ${this.#flagPath} (tier ${tier})`, "INFO");
      return true;
    } catch (error) {
      log(`failed to write flag: ${errorMessage(error)}`, "ERROR");
      return false;
    }
  }

  #resetFlag(): void {
    try {
      rmSync(this.#flagPath);
      log(`reset: removed ${this.#flagPath}; next launches run at full fidelity`, "INFO");
    } catch (error) {
      if (errorCode(error) === "ENOENT") log("reset: no compat flag present", "INFO");
      else log(`reset failed: ${errorMessage(error)}`, "ERROR");
    }
  }
}

function log(message: string, level: LogLevel = "WARN"): void {
  appendLog(`[gpu-compat] ${message}`, level, "main");
}
