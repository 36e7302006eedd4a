/** Measures for how long the process is blocked while a deck of 100 MB is opened, searched, checkpointed and saved. */
import { randomBytes } from "node:crypto";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { setTimeout as delay } from "node:timers/promises";
import { median, printRatio } from "../../scripts/measure.ts";
import { getOrCreate, MIB } from "../../shared/index.ts";
import { openPptx, savePptx } from "../file/index.ts";
import { buildDeck, shapeXml } from "../testing/index.ts";
import { benchWorkspace } from "./testing/bench-workspace.ts";
import { move } from "./testing/edits.ts";

const ROUNDS = 5;
const MAX_STRETCH_MS = 50;

const { workspace, put, open, end } = await benchWorkspace();
const stretches = new Map<string, number[]>();

async function watched<T>(name: string, work: () => Promise<T>): Promise<T> {
  const histogram = monitorEventLoopDelay({ resolution: 1 });
  histogram.enable();
  await delay(20);
  histogram.reset();
  const result = await work();
  // The last blocked period is only recorded when the next task begins.
  await delay(5);
  histogram.disable();
  getOrCreate(stretches, name, () => []).push(histogram.max / 1e6);
  return result;
}

const shapes = Array.from({ length: 10 }, (_, at) => shapeXml({ id: at + 2, text: `Point ${at}` }));
const built = buildDeck({
  slides: Array.from({ length: 60 }, () => ({ shapes })),
  parts: {
    "ppt/media/media1.mp4": randomBytes(60 * MIB),
    ...Object.fromEntries(Array.from({ length: 10 }, (_, at) => [`ppt/media/image${at}.png`, randomBytes(4 * MIB)])),
  },
});
/** The media are stored without compression, as office programs do. */
const deck = await savePptx(await openPptx(built));

try {
  for (let round = 0; round <= ROUNDS; round++) {
    if (round === 1) stretches.clear();
    const path = await put(deck);
    const accessToken = await watched("opening a deck of 100 MB", () => open(path));
    await watched("searching it", async () => workspace.readSearchableTexts(accessToken));
    await workspace.mutate(accessToken, { command: move(3, 5), expectedRevision: 0 });
    await watched("keeping its unsaved work", () => workspace.checkpointRecovery(accessToken));
    await watched("saving it", () => workspace.save(accessToken));
    await workspace.mutate(accessToken, { command: move(4, 5), expectedRevision: 1 });
    await watched("saving it after another edit", () => workspace.save(accessToken));
    await watched("doing nothing", () => delay(1000));
    await workspace.beginCloseAccess(accessToken, "window");
  }
  for (const [name, values] of stretches)
    printRatio(`longest stretch of ${name}`, median(values), "what a hand feels", MAX_STRETCH_MS);
} finally {
  await end();
}
