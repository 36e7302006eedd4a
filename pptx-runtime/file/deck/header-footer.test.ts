import { expect, test } from "vitest";
import { buildDeck, shapeXml } from "../../testing/index.ts";
import { openPptx, readHeaderFooter } from "../index.ts";

test("each slide reports its own footer, date and number", async () => {
  const placeholder = (type: string, text: string) => shapeXml({ placeholder: `type="${type}"`, text });
  const shapes = [
    placeholder("ftr", "old"),
    placeholder("ftr", " a\nb "),
    placeholder("dt", " "),
    placeholder("sldNum", ""),
  ];
  const { deck } = await openPptx(buildDeck({ slides: [{ shapes }, placeholder("dt", "today")] }));
  expect(deck.slides.map(readHeaderFooter)).toEqual([
    { footer: "a\nb", date: null, slideNum: true },
    { footer: null, date: "today", slideNum: false },
  ]);
});
