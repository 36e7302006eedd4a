import { expect, test } from "vitest";
import { pageOf } from "../../analysis/testing/pages.ts";
import type { OpRecord } from "../../ops/portable.ts";
import { inDeckSizes } from "./deck-sizes.ts";
import { boxOf, runsOf } from "./sent-texts.ts";

const BODY = "One standard for every team, with a clear owner in every department";

/** A card whose heading and text are elements of their own, as they are after that. */
async function sizedCard(gap: number) {
  const textbox = (text: string, fontSize: number, y: number, cy: number) => ({
    op: "addElement",
    kind: "textbox",
    offset: { x: 100, y, cx: 320, cy },
    paragraphs: [{ runs: [{ text, fontSize }] }],
  });
  const ops = [textbox("Quality", 26, 150, 50), textbox(BODY, 18, 200 + gap, 300)];
  const { sized } = inDeckSizes(ops, { leastPx: 26, mostPx: 33 }, await pageOf([]));
  return ops.map((op) => {
    const after: OpRecord = sized.get(op) ?? op;
    const [run] = Array.isArray(after.paragraphs) ? after.paragraphs.flatMap(runsOf) : [];
    return { size: Number(run?.fontSize), box: boxOf(after)! };
  });
}

test.each([0, 26])("a heading of its own stays larger than the text %i px below it, and clear of that", async (gap) => {
  const [heading, text] = await sizedCard(gap);
  expect(text!.size).toBeGreaterThan(18);
  expect(heading!.size).toBeGreaterThanOrEqual(text!.size);
  expect(heading!.box.y + heading!.box.h).toBeLessThanOrEqual(text!.box.y);
});
