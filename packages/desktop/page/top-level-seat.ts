/** The place of a page that is a top-level target: a pop-up or an invisible page. */
import type { Browser, Target } from "../browser/browser.ts";
import type { Channel } from "../browser/connection.ts";
import type { PageSeat } from "./page-seat.ts";

export class TopLevelSeat implements PageSeat {
  readonly depth = 0;
  readonly browser: Browser;
  readonly top: Channel;
  readonly #target: Target;
  #inDialog = false;

  constructor(browser: Browser, target: Target) {
    this.browser = browser;
    this.top = target.channel;
    this.#target = target;
    this.top.on("Page.javascriptDialogOpening", () => {
      this.#inDialog = true;
      if (browser.headless) this.top.post("Page.handleJavaScriptDialog", { accept: false });
    });
    this.top.on("Page.javascriptDialogClosed", () => {
      this.#inDialog = false;
    });
  }

  async mount() {
    return { frameId: this.#target.id, target: this.#target };
  }

  /** A top-level page needs no permissions here, since the browser asks the person as for any site. */
  async grant(): Promise<void> {}

  focus(): void {
    this.top.post("Page.bringToFront");
  }

  setZoom(factor: number): void {
    this.top.post("Runtime.evaluate", { expression: `document.documentElement.style.zoom = ${Number(factor)}` });
  }

  async capture(): Promise<Uint8Array> {
    return Buffer.from((await this.top.send("Page.captureScreenshot", {})).data, "base64");
  }

  isInDialog(): boolean {
    return this.#inDialog;
  }

  release(): void {
    this.browser.closeTarget(this.#target);
  }
}
