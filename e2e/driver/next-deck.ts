/** This isn't exported by index.ts, since benchmarks and screenshots don't load Vitest. */
import { expect, onTestFailed, onTestFinished } from "vitest";
import { Home, type Program } from "./program.ts";
import { nextEditor, type SlidesEditor, startSlides } from "./slides.ts";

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
    if (task.result?.state === "fail") shown = await program.shown();
    await editor.page.evaluate("localStorage.clear()");
    // The window is closed directly, since the program would ask about unsaved changes.
    await editor.window.close();
    expect(program.problems).toEqual([]);
    expect(home.log).not.toContain("mainProcessFault");
  });
  return editor;
}

export async function endSlides(): Promise<void> {
  const { home } = shared ?? {};
  shared = undefined;
  await home?.remove();
}
