/**
 * Compares the cost of an edit in a deck of 200 slides with that in a deck of 10: the time until the event is
 * published, and the memory for undoing it.
 */
import { setImmediate as nextTask } from "node:timers/promises";
import { printRatio, sideBySide } from "../../scripts/measure.ts";
import { sumOf } from "../../shared/index.ts";
import type { OpRecord } from "../ops/index.ts";
import { buildDeck, shapeXml } from "../testing/index.ts";
import { benchWorkspace } from "./testing/bench-workspace.ts";
import { FIT_WIDTH, move, retype } from "./testing/edits.ts";

const FRAME_MS = 1000 / 60;
const SHAPES_PER_SLIDE = 12;
const HISTORY_STEPS = 50;
/** The number of documents. The memory is measured for all of them together, so that random differences matter less. */
const DOCUMENTS = 6;
const BOX = { x: 0, y: 0, cx: 914400, cy: 914400 };

/**
 * Shape 3 follows its text, so typing into it renders the slide as well. The last two rewrite parts that list every
 * slide (the presentation, its relationships, the content types), and the history has to keep those whole.
 */
const EDITS: Record<string, (step: number) => OpRecord> = {
  "moving a shape": (step) => move(step % 10, step),
  "typing into a frame that follows its text": (step) => retype(step % 10, `Typed for the ${step}th time`, "e_3"),
  "adding a picture": (step) => ({
    op: "addPicture",
    target: { slide: step % 10 },
    bytes: Buffer.from(`picture ${step}`),
    ext: "png",
    offset: BOX,
  }),
  "moving a slide": (step) => ({ op: "moveSlide", target: { slide: step % 9 }, to: 9 }),
  "adding and deleting a slide in turn": (step) => ({
    op: step % 2 ? "deleteSlide" : "duplicateSlide",
    target: { slide: 3 },
  }),
};

const { workspace, put, open, end } = await benchWorkspace();

function deckOf(slideCount: number): Uint8Array {
  const shapes = (slide: number) =>
    Array.from({ length: SHAPES_PER_SLIDE }, (_, index) =>
      shapeXml({
        id: index + 2,
        text: `Point ${index} of slide ${slide}\nwith a second line of text`,
        bodyPr: index === 1 ? "<a:bodyPr><a:spAutoFit/></a:bodyPr>" : "<a:bodyPr/>",
      }),
    );
  return buildDeck({ slides: Array.from({ length: slideCount }, (_, slide) => ({ shapes: shapes(slide) })) });
}

/** Returns a function that makes the next edit and waits until the view has received it. */
async function editor(slideCount: number, opAt: (step: number) => OpRecord): Promise<() => Promise<void>> {
  const accessToken = await open(await put(deckOf(slideCount)));
  let onChanged = () => {};
  await workspace.attachView(accessToken, {
    fitWidthPx: FIT_WIDTH,
    sink: ({ kind }) => kind === "document-changed" && onChanged(),
  });
  let revision = 0;
  return async () => {
    const heard = new Promise<void>((resolve) => {
      onChanged = resolve;
    });
    await Promise.all([
      heard,
      workspace.mutate(accessToken, { command: opAt(revision), expectedRevision: revision++ }),
    ]);
  };
}

async function liveHeap(): Promise<number> {
  for (let pass = 0; pass < 3; pass++) {
    await nextTask();
    globalThis.gc?.();
  }
  const { heapUsed, arrayBuffers } = process.memoryUsage();
  return heapUsed + arrayBuffers;
}

function partsInHistory(): number {
  return sumOf(workspace.inspectMemory().map(({ historyBytes }) => historyBytes));
}

/** The first step isn't counted, since it also keeps the deck's original state. */
async function kilobytesPerStep(slideCount: number, opAt: (step: number) => OpRecord) {
  const editors = [];
  for (let count = 0; count < DOCUMENTS; count++) editors.push(await editor(slideCount, opAt));
  for (const edit of editors) await edit();
  const before = { heap: await liveHeap(), parts: partsInHistory() };
  for (const edit of editors) for (let step = 1; step < HISTORY_STEPS; step++) await edit();
  const perStep = (bytes: number) => bytes / (DOCUMENTS * (HISTORY_STEPS - 1)) / 1024;
  return { all: perStep((await liveHeap()) - before.heap), parts: perStep(partsInHistory() - before.parts) };
}

try {
  for (const [name, opAt] of Object.entries(EDITS)) {
    const { small, large } = await sideBySide(200, { small: await editor(10, opAt), large: await editor(200, opAt) });
    console.log(`${name}, in 200 slides`);
    printRatio("  call to event", large, "one frame", FRAME_MS);
    printRatio("  call to event", large, "10 slides", small);
    const [few, many] = [await kilobytesPerStep(10, opAt), await kilobytesPerStep(200, opAt)];
    printRatio("  memory for a step of history", many.all, "10 slides", few.all, "KB");
    if (many.parts === 0) continue;
    printRatio("  without the rewritten parts", many.all - many.parts, "10 slides", few.all - few.parts, "KB");
  }
} finally {
  await end();
}
