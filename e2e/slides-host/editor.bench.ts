/** Whether a deck's length, or a picture that all its slides share, is felt in the started program. */
import "../../scripts/prepare.mjs";
import { openPptx } from "../../pptx-runtime/pptx-engine/index.ts";
import { printRatio, sideBySide, time } from "../../scripts/measure.ts";
import { Home, nextSlidesPage, openDeck, type SlidesEditor, startSlides, until } from "../driver/index.ts";
import { largeDeck } from "./large-deck.ts";

const DECKS = {
  short: largeDeck(10, { background: false }),
  long: largeDeck(200, { background: false }),
  pictured: largeDeck(200),
};
const START_ROUNDS = 3;
const homes: Home[] = [];

function newHome(): Home {
  const home = new Home();
  homes.push(home);
  return home;
}

/** From the start to the first slide; without a deck, to a window that has nothing of the editor in it. */
async function timeStart(deck?: Uint8Array): Promise<number> {
  const home = newHome();
  const args = deck ? [home.write("deck.pptx", deck)] : [];
  const taken = await time(async () => {
    const program = await startSlides(home, { args, env: { QUORVEL_PPTX_STANDALONE_NO_PICKER: "" } });
    if (deck) await (await nextSlidesPage(program)).page.locator("[data-stage-area] canvas").first().waitFor();
    else
      await until("the picker", async () =>
        (await Promise.all(program.windows.map((one) => one.getByRole("dialog").count()))).includes(1),
      );
  });
  await home.remove();
  return taken;
}

async function bestStart(deck?: Uint8Array): Promise<number> {
  let best = Number.POSITIVE_INFINITY;
  for (let round = 0; round < START_ROUNDS; round++) best = Math.min(best, await timeStart(deck));
  return best;
}

/** Until the frame after the page has the changed slide. */
function redrawAfter(step: "edit" | "undo", editor: SlidesEditor) {
  return () =>
    editor.ask(async ({ slidesApi }, step: string) => {
      const stops: (() => void)[] = [];
      const changed = new Promise((done) => stops.push(slidesApi.onSlideChanged(done), slidesApi.onDeckChanged(done)));
      const box = { x: Math.round(Math.random() * 1e6), y: 0, cx: 2e6, cy: 2e6 };
      if (step === "undo") await slidesApi.undo();
      else await slidesApi.applyTxn({ ops: [{ op: "setTransform", target: { slide: 0, el: "e_2" }, box }] });
      await changed;
      for (const stop of stops) stop();
      await new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
    }, step);
}

try {
  const bare = (await bestStart()) + (await time(() => openPptx(DECKS.long)));
  const plain = await bestStart(DECKS.long);
  printRatio("first slide", plain, "an empty window and a bare open", bare);
  printRatio("first slide on a shared background", await bestStart(DECKS.pictured), "without", plain);

  const short = await openDeck(newHome(), DECKS.short);
  const long = await openDeck(newHome(), DECKS.long);
  const pictured = await openDeck(newHome(), DECKS.pictured);
  const rounds = (step: "edit" | "undo") =>
    sideBySide(9, {
      short: redrawAfter(step, short),
      long: redrawAfter(step, long),
      pictured: redrawAfter(step, pictured),
    });
  const edit = await rounds("edit");
  const undo = await rounds("undo");
  printRatio("edit to redraw in 200 slides", edit.long, "in 10", edit.short);
  printRatio("undo on a shared background", undo.pictured, "without", undo.long);
} finally {
  await Promise.all(homes.map((home) => home.remove()));
}
