/** What lies in line with an entry belongs to it, although the entries differ in it: bars, ticks, dots, and figures. */
import { expect, test } from "vitest";
import { collectNodeInfos, type NodeInfo } from "../../analysis/index.ts";
import { panel, text } from "../../analysis/testing/pages.ts";
import { agentOn } from "../../mcp/testing/test-server.ts";
import { buildDeck } from "../../testing/index.ts";

type Box = readonly [number, number, number, number];

const NAMES = ["Plan", "Build", "Ship", "Train", "Check"];

/** The page before and after an agent's ops, which delete elements, and what it was told. */
async function without(shapes: readonly string[], idsOf: (before: readonly NodeInfo[]) => readonly string[]) {
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [shapes.join("")] }));
  const before = collectNodeInfos(snapshot().slides[0]!);
  const ops = idsOf(before).map((el) => ({ op: "deleteElement", target: { slide: "s_1", el } }));
  const { json } = await agent.call("apply_ops", { ops });
  return { before, infos: collectNodeInfos(snapshot().slides[0]!), notices: [json.notices ?? []].flat().join(" ") };
}

const label = (at: number, box: Box) => text(10 + 10 * at, [...box], NAMES[at]!, { px: 20 });
const bar = (id: number, box: Box, color = "1D4ED8") => panel(id, [...box], color);

/** Begin and length of each task, in months. */
const MONTHS = [
  [0, 2],
  [1, 3],
  [2, 3],
  [5, 1],
  [6, 2],
] as const;
const schedule = MONTHS.flatMap(([from, length], at) => [
  label(at, [60, 190 + 80 * at, 200, 40]),
  bar(11 + 10 * at, [300 + 100 * from, 180 + 80 * at, 100 * length, 28]),
  bar(12 + 10 * at, [300 + 100 * from, 212 + 80 * at, 100 * length + 30, 28], "E4572E"),
]);
/** The months above them, each with a line downwards. */
const months = [0, 1, 2, 3, 4, 5, 6, 7].flatMap((at) => [
  text(100 + at, [300 + 100 * at, 130, 100, 30], `M${at}`),
  bar(110 + at, [300 + 100 * at, 170, 2, 420], "CBD5E1"),
]);
const matrix = NAMES.flatMap((_, at) => [
  label(at, [60, 190 + 80 * at, 200, 40]),
  ...[0, 1, 2].flatMap((column) =>
    (at + column) % 2 === 0 ? text(11 + 10 * at + column, [400 + 250 * column, 190 + 80 * at, 60, 40], "✓") : [],
  ),
]);
/** One bar or milestone for each task, of different sizes. */
const plan = [40, 12, 24, 40, 16].flatMap((height, at) => [
  label(at, [60, 190 + 80 * at, 200, 40]),
  panel(11 + 10 * at, [300 + 150 * at, 210 + 80 * at - height / 2, at === 2 ? 24 : 60 + 40 * at, height], "1D4ED8", {
    preset: at === 2 ? "diamond" : "rect",
  }),
]);
const scale = [0.3, 0.9, 0.5, 0.1, 0.7].flatMap((share, at) => [
  label(at, [60, 190 + 80 * at, 200, 40]),
  bar(11 + 10 * at, [300, 208 + 80 * at, 800, 4], "CBD5E1"),
  panel(12 + 10 * at, [290 + 800 * share, 200 + 80 * at, 20, 20], "1D4ED8", { preset: "ellipse" }),
]);
const columns = [120, 260, 90, 310, 200].flatMap((height, at) => [
  label(at, [80 + 220 * at, 560, 200, 40]),
  bar(11 + 10 * at, [140 + 220 * at, 550 - height, 80, height]),
  text(12 + 10 * at, [130 + 220 * at, 510 - height, 100, 36], `${height}`),
]);
const bars = [120, 560, 290, 710, 400].flatMap((length, at) => [
  label(at, [60, 190 + 80 * at, 200, 40]),
  bar(11 + 10 * at, [300, 192 + 80 * at, length, 36]),
  text(12 + 10 * at, [310 + length, 190 + 80 * at, 90, 40], `${length}`),
]);

/** How much of each task is done. The first bar covers its ground, and names and figures could be cells of one grid. */
const progressOf = (at: number, share: number): [name: Box, ground: Box, bar: Box, figure: Box] => [
  [225, 105 + 66 * at, 112, 30],
  [345, 111 + 66 * at, 495, 18],
  [345, 111 + 66 * at, 495 * share, 18],
  [851, 105 + 66 * at, 68, 30],
];
const progress = [1, 0.72, 0.55, 0.4, 0.64].flatMap((share, at) => {
  const [name, ground, done, figure] = progressOf(at, share);
  return [
    text(10 + 10 * at, [...name], NAMES[at]!, { px: 16 }),
    bar(11 + 10 * at, ground, "E3E6EC"),
    bar(12 + 10 * at, done, "EF8354"),
    text(13 + 10 * at, [...figure], `${Math.round(100 * share)}%`, { px: 16 }),
  ];
});
/** The chapters of the deck, beside some of its rows. */
const menu = NAMES.map((name, at) => text(90 + at, [23, 105 + 42 * at, 158, 30], name, { px: 14 }));

/** Where everything in an entry lies from its label, and how large it is. */
function entryOf(infos: readonly NodeInfo[], at: number, isColumn: boolean) {
  const own = [10, 11, 12, 13].flatMap((id) => infos.find((info) => info.id === `e_${id + 10 * at}`) ?? []);
  const [first] = own;
  return own.map(({ x, y, w, h }) =>
    (isColumn ? [x, y - first!.y, w, h] : [x + w / 2 - first!.x - first!.w / 2, y, h]).map(Math.round),
  );
}

test.each([
  ["the bars of a schedule", schedule, true],
  ["the milestones and bars of a plan", plan, true],
  ["the ticks of a matrix", matrix, true],
  ["the dots on scales", scale, true],
  ["the bars of a drawn chart", bars, true],
  ["the bars and figures of a progress list beside a menu", [...progress, ...menu], true],
  ["the columns of a drawn chart", columns, false],
])("%s move with their labels when an entry is deleted", async (_, shapes, isColumn) => {
  const { before, infos } = await without(shapes, (all) => all.map(({ id }) => id).filter((id) => /^e_2\d$/.test(id)));
  const labelAt = (at: number) => infos.find(({ id }) => id === `e_${10 + 10 * at}`)!;
  const kept = [0, 2, 3, 4];
  expect(kept.map((at) => entryOf(infos, at, isColumn))).toEqual(kept.map((at) => entryOf(before, at, isColumn)));
  const places = kept.map((at) => (isColumn ? labelAt(at).y : labelAt(at).x));
  expect(new Set(places.slice(1).map((place, at) => Math.round(place - places[at]!))).size).toBe(1);
});

test("a task that an agent draws below a progress list keeps its own bar, and the others keep theirs", async () => {
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [progress.join("")] }));
  const boxesOf = () => collectNodeInfos(snapshot().slides[0]!).map(({ x, y, w, h }) => [x, y, w, h].map(Math.round));
  const before = boxesOf();
  const drawn = progressOf(5, 0.2);
  const looks = [
    { kind: "textbox", paragraphs: [{ runs: [{ text: "Plant", fontSize: 16 }] }] },
    { kind: "rect", fill: "#E3E6EC" },
    { kind: "rect", fill: "#EF8354" },
    { kind: "textbox", paragraphs: [{ runs: [{ text: "20%", fontSize: 16 }] }] },
  ];
  const ops = drawn.map(([x, y, cx, cy], at) => ({
    ...{ op: "addElement", target: { slide: "s_1" }, offset: { x, y, cx, cy } },
    ...looks[at],
  }));
  await agent.call("apply_ops", { ops });
  expect(boxesOf()).toEqual([...before, ...drawn]);
});

const steps = [0, 1, 2, 3].map((at) =>
  text(10 + 10 * at, [60 + 290 * at, 200, 260, 120], NAMES[at]!, { fill: "DBEAFE" }),
);

test.each([
  ["only the label of a task goes", schedule, ["e_20"]],
  ["a month goes", [...months, ...schedule], ["e_105", "e_115"]],
  ["a bar leads from one task to the next", [...schedule, bar(90, [620, 240, 4, 60])], ["e_20", "e_21", "e_22"]],
  ["a panel is behind two of the steps", [bar(90, [50, 190, 570, 140], "F1F5F9"), ...steps], ["e_40"]],
])("nothing else moves when %s", async (_, shapes, ids) => {
  const { before, infos, notices } = await without(shapes, () => ids);
  const boxesOf = (all: readonly NodeInfo[]) => new Map(all.map(({ id, x, y, w, h }) => [id, [x, y, w, h]]));
  for (const [id, box] of boxesOf(infos)) expect([id, box]).toEqual([id, boxesOf(before).get(id)]);
  expect(infos).toHaveLength(before.length - ids.length);
  expect(notices).toContain("stayed where they were");
});

test("bars that look like links between the tasks stay when the last task goes", async () => {
  const tasks = [
    [388, 262, 321],
    [507, 357, 440],
    [769, 95, 202],
  ].flatMap(([x = 0, planned = 0, needed = 0], at) => [
    label(at, [58, 197 + 85 * at, 202, 38]),
    bar(11 + 10 * at, [x, 188 + 85 * at, planned, 29]),
    bar(12 + 10 * at, [x, 221 + 85 * at, needed, 29], "E4572E"),
  ]);
  const { before, infos } = await without([...months, ...tasks], () => ["e_30", "e_31", "e_32"]);
  const placesOf = (all: readonly NodeInfo[]) => all.map(({ id, x, y, w, h }) => [id, ...[x, y, w, h].map(Math.round)]);
  expect(placesOf(infos)).toEqual(placesOf(before.filter(({ id }) => !/^e_3\d$/.test(id))));
});
