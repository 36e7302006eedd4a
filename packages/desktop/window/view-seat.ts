/** The place of a page in a frame of a window's own document. */
import { DesktopError, destroyedError } from "../base/errors.ts";
import type { Browser } from "../browser/browser.ts";
import type { Channel } from "../browser/connection.ts";
import type { PageSeat } from "../page/page-seat.ts";
import type { Grants } from "../session/permissions.ts";
import type { FrameTraits, ViewLayout } from "./shell.page.ts";
import type { Shell } from "./shell.ts";

let lastSeatId = 0;

export class ViewSeat implements PageSeat {
  readonly depth = 1;
  readonly browser: Browser;
  readonly top: Channel;
  readonly #id = ++lastSeatId;
  readonly #shell: Shell;
  readonly #awaitTurn: () => Promise<void>;
  #traits: FrameTraits;
  #layout: ViewLayout;
  #isReleased = false;

  constructor(shell: Shell, inMemory: boolean, layout: ViewLayout, awaitTurn: () => Promise<void>) {
    this.browser = shell.browser;
    this.top = shell.target.channel;
    this.#shell = shell;
    this.#awaitTurn = awaitTurn;
    const isView = layout.bounds !== undefined;
    this.#traits = { inMemory, sandboxed: inMemory || isView, policy: "" };
    this.#layout = layout;
    this.arrange({});
  }

  get layout(): ViewLayout {
    return this.#layout;
  }

  arrange(change: Partial<ViewLayout>): void {
    this.#layout = { ...this.#layout, ...change };
    if (!this.#isReleased) this.#shell.post("place", this.#id, this.#layout);
  }

  async mount() {
    await this.#awaitTurn();
    if (this.#isReleased) throw destroyedError();
    return { frameId: await this.#shell.mount(this.#id, this.#traits) };
  }

  /**
   * Grants permissions. The browser assigns them to the top-level origin, and the frame's policy determines who can use
   * them.
   */
  async grant({ framePolicy, settings }: Grants): Promise<void> {
    this.#traits = { ...this.#traits, policy: framePolicy };
    await Promise.all([
      this.#shell.call("allow", this.#id, framePolicy),
      ...settings.map((name) => this.#shell.permit(name)),
    ]);
  }

  focus(): void {
    this.#shell.post("focus", this.#id);
  }

  renewFocus(): void {
    this.#shell.post("renewFocus", this.#id);
  }

  setZoom(zoom: number): void {
    this.arrange({ zoom });
  }

  async capture(): Promise<Uint8Array> {
    const { visible, bounds } = this.#layout;
    if (!visible || bounds?.width === 0 || bounds?.height === 0) {
      throw new DesktopError("DESKTOP_PAGE_UNAVAILABLE", "A view that isn't shown has no picture");
    }
    const { data } = await this.top.send("Page.captureScreenshot", bounds ? { clip: { ...bounds, scale: 1 } } : {});
    return Buffer.from(data, "base64");
  }

  isInDialog(): boolean {
    return this.#shell.isInDialog;
  }

  release(): void {
    this.#isReleased = true;
    this.#shell.post("remove", this.#id);
  }
}
