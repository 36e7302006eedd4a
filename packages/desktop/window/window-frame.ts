/** The position and state of a window. The browser doesn't report changes, so they are checked regularly. */
import { setTimeout as delay } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import { Observable } from "../base/events.ts";
import { type Rectangle, type Size, sameSize } from "../base/rectangles.ts";
import { ignore, Sequence } from "../base/waiting.ts";
import type { Browser, Target } from "../browser/browser.ts";

export type WindowState = "normal" | "minimized" | "maximized" | "fullscreen";

export interface FrameEvents {
  move: [];
  resize: [];
  "state-changed": [state: WindowState, previous: WindowState];
}

/**
 * The intervals for these checks: while the window is moved or resized, and otherwise. Each check needs two processes.
 */
const CHECK_INTERVAL_MS = { changing: 250, resting: 1000 };
/** The number of checks after a change of state. A window manager needs some time, and may never make the change. */
const STATE_CHECKS = 40;
const STATE_CHECK_INTERVAL_MS = 25;

export class WindowFrame extends Observable<FrameEvents> {
  readonly #browser: Browser;
  readonly #target: Target;
  readonly #changes = new Sequence();
  #hasChanged = false;
  #windowId = 0;
  bounds: Rectangle = { x: 0, y: 0, width: 0, height: 0 };
  normalBounds = this.bounds;
  state: WindowState = "normal";
  minimumSize: Size = { width: 0, height: 0 };

  constructor(browser: Browser, target: Target) {
    super();
    this.#browser = browser;
    this.#target = target;
    void this.#watch();
  }

  /** Reads the state. Like all changes here, this waits for its turn, and does nothing if the window has closed. */
  refresh(): Promise<void> {
    return this.#inTurn(async () => {
      await this.#check();
      const { width, height } = this.bounds;
      const isTooSmall = width < this.minimumSize.width || height < this.minimumSize.height;
      if (this.state === "normal" && isTooSmall) await this.#place({});
    });
  }

  /** Changes the bounds, after returning the window to its normal state. */
  setBounds(bounds: Partial<Rectangle>): Promise<void> {
    return this.#inTurn(async () => {
      await this.#enter("normal");
      await this.#place(bounds);
    });
  }

  setState(state: WindowState): Promise<void> {
    return this.#inTurn(async () => {
      // The browser can only change between two special states by way of the normal one.
      if (state !== this.state && !(state === "minimized" && this.state === "maximized")) await this.#enter("normal");
      await this.#enter(state);
    });
  }

  async #watch(): Promise<void> {
    while (!this.#target.channel.isClosed) {
      await this.refresh();
      const pace = this.#hasChanged ? "changing" : "resting";
      this.#hasChanged = false;
      await delay(CHECK_INTERVAL_MS[pace], undefined, { ref: false });
    }
  }

  #inTurn(change: () => Promise<void>): Promise<void> {
    return this.#changes.run(change).catch(ignore);
  }

  async #place(change: Partial<Rectangle>): Promise<void> {
    const { x, y, width = this.bounds.width, height = this.bounds.height } = change;
    await this.#set({
      ...(x !== undefined && { left: Math.round(x) }),
      ...(y !== undefined && { top: Math.round(y) }),
      width: Math.round(Math.max(width, this.minimumSize.width)),
      height: Math.round(Math.max(height, this.minimumSize.height)),
    });
  }

  async #enter(state: WindowState): Promise<void> {
    if (this.state === state) return;
    await this.#set({ windowState: state });
    for (let checks = 0; this.state !== state && checks < STATE_CHECKS; checks++) {
      await delay(STATE_CHECK_INTERVAL_MS);
      await this.#check();
    }
  }

  async #set(bounds: Protocol.Browser.Bounds): Promise<void> {
    await this.#browser.channel.send("Browser.setWindowBounds", { windowId: this.#windowId, bounds });
    await this.#check();
  }

  async #check(): Promise<void> {
    const found = await this.#browser.channel.send("Browser.getWindowForTarget", { targetId: this.#target.id });
    const { left: x = 0, top: y = 0, width = 0, height = 0, windowState: state = "normal" } = found.bounds;
    const before = { bounds: this.bounds, state: this.state };
    this.#windowId = found.windowId;
    this.bounds = { x, y, width, height };
    this.state = state;
    if (state === "normal") this.normalBounds = this.bounds;
    const isMoved = x !== before.bounds.x || y !== before.bounds.y;
    const isSized = !sameSize(this.bounds, before.bounds);
    this.#hasChanged ||= isMoved || isSized;
    if (state !== before.state) this.events.emit("state-changed", state, before.state);
    if (isMoved) this.events.emit("move");
    if (isSized) this.events.emit("resize");
  }
}
