import type { DesktopWindow } from "@quorvel/desktop";
import { readMakerDomains } from "./allow-list.ts";
import * as controls from "./controls.ts";
import { type CreationOptions, openWindow, type Splash, showSplash } from "./creation.ts";
import { FrontendLoader, type WindowRecoveryObserver } from "./frontend-loader.ts";
import { applyWindowPlacement, saveWindowPlacement, watchDisplays } from "./placement.ts";
import { liveWindow, type MainWindowOptions, type WindowRecord } from "./state.ts";

/**
 * The program's main window. The object exists before the window is created and after it is closed, and its methods
 * then do nothing. Most of them are the function of the same name in the file of its concern, without that function's
 * first argument.
 */
export class MainWindow {
  readonly #record: WindowRecord;
  readonly #loader: FrontendLoader;
  #splash: Splash | undefined;

  constructor(options: MainWindowOptions) {
    const domains = readMakerDomains(options.installation);
    this.#record = { ...options, domains };
    this.#loader = new FrontendLoader(domains);
  }

  /** Creates the main window, which is empty at first. */
  async createMainWindow(options: CreationOptions): Promise<DesktopWindow> {
    const window = await openWindow(this.#record, options);
    this.#loader.attach(window);
    return window;
  }

  /** Shows the splash page, unless the window shows a page already. */
  showSplash(pellixDownloadUrl: string | undefined): void {
    const { page } = this.getMainWindow() ?? {};
    if (page && !page.url && !page.isLoading) this.#splash = showSplash(page, this.#record, pellixDownloadUrl);
  }

  get wasCreated(): boolean {
    return this.#record.window !== undefined;
  }

  /** The splash page, once it is shown. */
  get splash(): Splash | undefined {
    return this.#splash;
  }

  /** The main window. Undefined before it is created and after it is destroyed. */
  readonly getMainWindow = this.#bind(liveWindow);
  readonly send = this.#bind(controls.send);

  // Handlers
  setCloseActionHandler(handler: () => void): void {
    this.#record.closeActionHandler = handler;
  }

  setActivationHandler(handler: (uri: string) => void): void {
    this.#record.activationHandler = handler;
  }

  setWindowRecoveryObserver(observer: WindowRecoveryObserver): void {
    this.#loader.observer = observer;
  }

  // State and place
  readonly getWindowState = this.#bind(controls.getWindowState);
  readonly bringToFront = this.#bind(controls.bringToFront);
  readonly revealWindowInMode = this.#bind(controls.revealWindowInMode);
  readonly hideToTray = this.#bind(controls.hideToTray);
  readonly restoreFromTray = this.#bind(controls.restoreFromTray);
  readonly minimizeWindow = this.#bind(controls.minimizeWindow);
  readonly toggleMaximizeWindow = this.#bind(controls.toggleMaximizeWindow);
  readonly closeMainWindow = this.#bind(controls.closeMainWindow);
  readonly saveWindowPlacement = this.#bind(saveWindowPlacement);
  readonly applyWindowPlacement = this.#bind(applyWindowPlacement);
  readonly watchDisplays = this.#bind(watchDisplays);

  // The window's page
  readonly loadFrontend = (url: string) => this.#loader.loadFrontend(url);
  readonly reloadMainWindowForRecovery = (reason: string) => this.#loader.reloadMainWindowForRecovery(reason);
  readonly acknowledgeRendererRecovery = () => this.#loader.acknowledgeRendererRecovery();
  readonly manualReloadFromRecoveryPage = (reason: string) => this.#loader.manualReloadFromRecoveryPage(reason);
  readonly getRecoveryFrontendUrl = () => this.#loader.getRecoveryFrontendUrl();

  #bind<Args extends unknown[], Result>(operation: (record: WindowRecord, ...args: Args) => Result) {
    return (...args: Args): Result => operation(this.#record, ...args);
  }
}
