/** Measures whether a long deck takes longer to open, and slows down the commands in the slide list. */
import "../../scripts/prepare.mjs";
import { median, printRatio, sideBySide, time } from "../../scripts/measure.ts";
import { Home, openDeck, type SlidesEditor } from "../driver/index.ts";
import { largeDeck } from "../slides-host/large-deck.ts";
import { thumbnail } from "./slide-list.ts";

const ROUNDS = 5;
const DECKS = { short: largeDeck(10, { background: false }), long: largeDeck(200, { background: false }) };

/** Opens a deck, and waits for its first thumbnail. */
async function open(home: Home, deck: keyof typeof DECKS): Promise<SlidesEditor> {
  const editor = await openDeck(home, DECKS[deck]);
  await thumbnail(editor, 1).waitFor();
  return editor;
}

async function timeStart(deck: keyof typeof DECKS): Promise<number> {
  const home = new Home();
  return time(() => open(home, deck)).finally(() => home.remove());
}

/** Presses a key, and waits for the frame that shows the changed list. */
function pressing(key: string, editor: SlidesEditor) {
  return async () => {
    const watch = await editor.page.evaluateHandle<{ shown: Promise<unknown> }>(`({ shown: new Promise((done) =>
      new MutationObserver(() => requestAnimationFrame(done))
        .observe(document.querySelector("[role=tree] > div"), { attributes: true })) })`);
    await editor.press(key);
    await watch.evaluate(({ shown }) => shown);
  };
}

const starts: Record<keyof typeof DECKS, number>[] = [];
for (let round = 0; round < ROUNDS; round++) {
  starts.push({ short: await timeStart("short"), long: await timeStart("long") });
}
const typical = (name: keyof typeof DECKS) => median(starts.map((round) => round[name]));
printRatio("first slide of 200", typical("long"), "of 10", typical("short"));

const homes = [new Home(), new Home()] as const;
try {
  const [short, long] = [await open(homes[0], "short"), await open(homes[1], "long")];
  for (const editor of [short, long]) await thumbnail(editor, 1).click();
  for (const [name, key] of Object.entries({ duplicate: "ControlOrMeta+d", delete: "Delete" })) {
    const taken = await sideBySide(9, { short: pressing(key, short), long: pressing(key, long) });
    printRatio(`${name} in 200 slides`, taken.long, "in 10", taken.short);
  }
} finally {
  await Promise.all(homes.map((home) => home.remove()));
}
