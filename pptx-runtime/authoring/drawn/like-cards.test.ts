import { expect, test } from "vitest";
import { type Look, pageOf, panel, text } from "../../analysis/testing/pages.ts";
import { deckCards } from "./card-models.ts";
import { likeDeckCards } from "./like-cards.ts";
import { textOf } from "./sent-texts.ts";

type Line = readonly [string, Look];

/** Cards side by side, each with a heading on a strip of its own colour. */
const cardsWith = (lines: readonly Line[], strips: readonly string[]) =>
  strips.flatMap((fill, at) => [
    text(2 + at, [60 + 400 * at, 150, 360, 60], "Model", { fill }).replace(' txBox="1"', ""),
    text(12 + at, [60 + 400 * at, 210, 360, 300], lines, { fill: "F5F5F5" }),
  ]);
const PRICE: readonly Line[] = [
  ["$49", { px: 48, color: "C00000" }],
  ["per month and printer", { px: 16 }],
];
const POINT: readonly Line[] = [["Sales rose in all regions", { px: 18 }]];

test.each([
  ["a figure with a label, like prices", PRICE, ["1F4E79", "C00000"], ["4 hours", "for a repair"], [48, 16], []],
  ["headings, like two of different colours", POINT, ["7F7F7F", "C00000"], ["Start", "We install"], [18], ["#7F7F7F"]],
  ["headings, like most others", POINT, ["7F7F7F", "C00000", "7F7F7F"], ["Start", "We install"], [18], ["#7F7F7F"]],
])("new cards have one look: %s", async (_, lines, colors, words, sizes, strips) => {
  const page = await pageOf(cardsWith(lines, colors));
  const ops = [0, 1, 2].map((at) => ({
    ...{ op: "addElement", kind: "rect", offset: { x: 60 + 400 * at, y: 150, cx: 360, cy: 240 } },
    paragraphs: words.map((each) => ({ runs: [{ text: each }] })),
  }));
  const built = [...likeDeckCards(ops, { cards: deckCards([page], 0) }, page).values()];
  const looks = built.map((card) => [
    (card.op.paragraphs as { runs: { fontSize: number }[] }[]).map(({ runs }) => runs[0]!.fontSize),
    card.strips.map(({ fill }) => fill),
  ]);
  expect(looks).toEqual(Array(3).fill([sizes, strips]));
});

test("a new card's heading is on its strip, also if the deck's headings are text boxes on theirs", async () => {
  const page = await pageOf(
    [60, 660].flatMap((x, at) => [
      panel(10 + 10 * at, [x, 150, 560, 300], "F5F5F5"),
      panel(11 + 10 * at, [x, 150, 560, 60], "C00000"),
      text(12 + 10 * at, [x + 20, 160, 520, 40], "Teachers", { px: 24, color: "FFFFFF" }),
      text(13 + 10 * at, [x + 20, 230, 520, 200], "They lead the class out", { px: 20 }),
    ]),
  );
  const offset = { x: 60, y: 150, cx: 560, cy: 300 };
  const sent = {
    op: "addElement",
    kind: "rect",
    offset,
    paragraphs: ["Office", "Calls for help"].map((each) => ({ runs: [{ text: each }] })),
  };
  const [card] = likeDeckCards([sent], { cards: deckCards([page], 0) }, page).values();
  expect([card?.op, ...(card?.strips ?? [])].map((op) => textOf(op?.paragraphs))).toEqual(["Calls for help", "Office"]);
});

test("a card of the same size as the page's only one is built like it, whatever other pages have", async () => {
  const other = await pageOf(cardsWith(POINT, ["7F7F7F", "C00000"]));
  const page = await pageOf(cardsWith(POINT, ["1F4E79"]));
  const sent = {
    ...{ op: "addElement", kind: "rect", offset: { x: 460, y: 150, cx: 360, cy: 360 } },
    paragraphs: ["Start", "We install"].map((each) => ({ runs: [{ text: each }] })),
  };
  const [card] = likeDeckCards([sent], { cards: deckCards([other, page], 1, [sent]) }, page).values();
  expect(card?.strips).toMatchObject([{ fill: "#1F4E79", offset: { x: 460, y: 150, cx: 360, cy: 60 } }]);
});

const drawn = (offset: object, fields: object = {}) => ({
  ...{ op: "addElement", kind: "rect", offset, ...fields },
  paragraphs: ["Start", "We install"].map((each) => ({ runs: [{ text: each }] })),
});

test("a heading is only beside the text on cards that are as long as the deck's own with such headings", async () => {
  const bars = await pageOf(
    [150, 270, 390].flatMap((y, at) => [
      text(10 + 10 * at, [60, y, 170, 100], "Safety", { px: 24, fill: "B5651D" }).replace(' txBox="1"', ""),
      text(11 + 10 * at, [230, y, 900, 100], "Lock the screen when you leave", { px: 18, fill: "F6EFE6" }),
    ]),
  );
  const stripsAt = (cx: number, cy: number) => {
    const sent = drawn({ x: 60, y: 150, cx, cy });
    return likeDeckCards([sent], { cards: deckCards([bars], 0, [sent]) }, bars).get(sent)?.strips.length ?? 0;
  };
  expect([stripsAt(1000, 110), stripsAt(330, 260)]).toEqual([1, 0]);
});

test.each([
  ["a badge on the corner of a strip", [60, 130, 50, 50], 60],
  ["an icon above the text", [200, 230, 60, 60], 60],
  ["a picture from edge to edge", [60, 210, 360, 100], 60],
])(
  "the text of a new card is below the strip and inside the card, although the deck's cards have %s",
  async (...given) => {
    const [, box, strip] = given;
    const page = await pageOf(
      [0, 1, 2].flatMap((at) => [
        panel(10 + 10 * at, [60 + 400 * at, 150, 360, 400], "F5F5F5"),
        panel(11 + 10 * at, [60 + 400 * at, 150, 360, strip], "1F4E79"),
        panel(12 + 10 * at, [box[0]! + 400 * at, box[1]!, box[2]!, box[3]!], "F2A541", { preset: "ellipse" }),
        text(13 + 10 * at, [80 + 400 * at, 320, 320, 40], "Teachers", { px: 24 }),
        text(14 + 10 * at, [80 + 400 * at, 370, 320, 100], "They lead the class out", { px: 18 }),
      ]),
    );
    const sent = drawn({ x: 60, y: 150, cx: 360, cy: 400 });
    const [card] = likeDeckCards([sent], { cards: deckCards([page], 0) }, page).values();
    const { t } = (card!.op.bodyPr as { insets: { t: number } }).insets;
    expect(t).toBeGreaterThanOrEqual(strip + 10);
    expect(t).toBeLessThanOrEqual(170);
  },
);
