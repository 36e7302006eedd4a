/** The browser for pages off screen. Only one without a display prints to PDF, so a second is started when needed. */
import { ignore } from "../base/waiting.ts";
import { Browser } from "../browser/browser.ts";
import type { EngineSettings } from "../browser/switches.ts";

export class OffscreenBrowser {
  readonly #profileFolder: string;
  readonly #settings: EngineSettings;
  #running: Promise<Browser> | undefined;

  constructor(profileFolder: string, settings: EngineSettings) {
    this.#profileFolder = profileFolder;
    // The debugging port belongs to the browser with the windows.
    const { remoteDebuggingPort: _, ...shared } = settings;
    this.#settings = { ...shared, headless: true };
  }

  /** Starts it again should it have ended. */
  get(): Promise<Browser> {
    this.#running ??= this.#start();
    return this.#running;
  }

  async close(): Promise<void> {
    await (await this.#running?.catch(ignore))?.process.close();
  }

  async #start(): Promise<Browser> {
    const forget = () => {
      this.#running = undefined;
    };
    try {
      const browser = await Browser.start(this.#profileFolder, this.#settings);
      browser.channel.on("closed", forget);
      return browser;
    } catch (error) {
      forget();
      throw error;
    }
  }
}
