/** Rows that aren't simply equal elements side by side: pyramids, branches, stairs, groups, and lists with lines. */
import { expect, test } from "vitest";
import { collectNodeInfos, type NodeInfo } from "../../analysis/index.ts";
import { group, panel, text } from "../../analysis/testing/pages.ts";
import { agentOn } from "../../mcp/testing/test-server.ts";
import { buildDeck } from "../../testing/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { withOpenPlace } from "../pages/additions.ts";

type Box = readonly [number, number, number, number];

const NAMES = ["Plan", "Try", "Sell", "Check"];
const WORDS = ["Ask ten firms", "Build one part", "Visit the shops", "Count it all"];

/** The page after an agent's ops. Without a box, a new element gets the place that the page has for it. */
async function editedPage(shapes: readonly string[], ops: readonly object[]) {
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [shapes.join("")] }));
  const sent = ops.map((op) => ({ op: "", target: { slide: 0 }, ...op }));
  const placed = withOpenPlace(sent, { slides: snapshot().slides, templateOf: () => Object({}) });
  await agent.call("apply_ops", { ops: placed });
  return snapshot().slides[0]!;
}

const edited = async (...[shapes, ops]: Parameters<typeof editedPage>) =>
  collectNodeInfos(await editedPage(shapes, ops));

const added = (kind: string, [x, y, cx, cy]: Box, ...lines: string[]) => ({
  ...{ op: "addElement", kind, offset: { x, y, cx, cy } },
  paragraphs: lines.map((line) => ({ runs: [{ text: line }] })),
});
const open = (kind: string, ...lines: string[]) => ({ ...added(kind, [0, 0, 0, 0], ...lines), offset: undefined });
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

/** The same with a point, and with a line from each level to its remark. */
const ledPyramid = [0, 1, 2, 3].flatMap((at) => [
  text(10 + at, [310 - 80 * at, 130 + 130 * at, 220 + 160 * at, 118], NAMES[at]!, {
    fill: "1D4ED8",
  }).replace('prst="rect"', `prst="${at === 0 ? "triangle" : "trapezoid"}"`),
  line(30 + at, [540 + 80 * at, 190 + 130 * at, 300 - 80 * at, 0]),
  text(20 + at, [850, 170 + 130 * at, 380, 40], WORDS[at]!),
]);

test.each([
  ["a new top", [added("triangle", [310, 130, 220, 118], "Learn", "Ask again")], 5],
  ["one level fewer", gone(12, 22), 3],
])("a pyramid with %s has a single point, and lines from its levels to their remarks", async (_, ops, count) => {
  const page = await editedPage(ledPyramid, ops);
  const presets = page.nodes.filter(isShapeNode).map(({ presetGeometry }) => presetGeometry);
  expect(presets.filter((preset) => preset === "triangle")).toHaveLength(1);
  expect(presets.filter((preset) => preset === "trapezoid")).toHaveLength(count - 1);
  const inOrder = collectNodeInfos(page).toSorted((a, b) => a.y - b.y);
  const levels = inOrder.filter(({ fill }) => fill);
  const lines = inOrder.filter((info) => !info.text);
  expect(lines).toHaveLength(count);
  for (const [at, { x, y, w }] of lines.entries()) {
    const level = levels[at]!;
    expect(Math.abs(x - level.x - level.w - 10)).toBeLessThanOrEqual(1);
    expect(Math.abs(x + w - 840)).toBeLessThanOrEqual(1);
    expect(y > level.y && y < level.y + level.h).toBe(true);
  }
});

/** Numbers in circles, and lines between the entries, down to the foot of the page. */
const agenda = [0, 1, 2, 3].flatMap((at) => [
  text(10 + at, [120, 150 + 120 * at, 64, 64], `0${at + 1}`, { fill: "1D4ED8", preset: "ellipse" }),
  text(20 + at, [210, 158 + 120 * at, 700, 48], NAMES[at]!, { px: 28 }),
  line(30 + at, [210, 234 + 120 * at, 890, 0]),
]);

test.each([
  ["its number", ["05", "Learn"]],
  ["no number", ["Learn"]],
])("an agenda that ends near the foot of the page makes room for an entry with %s and no place", async (_, lines) => {
  const infos = await edited(agenda, [open("textbox", ...lines)]);
  const numbers = infos.filter(({ fill }) => fill).toSorted((a, b) => a.y - b.y);
  expect(textsIn(numbers)).toEqual(["01", "02", "03", "04", "05"]);
  const entry = infos.find(({ text }) => text === "Learn")!;
  expect([entry.x, Math.round(entry.y - numbers[4]!.y)]).toEqual([210, 8]);
  expect(infos.filter((info) => !info.text)).toHaveLength(5);
});

test("a number that is drawn beside a text in other type leaves this and the other entries where they are", async () => {
  const begun = [...agenda, text(40, [210, 638, 700, 48], "Learn", { px: 18 })];
  const placesOf = (infos: readonly NodeInfo[]) => infos.map(({ id, y }) => [id, y]);
  const before = placesOf(await edited(begun, gone(33)));
  const after = await edited(begun, [...gone(33), added("ellipse", [120, 630, 64, 64], "05")]);
  expect(placesOf(after).slice(0, -1)).toEqual(before);
  expect(textsIn(after).filter((words) => words === "05")).toHaveLength(1);
});

test.each([
  ["as wide as the page", 229],
  ["with free room beside it", 160],
])("a new pillar stands between the roof and the base of a house %s", async (_, distance) => {
  const w = 4 * distance - 16;
  const pillar = (at: number) =>
    text(10 + at, [190 + distance * at, 294, distance - 16, 244], NAMES[at]!, { fill: "DBEAFE" });
  const roof = panel(2, [190, 112, w, 110], "1E293B", { preset: "triangle" });
  const house = [roof, ...[0, 1, 2, 3].map(pillar), text(3, [190, 550, w, 44], "Data", { fill: "475569" })];
  const infos = await edited(house, [open("rect", "Learn")]);
  const pillars = infos.filter(({ fill }) => fill === "#DBEAFE").toSorted((a, b) => a.x - b.x);
  expect(textsIn(pillars)).toEqual([...NAMES, "Learn"]);
  expect([pillars[0]!.x, pillars[4]!.x + pillars[4]!.w].map(Math.round)).toEqual([190, 190 + w]);
});

/** What was before and what comes after, with an arrow between the two. */
const comparison = [
  text(2, [50, 120, 520, 52], "Before", { fill: "94A3B8" }),
  text(3, [710, 120, 520, 52], "After", { fill: "0D9488" }),
  ...[0, 1, 2].flatMap((at) => [
    text(10 + at, [50, 190 + 130 * at, 520, 110], NAMES[at]!, { fill: "F1F5F9" }),
    panel(20 + at, [600, 222 + 130 * at, 80, 46], "F59E0B", { preset: "rightArrow" }),
    text(30 + at, [710, 190 + 130 * at, 520, 110], WORDS[at]!, { fill: "CCFBF1" }),
  ]),
];

test.each([
  ["added without a place", [open("rect", "Slow", "Fast")], ["Plan", "Try", "Sell", "Slow"]],
  [
    "drawn in two cells",
    [added("rect", [50, 580, 520, 110], "Slow"), added("rect", [710, 580, 520, 110], "Fast")],
    ["Plan", "Try", "Sell", "Slow"],
  ],
  ["deleted", gone(11, 31), ["Plan", "Sell"]],
])("after a pair of a comparison is %s, each has its two sides and an arrow", async (_, ops, left) => {
  const infos = (await edited(comparison, ops)).toSorted((a, b) => a.y - b.y);
  const [before, arrows, after] = ["#F1F5F9", "#F59E0B", "#CCFBF1"].map((fill) =>
    infos.filter((info) => info.fill === fill),
  ) as [NodeInfo[], NodeInfo[], NodeInfo[]];
  expect(textsIn(before)).toEqual(left);
  expect(after.map(({ y }) => y)).toEqual(before.map(({ y }) => y));
  expect(arrows).toHaveLength(left.length);
  expect(areEven(before.map(({ y }) => y))).toBe(true);
});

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

/** Questions with their answers right below them. */
const questions = [0, 1, 2].flatMap((at) => [
  text(10 + 10 * at, [80, 145 + 168 * at, 1120, 58], `${NAMES[at]}?`, { fill: "F59F00" }),
  text(11 + 10 * at, [80, 203 + 168 * at, 1120, 82], WORDS[at]!, { fill: "FFF3E0" }),
]);
/** Numbers with a heading and a text, and a line below each. */
const numbered = [0, 1, 2].flatMap((at) => [
  text(10 + 10 * at, [58, 158 + 158 * at, 125, 96], `0${at + 1}`, { px: 48 }),
  text(11 + 10 * at, [192, 163 + 158 * at, 960, 48], NAMES[at]!, { px: 27 }),
  text(12 + 10 * at, [192, 216 + 158 * at, 960, 48], WORDS[at]!, { px: 20 }),
  line(13 + 10 * at, [58, 288 + 158 * at, 1162, 0]),
]);
const placing = (id: number, [x, y, cx, cy]: Box) => ({
  ...{ op: "setTransform", target: { slide: "s_1", el: `e_${id}` }, box: { x, y, cx, cy } },
});

test("questions and answers become smaller together when there is no room for another pair", async () => {
  const pair = [added("rect", [80, 649, 1120, 58], "Learn?"), added("rect", [80, 707, 1120, 82], "Ask again")];
  const infos = (await edited(questions, pair)).toSorted((a, b) => a.y - b.y);
  expect(textsIn(infos)).toEqual(
    [0, 1, 2].flatMap((at) => [`${NAMES[at]}?`, WORDS[at]!]).concat("Learn?", "Ask again"),
  );
  for (const [at, info] of infos.slice(1).entries()) expect(info.y).toBeGreaterThan(infos[at]!.y + infos[at]!.h - 1);
});

test("the lines of a numbered list stay between its entries when there is no room for another one", async () => {
  const entry = [
    added("textbox", [58, 632, 125, 96], "04"),
    added("textbox", [192, 637, 960, 48], "Learn"),
    added("textbox", [192, 690, 960, 48], "Ask again"),
    added("line", [58, 762, 1162, 0]),
  ];
  const infos = await edited(numbered, entry);
  const lines = infos.filter((info) => !info.text).map(({ y }) => y);
  const headings = ["Plan", "Try", "Sell", "Learn"].map((name) => infos.find((info) => info.text === name)!);
  expect(lines).toHaveLength(4);
  expect(areEven(lines)).toBe(true);
  for (const [at, { y }] of headings.slice(1).entries()) expect(y - lines[at]!).toBeGreaterThan(10);
});

test.each([
  [
    "questions and answers",
    questions,
    [0, 1, 2, 3].flatMap((at): Box[] => [
      [80, 140 + 130 * at, 1120, 48],
      [80, 188 + 130 * at, 1120, 66],
    ]),
    ["rect", "rect"],
  ],
  [
    "a numbered list",
    numbered,
    [0, 1, 2, 3].flatMap((at): Box[] => [
      [58, 150 + 124 * at, 125, 96],
      [192, 155 + 124 * at, 960, 48],
      [192, 200 + 124 * at, 960, 39],
      [58, 262 + 124 * at, 1162, 0],
    ]),
    ["textbox", "textbox", "textbox", "line"],
  ],
])("%s stay where an agent has put all of them", async (_, shapes, boxes, kinds) => {
  const count = kinds.length;
  const moves = boxes.slice(0, -count).map((box, at) => placing(10 + 10 * Math.floor(at / count) + (at % count), box));
  const words = ["04", "Learn", "Ask again"].slice(-kinds.filter((kind) => kind !== "line").length);
  const additions = boxes.slice(-count).map((box, at) => added(kinds[at]!, box, ...(words[at] ? [words[at]] : [])));
  const infos = await edited(shapes, [...moves, ...additions]);
  const placesOf = (all: readonly (readonly number[])[]) => all.map((box) => box.map(Math.round).join()).toSorted();
  expect(placesOf(infos.map(({ x, y, w, h }) => [x, y, w, h]))).toEqual(placesOf(boxes));
});

test("the line from which departments hang ends at the outer ones after one is deleted", async () => {
  const hanging = [0, 1, 2, 3].flatMap((at) => [
    text(10 + at, [77 + 293 * at, 307, 250, 86], NAMES[at]!, { fill: "DBEAFE" }),
    line(20 + at, [202 + 293 * at, 259, 0, 48]),
  ]);
  const infos = await edited([manager, ...hanging, line(30, [202, 259, 879, 0])], gone(12, 22));
  const [bar, ...others] = infos.filter((info) => !info.text).toSorted((a, b) => b.w - a.w);
  const ends = others.map(({ x }) => x);
  expect([bar!.x, bar!.x + bar!.w].map(Math.round)).toEqual([Math.min(...ends), Math.max(...ends)].map(Math.round));
});
