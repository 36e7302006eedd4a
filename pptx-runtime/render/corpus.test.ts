import { describe, expect, test } from "vitest";
import { openPptx } from "../file/index.ts";
import { corpusDecks } from "../testing/index.ts";
import { buildRenderSlide } from "./index.ts";

const decks = corpusDecks();

/** The paths of all values that can't be drawn or sent to a page: `undefined`, and numbers that aren't finite. */
function flaws(value: unknown, path: string): string[] {
  if (typeof value === "object" && value) {
    return Object.entries(value).flatMap(([key, field]) => flaws(field, `${path}.${key}`));
  }
  if (typeof value === "string") return /^M .*(?:NaN|Infinity)/.test(value) ? [path] : [];
  return typeof value === "boolean" || Number.isFinite(value) ? [] : [path];
}

describe.skipIf(decks.length === 0)("real presentations", () => {
  test("every slide becomes a sound tree and stays as it was", { timeout: 120_000 }, async () => {
    let unopened = 0;
    for (const { name, bytes } of decks) {
      const opened = await openPptx(bytes).catch(() => void unopened++);
      if (!opened) continue;
      for (const [index, slide] of opened.deck.slides.entries()) {
        const before = JSON.stringify(slide);
        const tree = buildRenderSlide(slide, opened.deck.size, { fitWidthPx: 1280, slideNo: index + 1 });
        expect(flaws(tree, `${name} ${slide.path}`)).toEqual([]);
        expect(JSON.stringify(slide) === before, `${name} ${slide.path} is unchanged`).toBe(true);
      }
    }
    // A few decks were damaged on purpose.
    expect(unopened).toBeLessThan(decks.length / 10);
  });
});
