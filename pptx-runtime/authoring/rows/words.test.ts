import { isDeepStrictEqual } from "node:util";
import { expect, test } from "vitest";
import { collectNodeInfos, unionRect } from "../../analysis/index.ts";
import { type Look, text } from "../../analysis/testing/pages.ts";
import { agentOn } from "../../mcp/testing/test-server.ts";
import { type Box, buildDeck } from "../../testing/index.ts";

/** A text that each of three entries has: its box in the entry, and its words in each. */
type EntryText = readonly [box: Box, words: readonly [string, string, string], look?: Look];

const CARD = { fill: "EFF6FF" };
const BUTTON = { fill: "1D4ED8", color: "FFFFFF" };

const prices: EntryText[] = [
  [
    [0, 0, 270, 360],
    ["Basic\n$29\na month\n✓ Mail", "Team\n$59\na month\n✓ Boards", "All\n$99\na month\n✓ Help"],
    CARD,
  ],
  [[60, 300, 150, 36], ["Try it", "Try it", "Try it"], BUTTON],
];
const risks: EntryText[] = [
  [
    [50, 8, 260, 58],
    ["Prices fall", "Parts age", "Permits are late"],
  ],
  [[440, 0, 690, 74], ["Sign for five years", "Ask for a longer warranty", "Apply three months earlier"], CARD],
];
const phases: EntryText[] = [
  [[0, 0, 270, 50], ["Begin", "Grow", "Earn"], BUTTON],
  [
    [0, 70, 270, 150],
    ["Count goods\nTrain staff\nBuy tills", "Open shops\nLink stores\nFind members", "Sell online\nFranchise"],
  ],
  [
    [0, 240, 270, 40],
    ["Costs 120,000", "Costs 300,000", "Costs 200,000"],
  ],
];
const figures: EntryText[] = [
  [[0, 0, 110, 70], ["42", "18", "96"], { px: 48 }],
  [
    [120, 30, 100, 30],
    ["hours", "shops", "points"],
  ],
  [
    [0, 90, 270, 30],
    ["saved in a month", "opened this year", "given by customers"],
  ],
];
const strips: EntryText[] = [
  [[0, 0, 270, 260], ["Decides on money", "Looks after dates", "Trains all users"], { ...CARD, body: 'anchor="ctr"' }],
  [[0, 0, 270, 52], ["Board", "Office", "Team"], BUTTON],
];

/** Sends a fourth entry as a single text. Returns its texts, in the order of `texts`, and the answer. */
async function added(texts: readonly EntryText[], isColumn: boolean, lines: readonly string[]) {
  const boxIn = (entry: number, [x, y, w, h]: Box): Box =>
    isColumn ? [60 + x, 150 + 100 * entry + y, w, h] : [60 + 290 * entry + x, 180 + y, w, h];
  const shapes = [0, 1, 2].flatMap((entry) =>
    texts.map(([box, words, look], at) => text(10 + 10 * entry + at, boxIn(entry, box), words[entry]!, look)),
  );
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [shapes.join("")] }));
  const boxes = texts.map(([[left, top, w, h]]) => ({ x: left, y: top, w, h }));
  const whole = unionRect(boxes)!;
  const [x, y, cx, cy] = boxIn(3, [whole.x, whole.y, whole.w, whole.h]);
  const paragraphs = lines.map((line) => ({ runs: [{ text: line }] }));
  const op = { op: "addElement", target: { slide: "s_1" }, kind: "rect", offset: { x, y, cx, cy }, paragraphs };
  const { json } = await agent.call("apply_ops", { ops: [op] });
  const infos = collectNodeInfos(snapshot().slides[0]!);
  const textAt = (box: Box) => infos.find(({ x, y, w, h }) => isDeepStrictEqual([x, y, w, h], box))?.text;
  return { texts: texts.map(([box]) => textAt(boxIn(3, box))), notices: json.notices.join(" ") };
}

test.each([
  ["the words of its button", prices, ["Own\nask us\na year\n✓ Visits\n✓ Courses", "Call us"]],
  ["no words for its button", prices, ["Own\n$199\na month\n✓ Visits\n✓ Courses"], ["Try it"]],
  ["a text that begins above the label beside it", risks, ["Rates change", "Pay in one currency"]],
  ["fewer points than the others", phases, ["Travel", "Hire people\nRent rooms", "Costs 500,000"]],
  ["a unit beside its figure", figures, ["7", "days", "until it arrives"]],
])("a new entry with %s has each line where the others have theirs", async (_, texts, own, others: string[] = []) => {
  const { notices, ...entry } = await added(texts, texts === risks, own.join("\n").split("\n"));
  expect(entry.texts).toEqual([...own, ...others]);
  expect(notices).not.toContain("Check");
});

test("a heading that lies on its card is read first, and a figure finds its place in any order", async () => {
  expect((await added(strips, false, ["Experts", "Judge all the plans"])).texts).toEqual([
    "Judge all the plans",
    "Experts",
  ]);
  const [figure, , label] = figures;
  expect((await added([figure!, label!], false, ["lost by nobody", "31"])).texts).toEqual(["31", "lost by nobody"]);
});

test("the agent is told where its lines are if the others have fewer", async () => {
  const { texts, notices } = await added(risks, true, ["Rates change", "Pay in one currency", "Ask the bank for help"]);
  expect(texts).toEqual(["Rates change", "Pay in one currency\nAsk the bank for help"]);
  expect(notices).toContain('"Rates change", "Pay in one currency\\nAsk the bank for help"');
});
