/** Not on the face, since benchmarks and the walk through the screens load no Vitest. */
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
 * Opens a deck for a test that asks nothing of the program's start, its home or its end. One program shows the decks of
 * all such tests in a file, each in a window of its own, and is started anew after one that has failed. The file ends it
 * with `afterAll(endSlides)`.
 */
export async function openNextDeck(deck: Uint8Array): Promise<SlidesEditor> {
  shared ??= start();
  const { home, started } = shared;
  onTestFailed(async () => {
    console.error(home.log);
    await endSlides();
  });
  const program = await started;
  const path = home.write(`${++decks}/deck.pptx`, deck);
  program.launchAgain([path]);
  const editor = await nextEditor(program, path);
  onTestFinished(async () => {
    await editor.page.evaluate("localStorage.clear()");
    // Not as a person does, who would be asked about unsaved changes.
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
