/**
 * A web page of the program, in a window, a view or a pop-up. It keeps its id when it is loaded again or has crashed.
 */
import { randomBytes } from "node:crypto";
import { dirname, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { DesktopError, destroyedError } from "../base/errors.ts";
import { Observable } from "../base/events.ts";
import { type Unsupported, unsupported } from "../base/unsupported.ts";
import { ignore } from "../base/waiting.ts";
import type { BridgeDefinition } from "../bridge/bridge-host.ts";
import type { MessageHub } from "../bridge/message-hub.ts";
import type { Observation, Shortcut } from "../bridge/wire-messages.ts";
import type { Target } from "../browser/browser.ts";
import type { Channel } from "../browser/connection.ts";
import { evaluate } from "../browser/evaluate.ts";
import { PageAddresses } from "../session/addresses.ts";
import { grantsFor } from "../session/permissions.ts";
import type { ViewSession } from "../session/view-session.ts";
import { LoadError } from "./load-error.ts";
import type { PageEvents } from "./page-events.ts";
import { PageFrame } from "./page-frame.ts";
import { PageNavigation, withoutFragment } from "./page-navigation.ts";
import type { PageSeat } from "./page-seat.ts";
import { PageWorld } from "./page-world.ts";
import type { WindowOpenRequest } from "./window-opening.ts";

export interface PageOptions {
  /** The session. By default, this is the default session. */
  readonly session?: ViewSession;
  readonly bridge?: BridgeDefinition;
  /**
   * The name in the origin of page files, with lower-case letters, digits and hyphens. Pages with the same site have
   * the same web storage, and the same process within a window. By default, each page has its own site.
   */
  readonly site?: string;
  readonly unresponsiveAfterMs?: number;
}

export interface LoadFileOptions {
  /** The folder whose files the page can load. By default, this is the page's own folder. */
  readonly root?: string;
  readonly query?: Readonly<Record<string, string>>;
}

/** @internal What the application provides to all pages. */
export interface PageServices {
  readonly hub: MessageHub<DesktopPage>;
  readonly defaultSession: ViewSession;
  created(page: DesktopPage): void;
  openPopup(target: Target, seat: PageSeat, opener: DesktopPage): void;
}

const UNRESPONSIVE_AFTER_MS = 30_000;
let lastPageId = 0;

export class DesktopPage extends Observable<PageEvents> {
  readonly id = ++lastPageId;
  readonly session: ViewSession;
  readonly #seat: PageSeat;
  readonly #addresses: PageAddresses;
  readonly #navigation: PageNavigation;
  readonly #world: PageWorld<DesktopPage>;
  readonly #frame: PageFrame;
  #allowsWindow: ((request: WindowOpenRequest) => boolean) | undefined;
  #title = "";
  #zoomFactor = 1;
  #isFocused = false;
  #hasBeenTouched = false;
  #isDestroyed = false;

  /** @internal */
  constructor(seat: PageSeat, services: PageServices, options: PageOptions) {
    super();
    const { events } = this;
    const session = options.session ?? services.defaultSession;
    const addresses = new PageAddresses(options.site ?? `p${randomBytes(8).toString("hex")}`, session.rules.schemes);
    const navigation = new PageNavigation(events, addresses);
    this.session = session;
    this.#seat = seat;
    this.#addresses = addresses;
    this.#navigation = navigation;
    this.#world = new PageWorld<DesktopPage>({
      page: this,
      seat,
      events,
      bridge: options.bridge,
      hub: services.hub,
      url: () => navigation.url,
      observe: (observation) => this.#observe(observation),
    });
    this.#frame = new PageFrame({
      pageId: this.id,
      seat,
      session,
      addresses,
      navigation,
      events,
      world: this.#world,
      unresponsiveAfterMs: options.unresponsiveAfterMs ?? UNRESPONSIVE_AFTER_MS,
      allowsWindow: (request) => this.#allowsWindow?.(request) ?? false,
      openPopup: (target) => services.openPopup(target, seat, this),
    });
    events.on("navigated", () => this.#setTitle(""));
    events.on("renderer-gone", () => this.#setFocused(false));
    this.once(
      "destroyed",
      seat.top.on("closed", () => this.close()),
    );
    this.#frame.mount().catch(ignore);
    services.created(this);
  }

  /** The address of the present document. Empty before the first one. */
  get url(): string {
    return this.#navigation.url;
  }

  get title(): string {
    return this.#title;
  }

  /** The id of the main frame, as in messages. It changes when a crashed page is restored. */
  get frameId(): string | undefined {
    return this.#frame.id;
  }

  get zoomFactor(): number {
    return this.#zoomFactor;
  }

  get isLoading(): boolean {
    return this.#navigation.isLoading;
  }

  get isFocused(): boolean {
    return this.#isFocused;
  }

  /** Whether the person's last input was in this page. */
  get isInUse(): boolean {
    return this.#isFocused && this.#hasBeenTouched;
  }

  get isCrashed(): boolean {
    return this.#frame.health === "crashed";
  }

  get isDestroyed(): boolean {
    return this.#isDestroyed;
  }

  get canGoBack(): boolean {
    return this.#navigation.history.at(-1) !== undefined;
  }

  get canGoForward(): boolean {
    return this.#navigation.history.at(1) !== undefined;
  }

  /** @internal */
  get isLeavingByOrder(): boolean {
    return this.#navigation.isLeavingByOrder;
  }

  /**
   * Loads an http, https or private-scheme address, or a `file:` address within the root of an earlier `loadFile`. Its
   * origin gets the bridge and the permissions. This also restores a page that has crashed or hangs. Rejects with a
   * `LoadError`.
   */
  load(url: string): Promise<void> {
    return this.#load(url, { trusted: true });
  }

  loadFile(path: string, { root = dirname(path), query = {} }: LoadFileOptions = {}): Promise<void> {
    const url = pathToFileURL(path);
    url.search = new URLSearchParams(query).toString();
    this.#frame.filesRoot = resolve(root);
    return this.load(url.href);
  }

  /**
   * Reloads the page. Like the next two methods, this gives no permissions to an origin to which the page has navigated
   * itself.
   */
  reload({ ignoreCache = false } = {}): Promise<void> {
    if (ignoreCache) this.#seat.top.post("Network.clearBrowserCache");
    return this.#step(0);
  }

  goBack(): Promise<void> {
    return this.#step(-1);
  }

  goForward(): Promise<void> {
    return this.#step(1);
  }

  /** Sends an event to the bridge script. It is dropped if the present document has no bridge. */
  send(channel: string, ...args: unknown[]): void {
    this.#world.send(channel, args);
  }

  /** Runs a script among the page's own ones. Returns its result as JSON, after waiting for promises. */
  async evaluate(script: string, options: { readonly userGesture?: boolean } = {}): Promise<unknown> {
    return evaluate(this.#liveChannel(), script, options);
  }

  focus(): void {
    if (!this.#isDestroyed) this.#seat.focus();
  }

  setZoomFactor(factor: number): void {
    if (!(factor > 0 && Number.isFinite(factor))) throw new DesktopError("DESKTOP_INVALID_ARGUMENT", "Invalid zoom");
    if (this.#isDestroyed || factor === this.#zoomFactor) return;
    this.#zoomFactor = factor;
    this.#seat.setZoom(factor);
    this.events.emit("zoom-changed", factor);
  }

  /** Hides these keys from the page. They are still reported by the `input` event. */
  interceptKeys(shortcuts: readonly Shortcut[]): void {
    this.#world.changeConduct({ interceptedKeys: shortcuts });
  }

  setInputBlocked(blocked: boolean): void {
    this.#world.changeConduct({ inputBlocked: blocked });
  }

  /** @internal */
  setVisible(visible: boolean): void {
    this.#world.changeConduct({ visible });
  }

  /**
   * Sets the function that decides about new windows. By default, none is opened. An allowed window is a `PopupWindow`
   * without a bridge.
   */
  setWindowOpenHandler(allows: ((request: WindowOpenRequest) => boolean) | undefined): void {
    this.#allowsWindow = allows;
  }

  /** @internal Reports a link that the page can't open itself. The program gets an event, and no window is opened. */
  wishForWindow(url: string): void {
    this.#allowsWindow?.({ url, isPopup: false });
  }

  /**
   * Runs an edit command, as an edit menu would. Returns false, without doing anything, if the page doesn't have the
   * focus.
   */
  async edit(command: "cut" | "copy" | "paste" | "selectAll" | "undo" | "redo"): Promise<boolean> {
    this.#liveChannel();
    if (!this.#isFocused) return false;
    await this.#seat.top.send("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [command] });
    return true;
  }

  /** Takes a PNG of the page's area in its window, including everything that covers it. */
  async capture(): Promise<Uint8Array> {
    this.#liveChannel();
    return this.#seat.capture();
  }

  /**
   * Shows the print dialog, and resolves when the person closes it. The browser doesn't report whether anything was
   * printed.
   */
  async print(): Promise<{ readonly printed: "unknown" }> {
    this.#frame.isPrinting = true;
    try {
      await this.evaluate("window.print()", { userGesture: true });
      return { printed: "unknown" };
    } finally {
      this.#frame.isPrinting = false;
    }
  }

  /** Opens or closes the developer tools for the page's window. */
  async toggleDeveloperTools(): Promise<{ readonly ok: true } | Unsupported> {
    const { top, browser } = this.#seat;
    const { targetId } = (await top.send("Target.getTargetInfo", {})).targetInfo;
    const tools = await browser.channel.send("Target.getDevToolsTarget", { targetId }).catch(ignore);
    const toggled = tools?.targetId
      ? browser.channel.send("Target.closeTarget", { targetId: tools.targetId })
      : browser.channel.send("Target.openDevTools", { targetId });
    return (await toggled.catch(ignore)) ? { ok: true } : unsupported("developer-tools");
  }

  /** Closes the page immediately. It can't prevent that. */
  close(): void {
    if (this.#isDestroyed) return;
    this.#isDestroyed = true;
    this.#isFocused = false;
    this.session.storedData.noteAll();
    this.#seat.release();
    this.#frame.release();
    this.#navigation.abort();
    this.events.emit("destroyed");
    this.events.clear();
  }

  #step(historyOffset: number): Promise<void> {
    const url = this.#navigation.history.at(historyOffset);
    return url === undefined ? Promise.resolve() : this.#load(url, { trusted: false, historyOffset });
  }

  #load(address: string, { trusted, historyOffset }: { trusted: boolean; historyOffset?: number }): Promise<void> {
    if (this.#isDestroyed) return Promise.reject(destroyedError());
    const url = this.#addresses.forBrowser(address);
    if (url === undefined) return Promise.reject(new LoadError("ERR_INVALID_URL", address));
    const { origin } = new URL(url);
    const programUrl = this.#addresses.forProgram(url);
    // If only the fragment changes, the existing frame would scroll instead of loading the page.
    const needsNewFrame = programUrl === this.url && withoutFragment(url) !== url;
    return this.#navigation.load(programUrl, historyOffset, async () => {
      const mounted = this.#frame.mount(needsNewFrame);
      if (trusted) {
        this.#world.admit(origin);
        // The window creates the frame before it gets these permissions, or together with it.
        await Promise.all([mounted, this.#seat.grant(grantsFor(this.session.rules.permits, programUrl, origin))]);
      } else await mounted;
      return { top: this.#seat.top, frameId: await this.#frame.settled(), url };
    });
  }

  #liveChannel(): Channel {
    if (this.#isDestroyed) throw destroyedError();
    const channel = this.isCrashed ? undefined : this.#frame.target?.channel;
    if (!channel) throw new DesktopError("DESKTOP_PAGE_UNAVAILABLE", "The page shows no document");
    return channel;
  }

  #observe(observation: Observation): void {
    if (observation.kind === "title") this.#setTitle(observation.title);
    else if (observation.kind === "focus") this.#setFocused(observation.focused);
    else if (observation.kind === "input") {
      this.#hasBeenTouched ||= observation.input.type === "keyDown" || observation.input.type === "mouseDown";
      this.events.emit("input", observation.input);
    } else if (observation.kind === "context-menu") this.events.emit("context-menu", observation.at);
    else if (observation.kind === "link-to-window") this.#frame.followLink(observation.url);
    else this.#navigation.asksProgram(observation.url, false);
  }

  #setTitle(title: string): void {
    if (title === this.#title) return;
    this.#title = title;
    this.events.emit("title-changed", title);
  }

  #setFocused(focused: boolean): void {
    if (focused === this.#isFocused) return;
    this.#isFocused = focused;
    // The input that gives the page the focus is reported before the focus itself.
    if (!focused) this.#hasBeenTouched = false;
    this.events.emit(focused ? "focus" : "blur");
  }
}
