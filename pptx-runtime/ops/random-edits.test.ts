import { expect, it } from "vitest";
import { createBlankPptx, extractMergeSlideSource, openPptx, savePptx } from "../file/index.ts";
import { randomRun } from "./testing/random-run.ts";
import { openSampleDeck } from "./testing/sample-deck.ts";

const STEPS = 60;

it.each([
  { deck: "sample", seed: 1 },
  { deck: "blank", seed: 2 },
])("random edits of the $deck deck are saved as shown, and harm nothing else", async ({ deck, seed }) => {
  const sample = await savePptx(await openSampleDeck());
  const page = await extractMergeSlideSource(sample);
  if (!page) throw new Error("the sample has no page");
  const donor = { opened: await openPptx(sample), page };
  const history: string[] = [];
  for await (const { ops, breaches } of randomRun(deck === "blank" ? await createBlankPptx() : sample, donor, seed)) {
    history.push(ops.map(({ op }) => op).join("+"));
    expect(breaches, `after ${history.join(", ")}`).toEqual([]);
    if (history.length === STEPS) break;
  }
});
