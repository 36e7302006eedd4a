/**
 * Repeats clicks that went astray. A busy browser sometimes sends one to the window's own document instead of the page
 * that fills it, and Playwright takes a click for done that its page has never received.
 */
import type { Locator, Page } from "playwright-core";
import { until } from "./waiting.ts";

/** Notes clicks that have reached the window's own document. Frames cover all of it, except for dialogs. */
const STRAY = `(globalThis.strayClicks ??= (() => {
  const seen = { any: false };
  addEventListener("pointerdown", ({ target }) => { seen.any ||= target.matches("body > main:empty"); }, true);
  return seen;
})())`;

let isWatching = false;

export function repeatStrayClicks(window: Page): void {
  if (isWatching) return;
  isWatching = true;
  const locators: Locator = Object.getPrototypeOf(window.locator("body"));
  const { click } = locators;
  locators.click = async function (options) {
    // The click may close the window, or load another document.
    const stray = (change = "") =>
      this.page()
        .evaluate<boolean>(`${STRAY}.any ${change}`)
        .catch(() => false);
    await until(`a click on ${this}`, async () => {
      await stray("= false");
      await click.call(this, options);
      return !(await stray());
    });
  };
}
