import { describe, expect, test } from "vitest";
import { comparePackages, corpusDecks, NO_DIFFERENCE, unzipParts } from "../../testing/index.ts";
import { type DeckModel, openPptx, patchSlideXml, reparseDeck, savePptx } from "../index.ts";

const decks = corpusDecks();

function holdsPresentation(bytes: Uint8Array): boolean {
  try {
    return unzipParts(bytes).has("ppt/presentation.xml");
  } catch {
    return false;
  }
}

/** The slides without element ids, which are new at every parse. The numeric ids in connections stay the same. */
function slidesWithoutIds({ slides }: DeckModel): string {
  return JSON.stringify(slides, (key, value) => (key === "id" && typeof value === "string" ? undefined : value));
}

function recordsIn(value: unknown, found = new Set<object>()): Set<object> {
  if (typeof value !== "object" || value === null) return found;
  found.add(value);
  for (const field of Object.values(value)) recordsIn(field, found);
  return found;
}

describe.skipIf(decks.length === 0)("real presentations", () => {
  test.each(decks.filter(({ bytes }) => holdsPresentation(bytes)))(
    "$name can be opened and saved without a difference",
    async ({ bytes }) => {
      const opened = await openPptx(bytes);
      for (const slide of opened.deck.slides) expect(patchSlideXml(slide)).toBe(opened.archive.readText(slide.path));

      const saved = await savePptx(opened);
      expect(comparePackages(bytes, saved)).toEqual(NO_DIFFERENCE);
      expect(slidesWithoutIds((await openPptx(saved)).deck)).toBe(slidesWithoutIds(opened.deck));

      // Edits change models in place, so no record may come from a cache that others use as well.
      const records = recordsIn(opened.deck);
      const reread = reparseDeck(opened).deck;
      expect([...recordsIn(reread)].filter((record) => records.has(record))).toEqual([]);
      expect(slidesWithoutIds(reread)).toBe(slidesWithoutIds(opened.deck));
    },
  );

  test.each(decks.filter(({ bytes }) => !holdsPresentation(bytes)))("$name is refused", async ({ bytes }) => {
    await expect(openPptx(bytes)).rejects.toHaveProperty("code", expect.stringMatching(/^PPTX_/));
  });
});
