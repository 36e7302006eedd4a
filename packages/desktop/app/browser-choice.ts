/**
 * Chooses the installed browser that shows the program. A company's policies may prevent programs from controlling one
 * of them, and some browsers only report this when their first window opens.
 */
import { existsSync } from "node:fs";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { BY_POLICY, DesktopError } from "../base/errors.ts";
import { ignore } from "../base/waiting.ts";
import { Browser } from "../browser/browser.ts";
import { browserKind, findBrowsers } from "../browser/find-browser.ts";
import type { EngineSettings } from "../browser/switches.ts";

interface Candidate {
  readonly browserPath: string;
  readonly profileFolder: string;
  /** Whether the browser replaces one that was refused, now or in an earlier run. */
  readonly isStandIn: boolean;
  readonly hasServed: boolean;
}

interface ChosenBrowser {
  readonly browser: Browser;
  readonly browserPath: string;
}

const NOT_FOUND = "No Chromium, Chrome or Edge; set QUORVEL_BROWSER";
/** The time limit for a browser and its first window, if there is another one to try. */
const PATIENCE_MS = 15_000;

/**
 * The browsers to try. A replacement has its own profile, since browsers of different companies and versions can't read
 * each other's. It is tried first in later runs.
 */
function candidatesIn(userDataFolder: string, paths: readonly string[]): Candidate[] {
  const candidates = paths.map((browserPath, at) => {
    const own = join(userDataFolder, `browser-${browserKind(browserPath)}`);
    const hasServed = existsSync(own);
    const isStandIn = at > 0 || hasServed;
    return { browserPath, profileFolder: isStandIn ? own : join(userDataFolder, "browser"), isStandIn, hasServed };
  });
  return candidates.sort((one, other) => Number(other.hasServed) - Number(one.hasServed));
}

export class BrowserChoice {
  readonly #settings: EngineSettings;
  readonly #untried: Candidate[];
  #candidate: Candidate | undefined;
  #firstFailure: unknown;

  constructor(userDataFolder: string, settings: EngineSettings) {
    this.#settings = settings;
    this.#untried = candidatesIn(userDataFolder, settings.browserPath ? [settings.browserPath] : findBrowsers());
  }

  /** Starts the next browser that can be controlled. `failure` is the error of the previous one. */
  async startNext(failure?: unknown): Promise<ChosenBrowser> {
    if (this.#candidate) await this.#giveUp(this.#candidate, failure);
    const candidate = this.#untried.shift();
    if (!candidate) throw this.#firstFailure ?? new DesktopError("DESKTOP_BROWSER_NOT_FOUND", NOT_FOUND);
    this.#candidate = candidate;
    const { browserPath, profileFolder } = candidate;
    const patienceMs = this.#untried.length > 0 ? PATIENCE_MS : undefined;
    try {
      return {
        browser: await Browser.start(profileFolder, { ...this.#settings, browserPath }, patienceMs),
        browserPath,
      };
    } catch (error) {
      const isHopeless = error instanceof DesktopError && error.code === "DESKTOP_NO_DISPLAY";
      if (isHopeless) throw error;
      return this.startNext(error);
    }
  }

  /** Gives up a browser. If it worked in earlier runs and may work again, it is still tried first next time. */
  async #giveUp({ isStandIn, hasServed, profileFolder }: Candidate, failure: unknown): Promise<void> {
    this.#firstFailure ??= failure;
    const isForbidden = failure instanceof DesktopError && BY_POLICY.includes(failure.code);
    if (isStandIn && (isForbidden || !hasServed))
      await rm(profileFolder, { recursive: true, force: true, maxRetries: 10 }).catch(ignore);
  }
}
