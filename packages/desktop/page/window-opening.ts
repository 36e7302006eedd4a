/**
 * Handles a page's requests for new windows. The browser reports the request and the window separately and in any
 * order.
 */
import { throwUncaught } from "../base/errors.ts";
import { ignore } from "../base/waiting.ts";
import type { Browser, Target } from "../browser/browser.ts";
import type { Channel } from "../browser/connection.ts";
import { evaluate } from "../browser/evaluate.ts";

export interface WindowOpenRequest {
  readonly url: string;
  /** Whether the page has requested a pop-up instead of a tab. */
  readonly isPopup: boolean;
}

/** How long a new window waits for its request. */
const PAIRING_LIMIT_MS = 2000;

export class WindowOpening {
  readonly #browser: Browser;
  readonly #allows: (wish: WindowOpenRequest) => boolean;
  readonly #open: (target: Target) => void;
  readonly #wishes: WindowOpenRequest[] = [];
  readonly #targets: Target[] = [];
  #allowedLink: string | undefined;

  constructor(browser: Browser, allows: (wish: WindowOpenRequest) => boolean, open: (target: Target) => void) {
    this.#browser = browser;
    this.#allows = allows;
    this.#open = open;
  }

  hear(channel: Channel): void {
    channel.on("Page.windowOpen", async ({ url, windowFeatures }) => {
      const wish = { url, isPopup: !windowFeatures.includes("toolbar") };
      this.#wishes.push(wish);
      this.#pair();
      // The frame answers when the browser has created its window, or has refused it as in a sandbox.
      await evaluate(channel, "0").catch(ignore);
      remove(this.#wishes, wish);
    });
  }

  appeared(target: Target): void {
    this.#targets.push(target);
    setTimeout(() => remove(this.#targets, target) && this.#browser.closeTarget(target), PAIRING_LIMIT_MS).unref();
    this.#pair();
  }

  /**
   * Handles a clicked link. This is decided before there is a window, since that would be visible for a moment even if
   * it is refused.
   */
  followLink(channel: Channel, url: string): void {
    if (!this.#decide({ url, isPopup: false })) return;
    this.#allowedLink = url;
    evaluate(channel, `void open(${JSON.stringify(url)}, "", "noopener")`, { userGesture: true }).catch(ignore);
  }

  #pair(): void {
    const [wish, target] = [this.#wishes[0], this.#targets[0]];
    if (!wish || !target) return;
    this.#wishes.shift();
    this.#targets.shift();
    const isAllowed = wish.url === this.#allowedLink || this.#decide(wish);
    this.#allowedLink = undefined;
    if (isAllowed) this.#open(target);
    else this.#browser.closeTarget(target);
  }

  #decide(wish: WindowOpenRequest): boolean {
    try {
      return this.#allows(wish);
    } catch (error) {
      throwUncaught(error);
      return false;
    }
  }
}

function remove<Item>(items: Item[], item: Item): boolean {
  const index = items.indexOf(item);
  if (index >= 0) items.splice(index, 1);
  return index >= 0;
}
