/** Records short notices of a page, which may disappear before a test can see them. */
import type { BrowserContext, Frame, Page } from "playwright-core";
import { until } from "./waiting.ts";

const NOTICES = "[aria-label=通知] [role$=dialog]";

const WRITE_DOWN = `void (globalThis.noticesSeen ??= (() => {
  const [seen, known] = [[], new WeakSet()];
  const look = () => {
    for (const notice of document.querySelectorAll("${NOTICES}")) {
      if (!known.has(notice)) seen.push(notice.textContent);
      known.add(notice);
    }
  };
  new MutationObserver(look).observe(document, { childList: true, subtree: true });
  look();
  return seen;
})())`;

/**
 * The script is added to each document of the backend. A script for the whole browser context would prevent leaving a
 * crashed window.
 */
export function keepNotices(context: BrowserContext): void {
  const writeDown = (frame: Frame) => {
    if (frame.url().startsWith("https://127.0.0.1:")) frame.evaluate(WRITE_DOWN).catch(() => {});
  };
  const listen = (window: Page) => {
    window.on("framenavigated", writeDown);
    for (const frame of window.frames()) writeDown(frame);
  };
  context.on("page", listen);
  for (const window of context.pages()) listen(window);
}

/**
 * Waits until the page has shown a notice, and closes it if it is still visible. Waiting again needs another notice.
 */
export async function noticed(page: Frame, text: string): Promise<void> {
  const take = `((seen) => ((at) => at >= 0 && seen.splice(at, 1).length > 0)(
    seen.findIndex((notice) => notice.includes(${JSON.stringify(text)}))))(globalThis.noticesSeen ?? [])`;
  await until(`the notice "${text}"`, () => page.evaluate<boolean>(take));
  const notice = page.locator(NOTICES).filter({ hasText: text });
  await notice.getByRole("button", { name: "关闭" }).evaluateAll((all: HTMLElement[]) => all[0]?.click());
  await notice.first().waitFor({ state: "detached" });
}

/**
 * Runs an action, and waits until the page has shown an element with this text or name, even if it has already
 * disappeared.
 */
export async function shownInPassing(
  page: Frame,
  selector: string,
  text: string,
  act: () => Promise<unknown>,
): Promise<void> {
  const watch = await page.evaluateHandle<{ shown: Promise<void> }>(`({ shown: new Promise((done) => {
    new MutationObserver((_, observer) => {
      const found = [...document.querySelectorAll(${JSON.stringify(selector)})];
      if (!found.some((one) => (one.ariaLabel ?? one.textContent).includes(${JSON.stringify(text)}))) return;
      observer.disconnect();
      done();
    }).observe(document, { childList: true, characterData: true, subtree: true });
  }) })`);
  await act();
  await watch.evaluate(({ shown }) => shown);
}

/** Waits until the page has no open dialog. A notice, which stays for seconds, has the same role for screen readers. */
export async function dialogClosed(page: Page | Frame): Promise<void> {
  await page.locator("[data-ui-dialog]").first().waitFor({ state: "detached" });
}
