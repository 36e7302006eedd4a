import { time } from "../../scripts/measure.ts";
import { Home, nextSlidesPage, startSlides, until } from "../driver/index.ts";

const ROUNDS = 3;

/** From the start to the first slide; without a deck, to a window that has nothing of the editor in it. */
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

export async function bestStart(deck?: Uint8Array): Promise<number> {
  let best = Number.POSITIVE_INFINITY;
  for (let round = 0; round < ROUNDS; round++) best = Math.min(best, await timeStart(deck));
  return best;
}
