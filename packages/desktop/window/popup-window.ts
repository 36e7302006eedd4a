/** A window that a page has opened with the program's permission. It has an address bar and no bridge. */
import type { Rectangle } from "../base/rectangles.ts";
import { ignore } from "../base/waiting.ts";
import type { Browser, Target } from "../browser/browser.ts";
import { DesktopPage, type PageServices } from "../page/desktop-page.ts";
import { TopLevelSeat } from "../page/top-level-seat.ts";
import { WindowFrame } from "./window-frame.ts";

export class PopupWindow {
  /** The page. It is destroyed when the window closes. */
  readonly page: DesktopPage;
  readonly opener: DesktopPage;
  readonly #frame: WindowFrame;

  /** @internal */
  constructor(browser: Browser, target: Target, services: PageServices, opener: DesktopPage) {
    this.opener = opener;
    this.#frame = new WindowFrame(browser, target);
    this.page = new DesktopPage(new TopLevelSeat(browser, target), services, { session: opener.session });
  }

  setBounds(bounds: Partial<Rectangle>): Promise<void> {
    return this.#frame.setBounds(bounds);
  }

  /** Sets the title of the window. This is the title of its document, so the page can notice the change. */
  setTitle(title: string): void {
    this.page.evaluate(`document.title = ${JSON.stringify(title)}`).catch(ignore);
  }

  close(): void {
    this.page.close();
  }
}
