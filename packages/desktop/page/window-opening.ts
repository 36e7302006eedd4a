/** A page's wish for a new window. The browser tells of the wish and of the window apart, in either order. */
import type { Browser, Target } from "../browser/browser.ts";

export interface WindowOpenRequest {
  readonly url: string;
  /** Whether the page's features text asked for a pop-up rather than a tab. */
  readonly isPopup: boolean;
}

/** A window that came without a wish, or a wish without a window, waits no longer for its other half. */
const PAIRING_LIMIT_MS = 1000;

export class WindowOpening {
  readonly #browser: Browser;
  readonly #open: (target: Target) => void;
  readonly #verdicts: { readonly allowed: boolean }[] = [];
  readonly #targets: Target[] = [];

  constructor(browser: Browser, open: (target: Target) => void) {
    this.#browser = browser;
    this.#open = open;
  }

  decided(allowed: boolean): void {
    const verdict = { allowed };
    this.#verdicts.push(verdict);
    setTimeout(() => remove(this.#verdicts, verdict), PAIRING_LIMIT_MS * 10).unref();
    this.#pair();
  }

  appeared(target: Target): void {
    this.#targets.push(target);
    setTimeout(() => remove(this.#targets, target) && this.#browser.closeTarget(target), PAIRING_LIMIT_MS).unref();
    this.#pair();
  }

  #pair(): void {
    const [[verdict], [target]] = [this.#verdicts, this.#targets];
    if (!verdict || !target) return;
    this.#verdicts.shift();
    this.#targets.shift();
    if (verdict.allowed) this.#open(target);
    else this.#browser.closeTarget(target);
  }
}

function remove<Item>(items: Item[], item: Item): boolean {
  const index = items.indexOf(item);
  if (index >= 0) items.splice(index, 1);
  return index >= 0;
}
