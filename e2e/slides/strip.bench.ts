/** Whether a deck's length is felt when it opens, and in the strip's commands. */
import "../../scripts/prepare.mjs";
import { printRatio, sideBySide, time } from "../../scripts/measure.ts";
import { Home, openDeck, type SlidesEditor } from "../driver/index.ts";
import { largeDeck } from "../slides-host/large-deck.ts";
import { thumbnail } from "./slide-list.ts";

const homes: Home[] = [];

async function start(slides: number): Promise<{ editor: SlidesEditor; taken: number }> {
  const [home, deck] = [new Home(), largeDeck(slides, { background: false })];
  homes.push(home);
  const opening = openDeck(home, deck);
  const taken = await time(async () => thumbnail(await opening, 1).waitFor());
  await thumbnail(await opening, 1).click();
  return { editor: await opening, taken };
}

/** From the key to the frame that shows another list. */
function pressing(key: string, editor: SlidesEditor) {
  return async () => {
    const watch = await editor.page.evaluateHandle<{ shown: Promise<unknown> }>(`({ shown: new Promise((done) =>
      new MutationObserver(() => requestAnimationFrame(done))
        .observe(document.querySelector("[role=tree] > div"), { attributes: true })) })`);
    await editor.press(key);
    await watch.evaluate(({ shown }) => shown);
  };
}

try {
  const [short, long] = [await start(10), await start(200)];
  printRatio("first slide of 200", long.taken, "of 10", short.taken);
  for (const [name, key] of Object.entries({ duplicate: "ControlOrMeta+d", delete: "Delete" })) {
    const taken = await sideBySide(9, { short: pressing(key, short.editor), long: pressing(key, long.editor) });
    printRatio(`${name} in 200 slides`, taken.long, "in 10", taken.short);
  }
} finally {
  await Promise.all(homes.map((home) => home.remove()));
}
