/** The browser for pages off screen. Only one without a display prints to PDF, so a second is started when needed. */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ignore } from "../base/waiting.ts";
import { Browser } from "../browser/browser.ts";
import type { EngineSettings } from "../browser/switches.ts";

export class OffscreenBrowser {
  readonly #settings: EngineSettings;
  #running: Promise<Browser> | undefined;
  #profile: string | undefined;

  constructor(settings: EngineSettings) {
    this.#settings = { ...settings, headless: true };
  }

  /** Starts it again should it have ended. */
  get(): Promise<Browser> {
    this.#running ??= this.#start();
    return this.#running;
  }

  async close(): Promise<void> {
    await (await this.#running?.catch(ignore))?.process.close();
    if (this.#profile) await rm(this.#profile, { recursive: true, force: true, maxRetries: 5 }).catch(ignore);
  }

  async #start(): Promise<Browser> {
    const forget = () => {
      this.#running = undefined;
    };
    try {
      this.#profile ??= await mkdtemp(join(tmpdir(), "desktop-offscreen-"));
      const browser = await Browser.start(this.#profile, this.#settings);
      browser.channel.on("closed", forget);
      return browser;
    } catch (error) {
      forget();
      throw error;
    }
  }
}
