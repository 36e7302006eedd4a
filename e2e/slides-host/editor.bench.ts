/** Measures whether a long deck, or a picture that all slides share, slows down editing in the program. */
import "../../scripts/prepare.mjs";
import { openPptx } from "../../pptx-runtime/file/index.ts";
import { printRatio, sideBySide, time } from "../../scripts/measure.ts";
import { Home, openDeck, type SlidesEditor } from "../driver/index.ts";
import { largeDeck } from "./large-deck.ts";
import { bestStarts } from "./start-time.ts";

const DECKS = {
  short: largeDeck(10, { background: false }),
  long: largeDeck(200, { background: false }),
  pictured: largeDeck(200),
};
const homes: Home[] = [];

function newHome(): Home {
  const home = new Home();
  homes.push(home);
  return home;
}

/** Makes a change, and waits for the frame after the page has received the changed slide. */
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
  const { empty, plain, shared } = await bestStarts({ empty: undefined, plain: DECKS.long, shared: DECKS.pictured });
  const bare = empty + (await time(() => openPptx(DECKS.long)));
  printRatio("first slide", plain, "an empty window and a bare open", bare);
  printRatio("first slide on a shared background", shared, "without", plain);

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
