/** Rows that aren't simply equal elements side by side: pyramids, branches, stairs, groups, and lists with lines. */
import { expect, test } from "vitest";
import { collectNodeInfos, type NodeInfo } from "../../analysis/index.ts";
import { group, panel, text } from "../../analysis/testing/pages.ts";
import { agentOn } from "../../mcp/testing/test-server.ts";
import { buildDeck } from "../../testing/index.ts";

type Box = readonly [number, number, number, number];

const NAMES = ["Plan", "Try", "Sell", "Check"];
const WORDS = ["Ask ten firms", "Build one part", "Visit the shops", "Count it all"];

/** The page after an agent's ops. */
async function edited(shapes: readonly string[], ops: readonly object[]) {
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [shapes.join("")] }));
  await agent.call("apply_ops", { ops: ops.map((op) => ({ target: { slide: "s_1" }, ...op })) });
  return collectNodeInfos(snapshot().slides[0]!);
}

const added = (kind: string, [x, y, cx, cy]: Box, ...lines: string[]) => ({
  ...{ op: "addElement", kind, offset: { x, y, cx, cy } },
  paragraphs: lines.map((line) => ({ runs: [{ text: line }] })),
});
const gone = (...ids: number[]) => ids.map((id) => ({ op: "deleteElement", target: { slide: "s_1", el: `e_${id}` } }));
const textsIn = (infos: readonly NodeInfo[]) => infos.filter((info) => info.text).map((info) => info.text);
const distances = (values: readonly number[]) => values.slice(1).map((value, at) => value - values[at]!);
const areEven = (values: readonly number[]) => Math.max(...distances(values)) - Math.min(...distances(values)) <= 2;

/** Levels with a remark beside each. */
const pyramid = [0, 1, 2, 3].flatMap((at) => [
  text(10 + at, [340 - 70 * at, 150 + 90 * at, 160 + 140 * at, 80], NAMES[at]!, {
    fill: "1D4ED8",
    preset: "trapezoid",
  }),
  text(20 + at, [800, 175 + 90 * at, 360, 30], WORDS[at]!),
]);

test.each([
  ["another is drawn below them", [added("trapezoid", [130, 510, 580, 80], "Learn", "Ask again")], 5],
  ["one in the middle is deleted", gone(11, 21), 3],
  ["only the words of one are deleted", gone(12, 22), 3],
])("the levels of a pyramid grow evenly after %s", async (_, ops, count) => {
  const levels = (await edited(pyramid, ops)).filter(({ fill }) => fill).toSorted((a, b) => a.y - b.y);
  expect(levels).toHaveLength(count);
  expect(areEven(levels.map(({ w }) => w))).toBe(true);
  expect(areEven(levels.map(({ y }) => y))).toBe(true);
  expect(levels.every(({ x, w }) => Math.abs(x + w / 2 - 420) <= 1)).toBe(true);
});

function line(id: number, box: Box, preset = "line", turn = ""): string {
  return panel(id, [...box], "64748B", { preset })
    .replace(
      /<a:solidFill>.*<\/a:solidFill>/,
      '<a:ln w="12700"><a:solidFill><a:srgbClr val="64748B"/></a:solidFill></a:ln>',
    )
    .replace("<a:xfrm", `<a:xfrm ${turn}`);
}

const manager = text(2, [520, 120, 200, 60], "Manager", { fill: "1E293B" });
const department = (at: number) => text(10 + at, [60 + 400 * at, 280, 320, 80], NAMES[at]!, { fill: "DBEAFE" });
const departments = [
  manager,
  ...[0, 1, 2].map(department),
  line(20, [220, 180, 400, 100], "line", 'flipH="1"'),
  line(21, [620, 180, 0, 100]),
  line(22, [620, 180, 400, 100]),
];

test.each([
  ["added", [added("rect", [1260, 280, 320, 80], "Learn")], 4],
  [
    "added with a line of its own",
    [added("rect", [1260, 280, 320, 80], "Learn"), added("line", [620, 180, 800, 100])],
    4,
  ],
  ["deleted", gone(10), 2],
])("one line leads from the manager to each department after one was %s", async (_, ops, count) => {
  const infos = await edited(departments, ops);
  const boxes = infos.filter(({ fill }) => fill === "#DBEAFE").toSorted((a, b) => a.x - b.x);
  const lines = infos.filter((info) => !info.text);
  expect([boxes.length, lines.length]).toEqual([count, count]);
  const ends = lines.map(({ x, w }) => (Math.abs(x - 620) <= 2 ? x + w : x)).toSorted((a, b) => a - b);
  expect(ends.every((end, at) => Math.abs(end - boxes[at]!.x - boxes[at]!.w / 2) <= 2)).toBe(true);
});

test("a straight line among elbows becomes one as soon as its department isn't below the manager any more", async () => {
  const lines = [
    line(20, [370, 30, 100, 400], "bentConnector3", 'rot="5400000"'),
    line(21, [570, 230, 100, 0], "straightConnector1", 'rot="5400000"'),
    line(22, [770, 30, 100, 400], "bentConnector3", 'rot="16200000" flipH="1"'),
  ].map((xml) =>
    xml
      .replaceAll("p:sp>", "p:cxnSp>")
      .replaceAll("p:nvSpPr>", "p:nvCxnSpPr>")
      .replace("p:cNvSpPr/>", "p:cNvCxnSpPr/>"),
  );
  const infos = await edited([manager, ...[0, 1, 2].map(department), ...lines], gone(10));
  expect(infos.filter((info) => !info.text).map(({ rotation, w }) => [rotation, w])).toEqual([
    [90, 100],
    [90, 100],
  ]);
});

test("a new step of grouped stairs is higher, and its heading keeps its size when one is deleted", async () => {
  const stairs = [0, 1, 2, 3].map((at) => {
    const [x, y] = [60 + 290 * at, 480 - 60 * at];
    const ground = panel(11 + 10 * at, [x, y, 270, 600 - y], "1D4ED8");
    return group(10 + 10 * at, [x, y, 270, 600 - y], ground, text(12 + 10 * at, [x, y, 270, 28], NAMES[at]!));
  });
  const infos = await edited(stairs, gone(10));
  const headings = infos.filter((info) => info.type === "text");
  expect(textsIn(headings)).toEqual(["Try", "Sell", "Check"]);
  expect(headings.map(({ h }) => h)).toEqual([28, 28, 28]);
  const grounds = infos.filter(({ fill }) => fill);
  expect(grounds.map(({ y, h }) => y + h)).toEqual([600, 600, 600]);
  expect(areEven(grounds.map(({ y }) => y))).toBe(true);
});

test("a list whose lines are nearer to the next entry than to their own gets another line", async () => {
  const list = [0, 1, 2].flatMap((at) => [
    text(10 + at, [60, 150 + 120 * at, 600, 30], NAMES[at]!, { px: 24 }),
    panel(20 + at, [60, 255 + 120 * at, 1100, 2], "94A3B8"),
  ]);
  const infos = await edited(list, [added("textbox", [60, 510, 600, 30], "Learn")]);
  const [entries, lines] = [infos.filter(({ text }) => text), infos.filter(({ text }) => !text)];
  expect(lines).toHaveLength(4);
  expect(new Set(entries.map(({ y }, at) => lines[at]!.y - y)).size).toBe(1);
});

/** Steps with their numbers. */
const steps = [0, 1, 2].flatMap((at) => [
  text(10 + 10 * at, [60 + 300 * at, 200, 260, 120], NAMES[at]!, { px: 24, fill: "DBEAFE" }),
  text(11 + 10 * at, [60 + 300 * at, 150, 40, 40], `${at + 1}`, { px: 20 }),
]);

test.each([
  ["on one", 360],
  ["between two", 210],
])("a step that is drawn %s takes this place, and the others move and count on", async (_, x) => {
  const infos = await edited(steps, [added("rect", [x, 200, 260, 120], "Learn")]);
  const inOrder = infos.toSorted((a, b) => a.y - b.y || a.x - b.x);
  expect(textsIn(inOrder)).toEqual(["1", "2", "3", "4", "Plan", "Learn", "Try", "Sell"]);
  expect(areEven(inOrder.slice(4).map((info) => info.x))).toBe(true);
});

test("a row that is a group stays one with its new entry", async () => {
  const infos = await edited(
    [text(2, [60, 40, 800, 60], "Title", { px: 40 }), group(3, [60, 150, 860, 170], ...steps)],
    [added("rect", [960, 200, 260, 120], "Learn")],
  );
  const [whole, another] = infos.filter(({ type }) => type === "group");
  expect(another).toBeUndefined();
  const members = infos.filter(({ groupId }) => groupId === whole?.id);
  expect(textsIn(members).toSorted()).toEqual(["1", "2", "3", "4", "Learn", "Plan", "Sell", "Try"]);
});
