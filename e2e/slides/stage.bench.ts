/**
 * Measures how fast the stage reacts to the mouse. Each time is measured from an event to the end of the frame that
 * shows its effect.
 */
import "../../scripts/prepare.mjs";
import { buildDeck, shapeXml, solidFillXml } from "../../pptx-runtime/testing/index.ts";
import { median, percentile, printRatio } from "../../scripts/measure.ts";
import { Home, openDeck, type SlidesEditor, until } from "../driver/index.ts";
import { largeDeck } from "../slides-host/large-deck.ts";

const FRAME_MS = 1000 / 60;
const ROUNDS = 60;

/**
 * Measures the page's work after an event. The time until the next frame begins depends on the display, and isn't
 * counted.
 */
async function workAfter({ page }: SlidesEditor, type: string, act: (round: number) => Promise<unknown>) {
  await page.evaluate(`window.times = []; window.timing?.abort(); window.timing = new AbortController();
  addEventListener("${type}", () => {
    const start = performance.now();
    let handled;
    setTimeout(() => (handled ??= performance.now()));
    requestAnimationFrame(() => {
      const frameStart = performance.now();
      handled ??= frameStart;
      setTimeout(() => times.push(handled - start + performance.now() - frameStart));
    });
  }, { capture: true, signal: timing.signal })`);
  for (let round = 0; round < ROUNDS; round++) {
    await act(round);
    await until("the frame", () => page.evaluate<boolean>(`times.length > ${round}`));
  }
  return page.evaluate<number[]>("times");
}

function commandToRedraw({ page }: SlidesEditor): Promise<number> {
  return page.evaluate(`new Promise((done) => {
    const start = performance.now();
    new MutationObserver((_, observer) => {
      observer.disconnect();
      requestAnimationFrame(() => setTimeout(() => done(performance.now() - start)));
    }).observe(document.querySelector("[data-handle]").parentNode, { attributes: true, childList: true, subtree: true });
    dispatchEvent(new KeyboardEvent("keydown", { key: "d", ctrlKey: true }));
  })`);
}

const tile = (at: number) =>
  shapeXml({
    id: at + 2,
    box: [(at % 20) * 600_000, Math.floor(at / 20) * 660_000, 560_000, 600_000],
    preset: "roundRect",
    properties: solidFillXml("9EC5FE"),
    text: String(at),
  });
const homes = [new Home(), new Home()] as const;

try {
  const crowded = await openDeck(
    homes[0],
    buildDeck({
      size: { cx: 12_192_000, cy: 6_858_000 },
      slides: [{ shapes: Array.from({ length: 200 }, (_, at) => tile(at)) }],
    }),
  );
  const { mouse } = crowded.window;
  const [x, y] = await crowded.onScreen([495, 230]);
  await mouse.move(x, y);
  await mouse.down();
  const drags = await workAfter(crowded, "pointermove", (round) => mouse.move(x + 5 + 3 * round, y + round));
  printRatio("a drag among 200 elements", median(drags), "a frame", FRAME_MS);

  await mouse.up();
  await crowded.press("F2");
  await crowded.page.getByRole("textbox", { name: "幻灯片文字" }).waitFor();
  const keys = await workAfter(crowded, "keydown", (round) => crowded.press(round % 6 === 5 ? "Space" : "a"));
  printRatio("a key to its glyph among 200 elements", median(keys), "a frame", FRAME_MS);

  const long = await openDeck(homes[1], largeDeck(200, { background: false }));
  await long.page.getByRole("application").press("Tab");
  const commands: number[] = [];
  for (let round = 0; round < 15; round++) {
    // The copy is only selected when it has its final id.
    await long.answered();
    await long.page.locator("[data-handle]").first().waitFor();
    commands.push(await commandToRedraw(long));
  }
  printRatio("command to redraw in 200 slides", median(commands), "three frames", 3 * FRAME_MS);
  const turns = await workAfter(long, "keydown", () => long.press("PageDown"));
  printRatio("a change of slide", median(turns), "a frame", FRAME_MS);
  printRatio("its 95th percentile", percentile(turns, 0.95), "three frames", 3 * FRAME_MS);
} finally {
  await Promise.all(homes.map((home) => home.remove()));
}
