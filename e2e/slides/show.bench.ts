/** Measures whether transitions and effects are smooth at 1920×1080, and whether the next slide is ready in time. */
import "../../scripts/prepare.mjs";
import { buildDeck, shapeXml, solidFillXml } from "../../pptx-runtime/testing/index.ts";
import { median, printRatio } from "../../scripts/measure.ts";
import { Home, openDeck, type SlidesEditor } from "../driver/index.ts";
import { withDisplays } from "./displays.ts";

const FRAME_MS = 1000 / 60;
const TILES = 24;
/** How long the frames are measured, which is less than the shortest transition takes. */
const WATCH_MS = 500;
const TRANSITIONS = ["none", "fade", "push", "circle", "dissolve", "zoom", "morph"] as const;
const EFFECTS = ["fade", "flyIn", "wipe", "spin", "motionPath"] as const;

const tiles = (slide: number) =>
  Array.from({ length: TILES }, (_, at) =>
    shapeXml({
      id: at + 2,
      box: [(at % 6) * 1_900_000 + (slide % 2) * 600_000, Math.floor(at / 6) * 1_650_000, 1_700_000, 1_500_000],
      preset: "roundRect",
      properties: solidFillXml(slide % 2 ? "9EC5FE" : "FAB005"),
      text: `第 ${at} 项`,
    }),
  );

/** Presses a key. Returns the time until the first frame has ended, and the median time between those after it. */
async function advance(editor: SlidesEditor, to: string): Promise<{ first: number; frame: number }> {
  await editor.page.evaluate(`window.frameTimes = new Promise((done) => {
    new MutationObserver((_, observer) => {
      observer.disconnect();
      const times = [];
      const frame = () => setTimeout(() => {
        times.push(performance.now() - pressedAt);
        if (times.length > 2 && times.at(-1) > ${WATCH_MS}) done(times);
        else requestAnimationFrame(frame);
      });
      requestAnimationFrame(frame);
    }).observe(document.querySelector("[data-position]"), { attributes: true, subtree: true });
  }), 0`);
  await editor.press("Space");
  const [first = 0, ...later] = await editor.page.evaluate<number[]>("frameTimes");
  await editor.page.locator(`[data-position="${to}"][aria-busy=false]`).waitFor();
  return { first, frame: median(later.map((time, at) => time - (later[at - 1] ?? first))) };
}

const home = new Home();
try {
  const slides = Array.from({ length: TRANSITIONS.length + 1 }, (_, slide) => ({ shapes: tiles(slide) }));
  const deck = buildDeck({ size: { cx: 12_192_000, cy: 6_858_000 }, slides });
  const editor = await openDeck(home, deck, await withDisplays(home, "{0,0 1920x1080}"));
  await editor.ask(
    async ({ slidesApi }, { transitions, effects }) => {
      for (const [at, kind] of transitions.entries()) await slidesApi.setTransition({ slideIndex: at + 1, kind });
      const keys = await slidesApi.getShapeKeys(0);
      const items = effects.flatMap((effect) =>
        keys.map(({ sourceId }, at) => {
          return { sourceId, effect, trigger: at ? "withPrev" : "onClick", durationMs: 800, delayMs: 0 } as const;
        }),
      );
      await slidesApi.setAnimations({ slideIndex: 0, items });
    },
    { transitions: TRANSITIONS, effects: EFFECTS },
  );
  await editor.page.evaluate(`addEventListener("keydown", (event) => (window.pressedAt = event.timeStamp), true)`);
  await editor.press("F5");
  await editor.page.locator('[data-position] canvas[width="1920"]').waitFor();

  for (const [at, effect] of EFFECTS.entries()) {
    const { frame } = await advance(editor, `0/${at + 1}`);
    printRatio(`${effect} on ${TILES} shapes at once`, frame, "a frame", FRAME_MS);
  }
  for (const [at, kind] of TRANSITIONS.entries()) {
    const { first, frame } = await advance(editor, `${at + 1}/0`);
    if (kind === "none") printRatio("from the key to the next slide", first, "three frames", 3 * FRAME_MS);
    else printRatio(`the transition ${kind}`, frame, "a frame", FRAME_MS);
  }
} finally {
  await home.remove();
}
