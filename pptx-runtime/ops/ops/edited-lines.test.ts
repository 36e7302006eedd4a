import { expect, test } from "vitest";
import {
  getSlideAnimations,
  isShapeElement,
  openPptx,
  type SlideAnimation,
  setSlideAnimations,
} from "../../file/index.ts";
import { buildDeck, shapeXml, slideAt } from "../../testing/index.ts";
import { apply, on } from "../testing/sample-deck.ts";

const QUIZ = ["Question", "First", "Second", "Third"];
const paragraph = (text: string) => `<a:p>${text && `<a:r><a:t>${text}</a:t></a:r>`}</a:p>`;
const line = (text: string, srcPara?: number) => ({ runs: [{ text }], srcPara });

/** A shape whose lines appear one by one. The second one appears together with a rotation of the whole shape. */
async function revealed(lines = QUIZ) {
  const opened = await openPptx(buildDeck({ slides: [shapeXml({ paragraphs: lines.map(paragraph).join("") })] }));
  const own = (paragraph: number): SlideAnimation => ({
    spid: 2,
    effect: "fade",
    trigger: "onClick",
    durationMs: 500,
    delayMs: 0,
    paragraph,
  });
  const spin: SlideAnimation = { spid: 2, effect: "spin", trigger: "withPrev", durationMs: 900, delayMs: 0 };
  setSlideAnimations(slideAt(opened), [own(1), own(2), spin, own(3)]);
  /** The texts of the animated lines, in the order of the animations. */
  const played = () => {
    const [shape] = slideAt(opened).elements;
    const texts = shape && isShapeElement(shape) ? (shape.text?.paragraphs ?? []) : [];
    return getSlideAnimations(slideAt(opened)).map(({ paragraph }) =>
      paragraph === undefined ? "all" : texts[paragraph]?.runs.map(({ text }) => text).join(""),
    );
  };
  return { opened, played, edit: (...paragraphs: object[]) => apply(opened, on("e_2", "setText", { paragraphs })) };
}

test.each([
  ["reworded", ["Question", "One", "Second", "Third"], [0, 1, 2, 3], ["One", "Second", "all", "Third"]],
  [
    "added below",
    ["Question", "First", "New", "Second", "Third"],
    [0, 1, 1, 2, 3],
    ["First", "New", "Second", "all", "Third"],
  ],
  [
    "added above",
    ["Question", "New", "First", "Second", "Third"],
    [0, 1, 1, 2, 3],
    ["New", "First", "Second", "all", "Third"],
  ],
  [
    "added to what is always there",
    ["Question", "Hint", "First", "Second", "Third"],
    [0, 0, 1, 2, 3],
    ["First", "Second", "all", "Third"],
  ],
  ["removed", ["Question", "Second", "Third"], [0, 2, 3], ["Second", "all", "Third"]],
  ["moved", ["Question", "Third", "First", "Second"], [0, 3, 1, 2], ["First", "Second", "all", "Third"]],
])("animations stay with their lines when one is %s", async (_, texts, sources, expected) => {
  const byHand = await revealed();
  byHand.edit(...texts.map((text, index) => line(text, sources[index])));
  expect(byHand.played()).toEqual(expected);
});

test("a new line is animated like its neighbours, whether it is typed or added by an agent", async () => {
  const byHand = await revealed();
  byHand.edit(...QUIZ.map(line), line("", 3));
  expect(byHand.played()).toEqual(["First", "Second", "all", "Third"]);
  byHand.edit(...[...QUIZ, "Fourth"].map(line));
  expect(byHand.played()).toEqual(["First", "Second", "all", "Third", "Fourth"]);
  const ids = [...slideAt(byHand.opened).bodySuffix.matchAll(/<p:cTn [^>]*?\bid="(\d+)"/g)].map(([, id]) => id);
  expect(new Set(ids).size).toBe(ids.length);

  const byAgent = await revealed();
  byAgent.edit(...["Question", "First", "Another", "Second", "Third"].map((text) => line(text)));
  expect(byAgent.played()).toEqual(["First", "Another", "Second", "all", "Third"]);
});
