import { time } from "../../scripts/measure.ts";
import { Home, nextSlidesPage, startSlides, until } from "../driver/index.ts";

const ROUNDS = 5;

/**
 * Measures the time from the start until the first slide is shown. Without a deck, it ends when there is any window,
 * without the editor.
 */
export async function timeStart(deck?: Uint8Array, prepare?: (home: Home) => Promise<unknown>): Promise<number> {
  const home = new Home();
  try {
    await prepare?.(home);
    const args = deck ? [home.write("deck.pptx", deck)] : [];
    return await time(async () => {
      const program = await startSlides(home, { args, env: { QUORVEL_PPTX_STANDALONE_NO_PICKER: "" } });
      if (deck) return (await nextSlidesPage(program)).page.locator("[data-stage-area] canvas").first().waitFor();
      const dialogs = () => Promise.all(program.windows.map((window) => window.getByRole("dialog").count()));
      return until("the picker", async () => (await dialogs()).includes(1));
    });
  } finally {
    await home.remove();
  }
}

/**
 * The shortest of several starts with each deck, or without one. They run alternately, so that other load affects all
 * of them equally.
 */
export async function bestStarts<Name extends string>(
  decks: Record<Name, Uint8Array | undefined>,
): Promise<Record<Name, number>> {
  const entries = Object.entries<Uint8Array | undefined>(decks);
  const best = Object.fromEntries(entries.map(([name]) => [name, Number.POSITIVE_INFINITY]));
  for (let round = 0; round < ROUNDS; round++) {
    for (const [name, deck] of entries) best[name] = Math.min(best[name] ?? 0, await timeStart(deck));
  }
  return best as Record<Name, number>;
}
