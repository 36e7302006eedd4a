import { expect, test } from "vitest";
import { packageProblems } from "../../../testing/index.ts";
import { createBlankPptx, listSlideLayouts, openPptx, readSlideEntries } from "../../index.ts";

test.each([
  [undefined, 1, "256", "rId2"],
  [50, 50, "305", "rId51"],
])("a blank deck asked for %s slides is sound and empty", async (asked, count, sldId, rId) => {
  const bytes = await createBlankPptx(asked);
  expect(await packageProblems(bytes)).toEqual([]);
  const { deck, archive } = await openPptx(bytes);
  expect(deck.size).toEqual({ cx: 12192000, cy: 6858000 });
  expect(deck.slides.map(({ elements }) => elements)).toEqual(Array(count).fill([]));
  expect(readSlideEntries(archive).at(-1)).toMatchObject({ sldId, rId, path: `ppt/slides/slide${count}.xml` });
  expect(listSlideLayouts(archive)).toEqual([
    { path: "ppt/slideLayouts/slideLayout1.xml", name: "Blank", layoutType: "blank", placeholders: [] },
  ]);
});

test.each([0, 51, 2.5, JSON.parse('"2"')])("a slide count of %j is refused", async (count) => {
  await expect(createBlankPptx(count)).rejects.toThrow("slideCount must be an integer from 1 to 50");
});
