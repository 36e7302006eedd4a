import { expect, test } from "vitest";
import { collectNodeInfos } from "../../analysis/index.ts";
import { panel, text } from "../../analysis/testing/pages.ts";
import { agentOn } from "../../mcp/testing/test-server.ts";
import { type Box, buildDeck } from "../../testing/index.ts";

const added = (line: string, [x, y, cx, cy]: Box, kind = "rect") => ({
  op: "addElement",
  target: { slide: "s_1" },
  kind,
  offset: { x, y, cx, cy },
  paragraphs: line.split("\n").map((each) => ({ runs: [{ text: each }] })),
});

/** The page after some calls of an agent, and what the last of them has answered. */
async function edited(shapes: readonly string[], ...calls: object[][]) {
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [shapes.join("")] }));
  const notices: string[] = [];
  for (const ops of calls) notices.push((await agent.call("apply_ops", { ops })).json.notices?.join(" ") ?? "");
  return { infos: collectNodeInfos(snapshot().slides[0]!), notices: notices.join(" ") };
}

/** Boxes like the cells of a table, with a rating in the last line. */
const CELLS = [
  ["Margin", "28%", "8%", "15%"],
  ["Access", "By licence", "By delivery", "At night"],
  ["Orders", "High", "Low", "Medium"],
  ["Our fit", "★★★★", "★★", "★★★"],
];
const cellAt = (line: number, column: number): Box =>
  column === 0 ? [50, 140 + 95 * line, 180, 88] : [250 * column - 10, 140 + 95 * line, 240, 88];
const cells = CELLS.flatMap((line, at) =>
  line.map((words, column) => text(10 + 10 * at + column, cellAt(at, column), words, { fill: "F0F5F2" })),
);

test.each([
  ["one after the other", (ops: object[]) => ops.map((op) => [op])],
  ["at once", (ops: object[]) => [ops]],
])("a new line of boxes that are sent %s has their words, and not the rating above them", async (_, callsOf) => {
  const own = ["Payment", "60 days", "15 days", "30 days"];
  const ops = own.map((words, column) => added(words, cellAt(4, column)));
  const { infos } = await edited(cells, ...callsOf(ops));
  const texts = infos.map(({ text: words, x, y }) => [words, x, y]);
  const expected = [...CELLS, own].flatMap((line, at) =>
    line.map((words, column) => [words, ...cellAt(at, column).slice(0, 2)]),
  );
  expect(texts).toHaveLength(expected.length);
  expect(texts).toEqual(expect.arrayContaining(expected));
});

test("a new line of boxes for which only the heading was sent has no rating, and the answer names its free places", async () => {
  const { infos, notices } = await edited(cells, [added("Payment", cellAt(4, 0))]);
  expect(infos.filter(({ text: words }) => words.includes("★"))).toHaveLength(3);
  expect(notices).toContain("add its own at 240,520 in 240×88 and at 490,520 in 240×88 and at 740,520 in 240×88");
});

/** Bars whose lengths are those of their figures, on a ground that shows the whole. */
const bars = (figures: readonly string[]) =>
  [92, 76, 58].flatMap((share, at) => {
    const y = 150 + 100 * at;
    return [
      text(10 + 10 * at, [60, y, 140, 40], ["North", "South", "West"][at]!, { px: 20 }),
      panel(11 + 10 * at, [210, y + 8, 800, 24], "E4E8F1"),
      panel(12 + 10 * at, [210, y + 8, 8 * share, 24], "2E9E95"),
      text(13 + 10 * at, [1030, y, 120, 40], figures[at]!, { px: 20 }),
    ];
  });

test.each([
  ["a percentage", ["92%", "76%", "58%"], "East\n70%", 560, false],
  ["no figure", ["92%", "76%", "58%"], "East", 464, true],
  ["words that don't tell its length", ["good", "fair", "poor"], "East\nfair", 464, true],
])("the bar of a new entry with %s fits it, or the agent is told", async (_, figures, words, width, isTold) => {
  const { infos, notices } = await edited(bars(figures), [added(words, [60, 450, 140, 40], "textbox")]);
  const own = infos.filter(({ fill }) => fill === "#2E9E95").sort((a, b) => a.y - b.y);
  expect(own.map(({ x, w }) => [x, Math.round(w)])).toEqual([736, 608, 464, width].map((w) => [210, w]));
  expect(notices.includes("set its width, of at most 800")).toBe(isTold);
});

test.each([
  ["its percentage", added("70%", [1030, 450, 120, 40], "textbox"), 560],
  ["a shorter bar", { ...added("", [210, 458, 240, 24]), fill: "#2E9E95", paragraphs: undefined }, 240],
])("a bar gets the right length when %s is sent after the rest of its entry", async (_, op, width) => {
  const shapes = bars(["92%", "76%", "58%"]);
  const { infos } = await edited(shapes, [added("East", [60, 450, 140, 40], "textbox")], [op]);
  const own = infos.filter(({ fill }) => fill === "#2E9E95").sort((a, b) => a.y - b.y);
  expect(own.map(({ w }) => Math.round(w))).toEqual([736, 608, 464, width]);
});

test.each([
  ["differ in their dots", [4, 2, 3], true],
  ["have equal dots", [3, 3, 3], false],
])("the agent is told of copied dots if the entries %s", async (_, ratings, isTold) => {
  const rated = ratings.flatMap((filled, at) => [
    text(10 + 10 * at, [60 + 300 * at, 200, 260, 200], ["Basic", "Team", "All"][at]!, { fill: "EFF6FF" }),
    ...[0, 1, 2, 3, 4].map((dot) =>
      panel(11 + 10 * at + dot, [80 + 300 * at + 24 * dot, 360, 16, 16], dot < filled ? "1D4ED8" : "CBD5E1"),
    ),
  ]);
  const { notices } = await edited(rated, [added("Own", [960, 200, 260, 200])]);
  expect(notices.includes("Its marks at 980,360 in 112×16 still show")).toBe(isTold);
});

test("a figure joins the figures above two quotes, which stay as they are", async () => {
  const figures = [0, 1, 2, 3].flatMap((at) => [
    text(10 + 10 * at, [70 + 292 * at, 170, 270, 80], ["99%", "15 min", "1,200", "38%"][at]!, { px: 40 }),
    text(11 + 10 * at, [70 + 292 * at, 250, 270, 40], ["online", "to answer", "clients", "saved"][at]!, { px: 18 }),
  ]);
  const quotes = [0, 1].flatMap((at) => [
    panel(60 + 10 * at, [70 + 585 * at, 350, 555, 230], "1E293B"),
    text(61 + 10 * at, [100 + 585 * at, 380, 495, 110], ["It never stopped.", "I can read the bill."][at]!, { px: 20 }),
    text(62 + 10 * at, [100 + 585 * at, 510, 495, 40], ["Ada", "Bo"][at]!, { px: 16 }),
  ]);
  const before = await edited([...figures, ...quotes]);
  const { infos } = await edited(
    [...figures, ...quotes],
    [added("7 years\non the market", [1238, 170, 270, 120], "textbox")],
  );
  const inPlaces = (all: typeof infos, isBelow: boolean) =>
    all.filter(({ y }) => y >= 350 === isBelow).map(({ text: words, x, y, w }) => ({ words, x, y, w }));
  expect(inPlaces(infos, true)).toEqual(inPlaces(before.infos, true));
  const shown = inPlaces(infos, false).sort((a, b) => a.y - b.y || a.x - b.x);
  expect(shown.map(({ words }) => words)).toEqual([
    "99%",
    "15 min",
    "1,200",
    "38%",
    "7 years",
    "online",
    "to answer",
    "clients",
    "saved",
    "on the market",
  ]);
  expect(shown.every(({ x }, at) => at % 5 === 0 || x >= shown[at - 1]!.x + shown[at - 1]!.w)).toBe(true);
});
