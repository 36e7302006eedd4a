/** The application: one browser, its windows and sessions, and the program's life from start to exit. */
import { spawn } from "node:child_process";
import type { Server } from "node:net";
import { join, resolve } from "node:path";
import { BY_POLICY, DesktopError, type DesktopErrorCode, destroyedError } from "../base/errors.ts";
import { isUnrefused, Observable, type Refusable } from "../base/events.ts";
import { ignore, within } from "../base/waiting.ts";
import { MessageHub } from "../bridge/message-hub.ts";
import type { Browser } from "../browser/browser.ts";
import type { ProcessGone } from "../browser/browser-process.ts";
import type { EngineSettings } from "../browser/switches.ts";
import { Dialogs } from "../dialogs/dialogs.ts";
import type { DesktopPage, PageServices } from "../page/desktop-page.ts";
import { OffscreenPage, type OffscreenPageOptions } from "../page/offscreen-page.ts";
import { CookieJar } from "../session/cookies.ts";
import { ViewSession } from "../session/view-session.ts";
import { DesktopSystem } from "../system/desktop-system.ts";
import { residentMemory } from "../system/process-memory.ts";
import { DesktopWindow, type WindowOptions } from "../window/desktop-window.ts";
import { PopupWindow } from "../window/popup-window.ts";
import { BrowserChoice } from "./browser-choice.ts";
import { OffscreenBrowser } from "./offscreen-browser.ts";
import { type AppPaths, appPaths } from "./paths.ts";
import { type Launch, lockOrPassOn } from "./single-instance.ts";

export interface AppOptions {
  readonly name: string;
  /** The data folder. By default it has the app's name, in the user's application data. */
  readonly userDataFolder?: string;
  /** Ends the process once everything is closed; `process.exit` by default. */
  readonly endProcess?: (exitCode: number) => void;
}

export interface AppEvents {
  "second-instance": [Launch];
  /** The person has started the running program again, without anything to open. */
  activate: [];
  /** A launch, the first or a later one, had the argument `--open-file=PATH`, which file associations use. */
  "open-file": [path: string];
  /** A listener can refuse the quit. `quit` can be called again to continue it. */
  "before-quit": [Refusable];
  "all-windows-closed": [];
  "child-process-gone": [ProcessGone];
  "page-created": [DesktopPage];
  "popup-opened": [PopupWindow];
}

interface RunningBrowsers {
  readonly browser: Browser;
  readonly offscreen: OffscreenBrowser;
  /** Replaces the browser by another one, if it couldn't show a window. */
  readonly replace: (failure: DesktopError) => Promise<void>;
}

const OPEN_FILE_SWITCH = "--open-file=";
const STORING_LIMIT_MS = 3000;
/** The errors of a browser that never shows a window. */
const NO_WINDOW: readonly DesktopErrorCode[] = [...BY_POLICY, "DESKTOP_BROWSER_FAILED"];

export class DesktopApp extends Observable<AppEvents> {
  readonly name: string;
  readonly paths: AppPaths;
  readonly messages = new MessageHub<DesktopPage>();
  readonly defaultSession = new ViewSession("default", true);
  readonly cookies = new CookieJar(() => this.#browser.channel);
  readonly dialogs = new Dialogs((size) => this.#openWindow({ title: this.name, bounds: size }));
  readonly system: DesktopSystem;
  readonly #endProcess: (exitCode: number) => void;
  readonly #sessions = new Map<string, ViewSession>();
  readonly #windows = new Set<DesktopWindow>();
  readonly #pages = new Map<number, DesktopPage>();
  readonly #services: PageServices = {
    hub: this.messages,
    defaultSession: this.defaultSession,
    created: (page) => {
      this.#pages.set(page.id, page);
      page.on("destroyed", () => this.#pages.delete(page.id));
      this.events.emit("page-created", page);
    },
    openPopup: (target, { browser }, opener) =>
      this.events.emit("popup-opened", new PopupWindow(browser, target, this.#services, opener)),
  };
  #starting: Promise<void> | undefined;
  #running: RunningBrowsers | undefined;
  #lock: Server | undefined;
  #relaunchArgs: readonly string[] | undefined;
  #exiting: Promise<void> | undefined;

  constructor({ name, userDataFolder, endProcess = (exitCode) => process.exit(exitCode) }: AppOptions) {
    super();
    this.name = name;
    this.paths = appPaths(name, userDataFolder && resolve(userDataFolder));
    this.system = new DesktopSystem(() => this.#browser, name, this.paths.userData);
    this.#endProcess = endProcess;
  }

  get isReady(): boolean {
    return this.#running !== undefined && !this.#exiting;
  }

  get windows(): DesktopWindow[] {
    return [...this.#windows];
  }

  /**
   * Requests the lock. False if another instance has it. In this case, that instance has received this launch and
   * `data`, and this one should exit.
   */
  async requestSingleInstanceLock(data?: unknown): Promise<boolean> {
    this.#lock ??= await lockOrPassOn(this.paths.userData, { ...thisLaunch(), data }, (launch) => {
      this.events.emit("second-instance", launch);
      if (launch.args.length === 0 && launch.data === undefined) this.events.emit("activate");
      this.#announceFiles(launch);
    });
    return this.#lock !== undefined;
  }

  /** Starts the browser. Can only be called once. Resolves when the application is ready. */
  start(settings: EngineSettings = {}): Promise<void> {
    this.#starting ??= this.#start(settings);
    return this.#starting;
  }

  /** The in-memory session of that name. */
  session(name: string): ViewSession {
    const session = this.#sessions.get(name) ?? new ViewSession(name, false);
    this.#sessions.set(name, session);
    return session;
  }

  pageById(id: number): DesktopPage | undefined {
    return this.#pages.get(id);
  }

  /** Opens a window. Rejects with `DESKTOP_DESTROYED` if the person closes it before it is complete. */
  async createWindow(options: WindowOptions = {}): Promise<DesktopWindow> {
    const window = await this.#openWindow({ title: this.name, ...options }).catch((error) => {
      if (error instanceof DesktopError && error.code === "DESKTOP_DESTROYED" && !this.#exiting) {
        if (this.#browser.channel.isClosed) {
          throw new DesktopError("DESKTOP_BROWSER_FAILED", "The browser has ended", { cause: error });
        }
        this.#tellIfLastClosed();
      }
      throw error;
    });
    this.#windows.add(window);
    window.on("closed", () => {
      this.#windows.delete(window);
      this.#tellIfLastClosed();
    });
    return window;
  }

  async createOffscreenPage(options: OffscreenPageOptions = {}): Promise<OffscreenPage> {
    const { browser, offscreen } = this.#whenReady();
    if (browser.headless) return OffscreenPage.open(browser, this.#services, options);
    const page = await OffscreenPage.open(await offscreen.get(), this.#services, options);
    offscreen.serve(page);
    return page;
  }

  /** The memory of each renderer process, in KiB. */
  async rendererMemory(): Promise<number[]> {
    const { processInfo } = await this.#browser.channel.send("SystemInfo.getProcessInfo");
    const renderers = processInfo.filter(({ type }) => type === "renderer");
    return [...(await residentMemory(renderers.map(({ id }) => id))).values()];
  }

  /** Quits, unless a listener of `before-quit` refuses that. Windows can't refuse it. */
  async quit(): Promise<void> {
    if (this.#exiting || isUnrefused((event) => this.events.emit("before-quit", event))) await this.exit(0);
  }

  /** Restarts the program when it exits. */
  relaunch(args: readonly string[] = thisLaunch().args): void {
    this.#relaunchArgs = args;
  }

  /** Closes everything without any questions, and ends the process. */
  exit(exitCode = 0): Promise<void> {
    this.#exiting ??= Promise.resolve().then(() => this.#exit(exitCode));
    return this.#exiting;
  }

  get #browser(): Browser {
    return this.#whenReady().browser;
  }

  #whenReady() {
    if (this.#exiting) throw destroyedError();
    if (!this.#running) throw new DesktopError("DESKTOP_NOT_READY", "The application has not started");
    return this.#running;
  }

  async #start(settings: EngineSettings): Promise<void> {
    if (this.#exiting) throw destroyedError();
    await this.#startBrowser(new BrowserChoice(this.paths.userData, settings), settings);
    this.#announceFiles(thisLaunch());
  }

  async #startBrowser(choice: BrowserChoice, settings: EngineSettings, failure?: DesktopError): Promise<void> {
    const { browser, browserPath } = await choice.startNext(failure);
    browser.process.on("gone", (gone) => this.events.emit("child-process-gone", gone));
    let replaced: Promise<void> | undefined;
    this.#running = {
      browser,
      offscreen: new OffscreenBrowser(join(this.paths.userData, "offscreen-browser"), { ...settings, browserPath }),
      replace: (reason) => {
        replaced ??= browser.process.close().then(() => this.#startBrowser(choice, settings, reason));
        return replaced;
      },
    };
  }

  #tellIfLastClosed(): void {
    // This runs after the window's other listeners, which may open another window.
    queueMicrotask(() => this.#windows.size === 0 && !this.#exiting && this.events.emit("all-windows-closed"));
  }

  async #openWindow(options: WindowOptions): Promise<DesktopWindow> {
    const { browser, replace } = this.#whenReady();
    try {
      return await DesktopWindow.open(browser, this.#services, options);
    } catch (error) {
      if (browser.hasShownWindow || !(error instanceof DesktopError && NO_WINDOW.includes(error.code))) throw error;
      await replace(error);
      return this.#openWindow(options);
    }
  }

  #announceFiles({ args, workingFolder }: Launch): void {
    for (const arg of args.filter((text) => text.startsWith(OPEN_FILE_SWITCH))) {
      this.events.emit("open-file", resolve(workingFolder, arg.slice(OPEN_FILE_SWITCH.length)));
    }
  }

  async #exit(exitCode: number): Promise<void> {
    await this.#starting?.catch(ignore);
    for (const page of this.#pages.values()) page.close();
    this.system.dispose();
    const stored = this.#running?.browser.closePages();
    if (stored) await within(STORING_LIMIT_MS, "Closing the pages", stored).catch(ignore);
    await Promise.all([this.#running?.browser.process.close(), this.#running?.offscreen.close()]);
    // The lock is released last, since the next instance can't start its browser while this one uses the profile.
    this.#lock?.close();
    if (this.#relaunchArgs) {
      const args = [...process.execArgv, ...process.argv.slice(1, 2), ...this.#relaunchArgs];
      spawn(process.execPath, args, { detached: true, stdio: "ignore", windowsHide: true }).on("error", ignore).unref();
    }
    this.#endProcess(exitCode);
  }
}

function thisLaunch(): Launch {
  return { args: process.argv.slice(2), workingFolder: process.cwd() };
}
