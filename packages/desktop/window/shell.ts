/** A window's own document, the shell, as used by the main process. */
import { setTimeout as delay } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import { DesktopError, destroyedError } from "../base/errors.ts";
import { Observable } from "../base/events.ts";
import type { Size } from "../base/rectangles.ts";
import { type Deferred, deferred, ignore, within } from "../base/waiting.ts";
import { ATTACH_PAUSED, type Browser, type Target } from "../browser/browser.ts";
import { evaluate, objectIdOf } from "../browser/evaluate.ts";
import type { PausedRequest } from "../browser/paused-request.ts";
import type { SystemPickerOptions } from "../dialogs/form.ts";
import { isWebAddress } from "../session/addresses.ts";
import type { FrameTraits, ShellApi, ShellSignal } from "./shell.page.ts";
import { newShellUrl, shellDocument, shellScript } from "./shell-document.ts";

export type ShellState = ReturnType<ShellApi["state"]>;

interface ShellEvents {
  state: [ShellState];
  "close-asked": [];
  /** A link was meant for the whole window, as with links in the browser's PDF viewer. */
  "link-followed": [url: string];
}

interface ShellOptions {
  readonly title: string;
  readonly backgroundColor: string;
  readonly firstPartyWith: string | undefined;
  readonly icon: Uint8Array | undefined;
}

const READY_LIMIT_MS = 60_000;
const READY_LOOK_INTERVAL_MS = 2;
/**
 * Returns the shell's state, or true if its document is complete without a shell. Then the browser hasn't run the
 * document's script, although it does evaluate this.
 */
const LOOK = `globalThis.shell?.state() ?? (location.protocol.startsWith("http") && document.readyState === "complete")`;
const FASTEST_CANCEL_MS = 300;
/** Whether a cookie is kept. `navigator.cookieEnabled` doesn't know of policies. */
const TRY_COOKIE = `{
  document.cookie = "tried=1";
  const isKept = document.cookie.includes("tried");
  document.cookie = "tried=; Max-Age=0";
  isKept;
}`;

export class Shell extends Observable<ShellEvents> {
  readonly browser: Browser;
  readonly target: Target;
  readonly #origin: string;
  readonly #permitted = new Map<string, Promise<unknown>>();
  /** The ids of frames that have no page yet, in the order in which they were mounted. */
  readonly #newFrames: string[] = [];
  #contextId: number | undefined;
  #awaitedFloat: Deferred<Target> | undefined;
  /** Whether the shell was asked to navigate. A link for the top frame has the same effect as the close button. */
  #isAskedToNavigate = false;
  state: ShellState = { contentSize: { width: 0, height: 0 }, focused: false };
  isInDialog = false;
  /** Whether a view can leave its document, even if the document asks the person to stay. */
  mayLeave: (frameId: string) => boolean = () => false;

  static async open(browser: Browser, options: ShellOptions): Promise<Shell> {
    const url = newShellUrl(options.firstPartyWith);
    const { target, request } = await browser.openWindow(url.href);
    const shell = new Shell(browser, target, url.origin);
    const { headers, body } = shellDocument(options.title, options.backgroundColor, options.icon);
    request.answer(200, headers, body);
    await shell.#ready();
    if (options.firstPartyWith) await shell.#requireCookies();
    browser.hasShownWindow = true;
    return shell;
  }

  /**
   * Opens a small window that stays above all others, which browsers call document picture-in-picture. There can only
   * be one at a time. It has the same origin as this shell and closes with it.
   */
  async float({ width, height }: Size, options: Pick<ShellOptions, "title" | "backgroundColor">): Promise<Shell> {
    const { browser, target } = this;
    const opened = deferred<Target>();
    this.#awaitedFloat = opened;
    // Removes the button that returns to this window, since that may be hidden.
    const wish = JSON.stringify({ width, height, disallowReturnToOpener: true, preferInitialWindowPlacement: true });
    const expression = `documentPictureInPicture.requestWindow(${wish}).then(() => {})`;
    const asked = evaluate(target.channel, expression, { userGesture: true });
    const [float] = await within(READY_LIMIT_MS, "Opening a window", Promise.all([opened.promise, asked]));
    const shell = new Shell(browser, float, this.#origin);
    float.channel.post("Runtime.evaluate", { expression: shellScript(options.title, options.backgroundColor) });
    return shell.#ready();
  }

  private constructor(browser: Browser, target: Target, origin: string) {
    super();
    this.browser = browser;
    this.target = target;
    this.#origin = origin;
    const { id, channel } = target;
    // The shell can't load or navigate anywhere else. If it crashes, the window is useless.
    const owner = {
      route: (request: PausedRequest) => request.fail("Aborted"),
      crashed: () => this.close(),
      adoptPopup: (popup: Target) => this.#floatAppeared(popup),
    };
    channel.on("closed", browser.claimFrame(id, owner));
    channel.on("Runtime.executionContextCreated", ({ context }) => {
      if (context.auxData?.frameId === id && context.auxData.isDefault) this.#contextId = context.id;
    });
    channel.on("Page.frameAttached", ({ frameId, parentFrameId }) => {
      if (parentFrameId === id) this.#newFrames.push(frameId);
    });
    channel.on("Page.frameStartedNavigating", ({ frameId, navigationType, url }) => {
      if (frameId !== id || /sameDocument/i.test(navigationType)) return;
      this.#isAskedToNavigate = true;
      if (isWebAddress(url) && new URL(url).origin !== origin) this.events.emit("link-followed", url);
    });
    channel.on("Page.frameNavigated", ({ frame }) => {
      if (frame.id === id) this.#isAskedToNavigate = false;
    });
    channel.on("Runtime.bindingCalled", (call) => this.#hear(call));
    channel.on("Target.attachedToTarget", (attached) => this.#attached(attached));
    channel.on("Page.javascriptDialogOpening", (dialog) => this.#answerDialog(dialog));
    channel.on("Page.javascriptDialogClosed", () => {
      this.isInDialog = false;
    });
    channel.post("Page.enable", {});
    channel.post("Runtime.enable");
    channel.post("Runtime.addBinding", { name: "shellSignal" });
    channel.post("Target.setAutoAttach", ATTACH_PAUSED);
  }

  call<Method extends keyof ShellApi>(method: Method, ...args: Parameters<ShellApi[Method]>) {
    return evaluate<Awaited<ReturnType<ShellApi[Method]>>>(this.target.channel, callOf(method, args));
  }

  /** Sends a change, which is dropped if the window has closed. Changes are made in the order of their calls. */
  post<Method extends keyof ShellApi>(method: Method, ...args: Parameters<ShellApi[Method]>): void {
    this.call(method, ...args).catch(ignore);
  }

  /** Gives a view a new, empty frame and returns its id. */
  async mount(viewId: number, traits: FrameTraits): Promise<string> {
    // The browser reports the frame before this answer. Asking for its id would draw the window first.
    const isMounted = await this.call("mount", viewId, traits);
    const frameId = isMounted ? this.#newFrames.shift() : undefined;
    if (frameId === undefined) throw destroyedError();
    return frameId;
  }

  /**
   * Shows the system's file dialog. Returns the chosen paths, or an empty list if the person has cancelled. Undefined
   * if the browser shows no dialog, because there is no display or a company doesn't allow it: it is then cancelled
   * faster than a person could do it.
   */
  async pickFiles({ extensions, multiple }: SystemPickerOptions): Promise<string[] | undefined> {
    // Outside of a desktop session on Linux, the browser shows a dialog that takes a double click for a cancellation.
    const hasSession = process.platform !== "linux" || process.env.DBUS_SESSION_BUS_ADDRESS;
    if (this.browser.headless || !hasSession) return undefined;
    const { channel } = this.target;
    const accept = extensions.includes("*") ? "" : extensions.map((extension) => `.${extension}`).join();
    const picking = callOf("pickFiles", [accept, multiple]);
    const { count, openMs } = await evaluate<Awaited<ReturnType<ShellApi["pickFiles"]>>>(channel, picking, {
      userGesture: true,
    });
    if (count === 0) return openMs < FASTEST_CANCEL_MS ? undefined : [];
    const finding = Array.from({ length: count }, async (_, index) => {
      const file = await channel.send("Runtime.evaluate", { expression: callOf("pickedFile", [index]) });
      return (await channel.send("DOM.getFileInfo", { objectId: objectIdOf(file) })).path;
    });
    const paths = await Promise.all(finding);
    return paths.includes("") ? undefined : paths;
  }

  /** Grants a permission. Unknown ones are ignored, since the browser doesn't ask for these. */
  async permit(name: string): Promise<void> {
    const grant = { permission: { name }, setting: "granted", origin: this.#origin } as const;
    const granted =
      this.#permitted.get(name) ?? this.browser.channel.send("Browser.setPermission", grant).catch(ignore);
    this.#permitted.set(name, granted);
    await granted;
  }

  async refreshState(): Promise<void> {
    this.#setState(await this.call("state"));
  }

  close(): void {
    this.browser.closeTarget(this.target);
  }

  async #ready(): Promise<Shell> {
    try {
      await within(READY_LIMIT_MS, "Opening a window", this.#started());
    } catch (error) {
      this.close();
      throw error;
    }
    // A page can only prevent a close after the person has interacted with it, which this simulates.
    this.target.channel.post("Runtime.evaluate", { expression: "0", userGesture: true });
    return this;
  }

  async #requireCookies(): Promise<void> {
    if (await evaluate(this.target.channel, TRY_COOKIE)) return;
    this.close();
    throw new DesktopError("DESKTOP_COOKIES_BLOCKED", "The browser keeps no cookies of the program");
  }

  #floatAppeared(popup: Target): void {
    popup.channel.post("Runtime.runIfWaitingForDebugger");
    this.#awaitedFloat?.resolve(popup);
  }

  /** Waits for the shell, since commands can reach the window before its document was read or has arrived. */
  async #started(): Promise<void> {
    while (!this.target.channel.isClosed) {
      const state = await evaluate<ShellState | boolean>(this.target.channel, LOOK).catch(ignore);
      if (state === true)
        throw new DesktopError("DESKTOP_SCRIPTS_BLOCKED", "The browser runs no scripts of the program");
      if (state) return this.#setState(state);
      await delay(READY_LOOK_INTERVAL_MS);
    }
    throw destroyedError();
  }

  #hear({ executionContextId, payload }: Protocol.Runtime.BindingCalledEvent): void {
    if (executionContextId !== this.#contextId) return;
    const signal: ShellSignal = JSON.parse(payload);
    if (signal.kind === "state") this.#setState(signal);
    else if (this.#isAskedToNavigate) this.#isAskedToNavigate = false;
    else this.events.emit("close-asked");
  }

  #setState({ contentSize, focused }: ShellState): void {
    this.state = { contentSize, focused };
    this.events.emit("state", this.state);
  }

  #attached({ sessionId, targetInfo: { targetId } }: Protocol.Target.AttachedToTargetEvent): void {
    const channel = this.target.channel.child(sessionId);
    const owner = this.browser.ownerOf(targetId);
    if (owner?.adoptFrame) owner.adoptFrame({ id: targetId, channel });
    else channel.post("Runtime.runIfWaitingForDebugger");
  }

  /**
   * Answers the browser's dialogs. The window never closes automatically, and alerts and questions of pages are left to
   * the person, if there is any.
   */
  #answerDialog({ type, frameId }: Protocol.Page.JavascriptDialogOpeningEvent): void {
    this.isInDialog = true;
    if (type !== "beforeunload" && !this.browser.headless) return;
    this.target.channel.post("Page.handleJavaScriptDialog", {
      accept: type === "beforeunload" && this.mayLeave(frameId),
    });
  }
}

function callOf(method: keyof ShellApi, args: readonly unknown[]): string {
  return `shell.${method}(...${JSON.stringify(args)})`;
}
