/**
 * Runs a second browser for invisible pages. Only a browser without a display can print to PDF, so it is started when
 * necessary.
 */
import { ignore } from "../base/waiting.ts";
import { Browser } from "../browser/browser.ts";
import type { EngineSettings } from "../browser/switches.ts";
import type { DesktopPage } from "../page/desktop-page.ts";

/** How long the browser is kept after its last page, since several pages are often printed one after another. */
const IDLE_MS = 30_000;

export class OffscreenBrowser {
  readonly #profileFolder: string;
  readonly #settings: EngineSettings;
  readonly #pages = new Set<object>();
  #idleTimer: NodeJS.Timeout | undefined;
  #running: Promise<Browser> | undefined;
  /** Resolves when the previous browser has ended. */
  #ended: Promise<void> = Promise.resolve();

  constructor(
    profileFolder: string,
    settings: EngineSettings,
    private readonly idleMs = IDLE_MS,
  ) {
    this.#profileFolder = profileFolder;
    // The debugging port is already in use by the browser with the windows.
    const { remoteDebuggingPort: _, ...shared } = settings;
    this.#settings = { ...shared, headless: true };
  }

  /** Returns the browser, and starts it if it isn't running. */
  get(): Promise<Browser> {
    clearTimeout(this.#idleTimer);
    this.#running ??= this.#start();
    return this.#running;
  }

  /**
   * Keeps the browser running while it has pages. It takes as much memory as any other, so it ends some time after its
   * last page.
   */
  serve(page: Pick<DesktopPage, "once">): void {
    clearTimeout(this.#idleTimer);
    this.#pages.add(page);
    page.once("destroyed", () => {
      this.#pages.delete(page);
      if (this.#pages.size === 0) this.#idleTimer = setTimeout(() => void this.close(), this.idleMs).unref();
    });
  }

  async close(): Promise<void> {
    clearTimeout(this.#idleTimer);
    const running = this.#running;
    this.#running = undefined;
    if (running) this.#ended = running.then((browser) => browser.process.close()).catch(ignore);
    await this.#ended;
  }

  #start(): Promise<Browser> {
    // Two browsers can't use the same profile.
    const started = this.#ended.then(() => Browser.start(this.#profileFolder, this.#settings));
    const forget = () => {
      if (this.#running === started) this.#running = undefined;
    };
    started.then((browser) => browser.channel.on("closed", forget), forget);
    return started;
  }
}
