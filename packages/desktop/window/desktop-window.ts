/** A top-level window: a page that fills it, and views above this page. */
import { destroyedError } from "../base/errors.ts";
import { isUnrefused, Observable, type Refusable } from "../base/events.ts";
import { type Point, type Rectangle, type Size, sameSize } from "../base/rectangles.ts";
import { type Unsupported, unsupported } from "../base/unsupported.ts";
import { ignore, Sequence, within } from "../base/waiting.ts";
import { readBridgeScript } from "../bridge/bridge-script.ts";
import type { Browser } from "../browser/browser.ts";
import type { AskUser, MenuItem, PickFiles } from "../dialogs/form.ts";
import { DesktopPage, type PageOptions, type PageServices } from "../page/desktop-page.ts";
import { DesktopView, NO_BOUNDS, type ViewOptions } from "./desktop-view.ts";
import { firstBounds } from "./first-bounds.ts";
import { raiseForMoment } from "./foreground.ts";
import type { ViewLayout } from "./shell.page.ts";
import { Shell, type ShellState } from "./shell.ts";
import { setTaskbarHint, type TaskbarHint, type WindowIdentity } from "./taskbar-hints.ts";
import { ViewSeat } from "./view-seat.ts";
import { type FrameEvents, WindowFrame, type WindowState } from "./window-frame.ts";

/** Properties that a program may want for a window, but that a browser's window can't have. */
export type WindowTrait =
  "frameless" | "transparent" | "always-on-top" | "skip-taskbar" | "modal" | "fixed-size" | "show-inactive";

export interface WindowOptions extends PageOptions {
  /** The title until the page has one. */
  readonly title?: string;
  /** The icon for the title bar and the taskbar as a PNG. */
  readonly icon?: Uint8Array;
  /**
   * The bounds. With only a size, the window is no larger than its display. It is centred there, unless the browser has
   * opened it with this size already.
   */
  readonly bounds?: Partial<Rectangle>;
  readonly minimumSize?: Size;
  readonly backgroundColor?: string;
  /** Whether the window is visible at first. See `hide`. */
  readonly show?: boolean;
  /** The requested properties. None is available, so all are listed in `unmet`. */
  readonly traits?: readonly WindowTrait[];
  /**
   * An origin whose pages get their same-site cookies in this window, at any port. For the browser, all pages here are
   * frames, which otherwise only get cookies with `SameSite=None`.
   */
  readonly firstPartyWith?: string;
}

export interface FloatingWindowOptions extends PageOptions {
  readonly title?: string;
  readonly bounds: Size & Partial<Point>;
  readonly backgroundColor?: string;
}

export interface WindowEvents extends FrameEvents {
  /** The person or the program wants to close the window. It is destroyed, unless a listener refuses that. */
  close: [Refusable];
  closed: [];
  focus: [];
  blur: [];
}

/**
 * The events after which the focus is checked. If it moves from a view to another program, the window's own document
 * gets no event.
 */
const FOCUS_EVENTS = ["focus", "blur", "destroyed"] as const;
const HEAD_START_MS = 500;
const WHITE = "#ffffff";
let lastWindowId = 0;

interface SeatedPage {
  readonly page: DesktopPage;
  readonly seat: ViewSeat;
}

export class DesktopWindow extends Observable<WindowEvents> {
  readonly id = ++lastWindowId;
  readonly page: DesktopPage;
  /** The properties that were requested at the window's creation and aren't available. */
  readonly unmet: readonly Unsupported[];
  readonly #shell: Shell;
  readonly #frame: WindowFrame;
  readonly #services: PageServices;
  readonly #pages = new Set<DesktopPage>();
  readonly #dialogs = new Sequence();
  readonly #hints = new Sequence();
  #shellState: ShellState;
  #title: string;
  #topLayer = 0;
  /** The view with the keyboard focus, and the view from which the window's own page has taken it. */
  #holder: SeatedPage | undefined;
  #lender: (SeatedPage & { readonly lentAt: number }) | undefined;
  #stateToRestore: WindowState = "normal";
  #isHidden = false;
  #isDestroyed = false;

  /** @internal */
  static async open(browser: Browser, services: PageServices, options: WindowOptions): Promise<DesktopWindow> {
    const { title = "", backgroundColor = WHITE, firstPartyWith, icon, bridge } = options;
    const opening = Shell.open(browser, { title, backgroundColor, firstPartyWith, icon });
    // The script is read while the browser is busy. The page reports an error if it can't be read.
    if (bridge) void Promise.resolve(bridge).then(readBridgeScript).catch(ignore);
    return DesktopWindow.#fill(await opening, services, options);
  }

  static async #fill(shell: Shell, services: PageServices, options: WindowOptions): Promise<DesktopWindow> {
    const { bounds, minimumSize, show } = options;
    const frame = new WindowFrame(shell.browser, shell.target);
    if (minimumSize) frame.minimumSize = minimumSize;
    // The window's page gets its frame at the same time.
    const window = new DesktopWindow(shell, frame, services, options);
    try {
      await (bounds ? frame.setBounds(await firstBounds(shell, bounds)) : frame.refresh());
      if (show === false) await window.hide();
      // The person may have closed it meanwhile, and its events would have been missed.
      if (window.isDestroyed) throw destroyedError();
      return window;
    } catch (error) {
      window.destroy();
      throw error;
    }
  }

  private constructor(shell: Shell, frame: WindowFrame, services: PageServices, options: WindowOptions) {
    super();
    this.#shell = shell;
    this.#frame = frame;
    this.#services = services;
    this.#shellState = shell.state;
    this.#title = options.title ?? "";
    this.unmet = (options.traits ?? []).map(unsupported);
    this.page = this.#seatPage(options, { visible: true, backgroundColor: "transparent" }).page;
    this.page.on("title-changed", (title) => title && this.setTitle(title));
    this.page.on("destroyed", () => this.destroy());
    this.page.focus();
    shell.mayLeave = (frameId) => [...this.#pages].some((page) => page.frameId === frameId && page.isLeavingByOrder);
    shell.on("state", (state) => this.#shellChanged(state));
    shell.on("close-asked", () => this.close());
    // A floating window can't refuse to be closed.
    shell.target.channel.on("closed", () => this.destroy());
    shell.on("link-followed", (url) => this.page.wishForWindow(url));
    frame.on("move", () => this.events.emit("move"));
    frame.on("resize", () => this.events.emit("resize"));
    frame.on("state-changed", (state, previous) => this.#stateChanged(state, previous));
  }

  /** The bounds on the screen, including the frame. */
  get bounds(): Rectangle {
    return this.#frame.bounds;
  }

  /** The window's bounds when it was last in the normal state. */
  get normalBounds(): Rectangle {
    return this.#frame.normalBounds;
  }

  get contentSize(): Size {
    return this.#shellState.contentSize;
  }

  get state(): WindowState {
    return this.#frame.state;
  }

  get title(): string {
    return this.#title;
  }

  get isFocused(): boolean {
    return this.#shellState.focused && this.state !== "minimized" && !this.#isDestroyed;
  }

  get isVisible(): boolean {
    return !this.#isHidden && !this.#isDestroyed;
  }

  get isDestroyed(): boolean {
    return this.#isDestroyed;
  }

  createView(options: ViewOptions = {}): DesktopView {
    if (this.#isDestroyed) throw destroyedError();
    const { bounds = NO_BOUNDS, visible = false, backgroundColor = WHITE } = options;
    const { page, seat } = this.#seatPage(options, { bounds, visible, backgroundColor });
    return new DesktopView(page, seat, () => this.#topLayer++);
  }

  /**
   * Opens a small window above those of all programs. There is only one at a time, and it closes with this window, but
   * not if this window's page crashes. Its close button doesn't emit `close`, since nobody can refuse it.
   */
  async createFloatingWindow(options: FloatingWindowOptions): Promise<DesktopWindow> {
    const { title = "", backgroundColor = WHITE, bounds } = options;
    const shell = await this.#shell.float(bounds, { title, backgroundColor });
    return DesktopWindow.#fill(shell, this.#services, options);
  }

  setTitle(title: string): void {
    this.#title = title;
    this.#shell.post("setTitle", title);
  }

  /**
   * Changes the window's bounds. Like all other changes of position and state, this never fails and needn't be awaited,
   * since changes are made in order.
   */
  setBounds(bounds: Partial<Rectangle>): Promise<void> {
    return this.#frame.setBounds(bounds);
  }

  setState(state: WindowState): Promise<void> {
    return this.#frame.setState(state);
  }

  /** Restores a minimised window to its previous state. */
  async restore(): Promise<void> {
    await this.#frame.refresh();
    if (this.state === "minimized") await this.setState(this.#stateToRestore);
  }

  /** Hides the window by minimising it. A browser can't remove it from the desktop, so it stays in the taskbar. */
  hide(): Promise<void> {
    this.#isHidden = true;
    return this.setState("minimized");
  }

  show(): Promise<void> {
    this.#isHidden = false;
    return this.restore();
  }

  /** Shows the window, moves it to the front and requests the keyboard focus. */
  async focus(): Promise<void> {
    await this.show();
    await this.#takeKeyboard();
  }

  /**
   * Brings the window to the front if the system doesn't do so after `focus`. It is above the windows of all programs
   * until it has the keyboard focus, for less than a second. Only for Windows and X11.
   */
  async raise(system = process.platform): Promise<{ readonly ok: true } | Unsupported> {
    const keyboard = { take: () => this.#takeKeyboard(), isHeld: () => this.isFocused };
    const isDone = await this.#ask((identity) => raiseForMoment(identity, keyboard, system));
    return isDone ? { ok: true } : unsupported("always-on-top");
  }

  /** Shows a menu within the window. Returns the index of the chosen item, or nothing. */
  async showMenu(items: readonly MenuItem[], at: Point): Promise<number | undefined> {
    return (await this.#shell.call("showMenu", items, at).catch(ignore)) ?? undefined;
  }

  /** @internal Shows dialogs one after another. They are cancelled when the window closes. */
  converse<Result>(dialog: (ask: AskUser, pickFiles: PickFiles) => Promise<Result>): Promise<Result> {
    return this.#dialogs.run(async () => {
      await this.show();
      try {
        return await dialog(
          async (form) => (await this.#shell.call("ask", form).catch(ignore)) ?? { kind: "dismissed" },
          (options) => this.#shell.pickFiles(options).catch(() => (this.#isDestroyed ? [] : undefined)),
        );
      } finally {
        this.#shell.post("endDialog");
      }
    });
  }

  /**
   * Returns the keyboard focus to the view from which the window's own page has taken it, if that was after this time.
   */
  returnFocus(after: number): void {
    const { page, seat, lentAt = 0 } = this.#lender ?? {};
    if (this.page.isFocused && lentAt > after && seat?.layout.visible && !page?.isDestroyed) page?.focus();
  }

  setAlwaysOnTop(): Unsupported {
    return unsupported("always-on-top");
  }

  setClickThrough(): Unsupported {
    return unsupported("click-through");
  }

  /** Highlights the window's button in the taskbar. Only for X11. */
  async flashFrame(isFlashing: boolean): Promise<{ readonly ok: true } | Unsupported> {
    return (await this.#hint("DEMANDS_ATTENTION", isFlashing)) ? { ok: true } : unsupported("flash-frame");
  }

  /** Removes a window from the taskbar, if it can be restored in another way, such as from the tray. Only for X11. */
  async setSkipTaskbar(skips: boolean): Promise<{ readonly ok: true } | Unsupported> {
    return (await this.#hint("SKIP_TASKBAR", skips)) ? { ok: true } : unsupported("skip-taskbar");
  }

  /** Requests a close, exactly like the window's close button. */
  close(): void {
    if (!this.#isDestroyed && isUnrefused((event) => this.events.emit("close", event))) this.destroy();
  }

  destroy(): void {
    if (this.#isDestroyed) return;
    this.#isDestroyed = true;
    this.#shell.close();
    for (const page of this.#pages) page.close();
    this.events.emit("closed");
    this.events.clear();
  }

  async #takeKeyboard(): Promise<void> {
    await this.#shell.target.channel.send("Page.bringToFront").catch(ignore);
  }

  #hint(hint: TaskbarHint, isSet: boolean): Promise<boolean | undefined> {
    return this.#ask((identity) => setTaskbarHint(identity, hint, isSet));
  }

  /** Asks the system for something that the browser doesn't support. */
  async #ask(act: (identity: WindowIdentity) => Promise<boolean>): Promise<boolean | undefined> {
    const { browser } = this.#shell;
    if (browser.headless || this.#isDestroyed) return false;
    const identified = async () => {
      const { processInfo } = await browser.channel.send("SystemInfo.getProcessInfo");
      const processId = processInfo.find(({ type }) => type === "browser")?.id ?? 0;
      return act({ processId, title: this.#title });
    };
    return this.#hints.run(identified).catch(ignore);
  }

  #seatPage(options: PageOptions, layout: Omit<ViewLayout, "layer" | "zoom">) {
    const awaitTurn = async () => layout.bounds && this.#ownPageLoaded();
    const inMemory = options.session?.isPersistent === false;
    const seat = new ViewSeat(this.#shell, inMemory, { ...layout, layer: this.#topLayer++, zoom: 1 }, awaitTurn);
    const page = new DesktopPage(seat, this.#services, options);
    this.#pages.add(page);
    page.on("dom-ready", () => seat.renewFocus());
    page.on("destroyed", () => this.#pages.delete(page));
    for (const name of FOCUS_EVENTS) page.on(name, () => void this.#shell.refreshState().catch(ignore));
    page.on("focus", () => this.#noteFocus(page, seat));
    return { page, seat };
  }

  #noteFocus(page: DesktopPage, seat: ViewSeat): void {
    if (page !== this.page) this.#holder = { page, seat };
    else if (this.#holder) {
      this.#lender = { ...this.#holder, lentAt: Date.now() };
      this.#holder = undefined;
    }
  }

  /** Waits for the window's own page, since starting the process of a view delays the browser. */
  async #ownPageLoaded(): Promise<void> {
    // This includes a load that is started immediately afterwards.
    await Promise.resolve();
    if (!this.page.isLoading) return;
    const loaded = new Promise<void>((resolve) => this.page.once("load-stopped", resolve));
    await within(HEAD_START_MS, "Loading", loaded).catch(ignore);
  }

  #shellChanged(state: ShellState): void {
    const before = this.#shellState;
    this.#shellState = state;
    if (state.focused !== before.focused) this.events.emit(state.focused ? "focus" : "blur");
    // The window may also have been minimised or restored.
    const looked = this.#frame.refresh();
    if (!sameSize(state.contentSize, before.contentSize)) void looked.then(() => this.events.emit("resize"));
  }

  #stateChanged(state: WindowState, previous: WindowState): void {
    if (state === "minimized") this.#stateToRestore = previous;
    else if (previous === "minimized") {
      this.#isHidden = false;
      // A window that is restored from the taskbar is active, but the browser gives the keyboard focus to none of its
      // pages.
      if (!this.#shell.browser.headless) void this.#takeKeyboard();
    }
    this.events.emit("state-changed", state, previous);
  }
}
