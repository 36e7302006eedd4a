/** Controls a window and the dialogs that the program shows in it. */
import type { BrowserContext, Locator, Page } from "playwright-core";
import { until } from "./waiting.ts";

/** Resizes the content of the window. */
export async function resizeWindow(window: Page, width: number, height: number): Promise<void> {
  const session = await window.context().newCDPSession(window);
  const { windowId } = await session.send("Browser.getWindowForTarget");
  await session.send("Browser.setContentsSize", { windowId, width, height });
  await session.detach();
  await until("the window's size", () => window.evaluate(`innerWidth === ${width} && innerHeight === ${height}`));
}

/** Clicks the close button of the window. The program may show a question. */
export async function pressClose(window: Page): Promise<void> {
  await window.close({ runBeforeUnload: true });
}

/** The visible dialog. One that was answered stays for a moment, and its buttons do nothing any more. */
function openDialog(window: Page): Locator {
  return window.locator("dialog[open]:not([aria-busy])");
}

/** Clicks a button of the visible message box. */
export function answerDialog(window: Page, button: string): Promise<void> {
  return clickInDialog(window, openDialog(window).getByRole("button", { name: button, exact: true }));
}

async function clickInDialog(window: Page, button: Locator): Promise<void> {
  try {
    // Until the browser has rendered a new dialog, clicks reach the view below it. Another dialog may also take its
    // place meanwhile.
    await until(`a click on ${button}`, async () => {
      // A click that reaches the page below the dialog would select another cell there.
      await pointAt(button);
      const target = await button.elementHandle();
      const clicks = await target?.evaluateHandle((element) => {
        const seen = { any: false };
        element.addEventListener("click", () => Object.assign(seen, { any: true }), { capture: true });
        return seen;
      });
      await target?.click().catch(() => {});
      return clicks?.evaluate(({ any }) => any);
    });
    // Until it has closed or asks something else, the answered dialog keeps the keyboard.
    await window.locator("dialog[open][aria-busy]").waitFor({ state: "detached" });
  } catch (error) {
    // The window may be closed before the click is confirmed.
    if (!window.isClosed()) await window.waitForEvent("close").catch(() => Promise.reject(error));
  }
}

/** For each window, a function that selects a path in the system's dialog. */
const systemPickers = new WeakMap<Page, (path: string) => Promise<unknown>>();

/**
 * Catches the system's file dialogs. The browser doesn't report them, and Playwright's own function would select a copy
 * of the file without a path.
 */
export function catchSystemPickers(context: BrowserContext): void {
  const listen = async (window: Page) => {
    const session = await context.newCDPSession(window);
    session.on("Page.fileChooserOpened", ({ backendNodeId }) => {
      const choose = (path: string) => session.send("DOM.setFileInputFiles", { files: [path], backendNodeId });
      if (backendNodeId) systemPickers.set(window, choose);
    });
    await session.send("Page.enable");
    await session.send("Page.setInterceptFileChooserDialog", { enabled: true });
  };
  // The window may be closed at once.
  const listenIfOpen = (window: Page) => void listen(window).catch(() => {});
  context.pages().forEach(listenIfOpen);
  context.on("page", listenIfOpen);
}

/** Enters a path in the visible file dialog, and confirms it. */
export async function pickPath(window: Page, path: string, kind: "file" | "folder" = "file"): Promise<void> {
  const dialog = openDialog(window);
  const field = dialog.getByLabel(kind === "file" ? "文件名" : "位置");
  await until("a file picker", async () => systemPickers.has(window) || (await field.isVisible()));
  const choose = systemPickers.get(window);
  if (choose) {
    systemPickers.delete(window);
    await choose(path);
    return;
  }
  await field.fill(path);
  await clickInDialog(window, dialog.locator("button.default"));
}

/**
 * Moves the pointer over an element. Until the browser has rendered a new frame, it sends the pointer's events to the
 * page below.
 */
export async function pointAt(target: Locator): Promise<void> {
  await until(`the pointer over ${target}`, async () => {
    await target.hover();
    return target.evaluate((element) => element.matches(":hover"));
  });
}

/**
 * Types with an input method: each step is shown as a composition before `text` is entered. `meanwhile` is called
 * during the first step.
 */
export async function compose(
  window: Page,
  steps: readonly string[],
  text: string,
  meanwhile?: () => Promise<unknown>,
): Promise<void> {
  const session = await window.context().newCDPSession(window);
  for (const [at, step] of steps.entries()) {
    await session.send("Input.imeSetComposition", {
      text: step,
      selectionStart: step.length,
      selectionEnd: step.length,
    });
    if (at === 0) await meanwhile?.();
  }
  await session.send("Input.insertText", { text });
  await session.detach();
}
