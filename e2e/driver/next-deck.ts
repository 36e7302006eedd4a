/** This isn't exported by index.ts, since benchmarks and screenshots don't load Vitest. */
import type { Page } from "playwright-core";
import { expect, onTestFailed, onTestFinished } from "vitest";
import { Home, type Program } from "./program.ts";
import { nextEditor, type SlidesEditor, startSlides } from "./slides.ts";
import { until } from "./waiting.ts";
import { pressClose } from "./window.ts";

const CLICK_MS = 2000;

let shared: { readonly home: Home; readonly started: Promise<Program> } | undefined;
let decks = 0;

function start() {
  const home = new Home();
  return { home, started: startSlides(home) };
}

/**
 * Opens a presentation in a running program, for tests that don't depend on its start, its home folder or its end. All
 * such tests in a file share one program, with a window for each presentation. It is restarted after a failed test. The
 * file must end it with `afterAll(endSlides)`.
 */
export async function openNextDeck(deck: Uint8Array): Promise<SlidesEditor> {
  shared ??= start();
  const { home, started } = shared;
  let shown = "";
  onTestFailed(async () => {
    console.error(home.log + shown);
    await endSlides();
  });
  const program = await started;
  const path = home.write(`${++decks}/deck.pptx`, deck);
  program.launchAgain([path]);
  const editor = await nextEditor(program, path);
  onTestFinished(async ({ task }) => {
    if (task.result?.state === "fail") {
      shown = await program.shown();
      return;
    }
    await editor.page.evaluate("localStorage.clear()");
    await closeUnsaved(editor.window);
    expect(program.problems).toEqual([]);
    expect(home.log).not.toContain("mainProcessFault");
  });
  return editor;
}

/**
 * Closes a window as a person does. The program would take one that closes by itself for a crash, and ask in another
 * window what to do with its document, which takes the focus from the next editor.
 */
async function closeUnsaved(window: Page): Promise<void> {
  await pressClose(window);
  const discard = window.locator("dialog[open]").getByRole("button", { name: "不保存", exact: true });
  await until("the window's end", async () => {
    if (window.isClosed()) return true;
    if (await discard.isVisible().catch(() => false)) await discard.click({ timeout: CLICK_MS }).catch(() => {});
    return false;
  });
}

export async function endSlides(): Promise<void> {
  const { home } = shared ?? {};
  shared = undefined;
  await home?.remove();
}
