/**
 * Compares the cost of editing an element in a long deck with that in a short one, in the same way as the workspace
 * does it.
 */
import { printRatio, sideBySide } from "../../../scripts/measure.ts";
import { openPptx } from "../../file/index.ts";
import { buildDeck, shapeXml } from "../../testing/index.ts";
import { forkOpenedForOps, runTxn } from "../index.ts";

const EDITS_PER_ROUND = 100;
const SHAPES = Array.from({ length: 12 }, (_, i) => shapeXml({ id: i + 2, text: `Point ${i}\nand its detail` })).join(
  "",
);

const EDITS: Record<string, object> = {
  setTransform: { box: { x: 10, y: 20, cx: 3000, cy: 4000 } },
  setText: { paragraphs: [{ runs: [{ text: "Edited" }] }] },
  setFill: { fill: "#336699" },
  setLink: { link: { kind: "url", url: "https://example.com/" } },
  deleteElement: {},
};

/** Edits the last slide by its durable id, since finding that takes longest. */
async function editing(slideCount: number, op: string, fields: object): Promise<() => void> {
  const opened = await openPptx(buildDeck({ slides: Array(slideCount).fill(SHAPES) }));
  const ops = [{ op, target: { slide: `s_${slideCount}`, el: "e_7" }, ...fields }];
  return () => {
    for (let i = 0; i < EDITS_PER_ROUND; i++) {
      const { failures } = runTxn(forkOpenedForOps(opened, ops), { ops, detached: true });
      if (failures) throw new Error(failures[0]?.error);
    }
  };
}

for (const [op, fields] of Object.entries(EDITS)) {
  const { long, short } = await sideBySide(21, {
    long: await editing(200, op, fields),
    short: await editing(10, op, fields),
  });
  const micros = (ms: number) => (ms * 1000) / EDITS_PER_ROUND;
  printRatio(`${op} in 200 slides`, micros(long), "in 10 slides", micros(short), "µs");
}
