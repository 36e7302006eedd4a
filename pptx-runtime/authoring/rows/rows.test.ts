import { expect, test } from "vitest";
import { collectNodeInfos } from "../../analysis/index.ts";
import { group, inEmu, panel, text } from "../../analysis/testing/pages.ts";
import { agentOn } from "../../mcp/testing/test-server.ts";
import { buildDeck, shapeXml, solidFillXml } from "../../testing/index.ts";

type Shapes = (at: number) => string[];

/** Steps with a number in a circle, and lines between them. */
const steps: Shapes = (at) => [
  text(10 + 10 * at, [170 + 300 * at, 200, 60, 60], `${at + 1}`, { fill: "1D4ED8", preset: "ellipse" }),
  text(11 + 10 * at, [80 + 300 * at, 280, 240, 30], ["Plan", "Try", "Sell", "Check"][at]!, { px: 24 }),
  text(12 + 10 * at, [80 + 300 * at, 320, 240, 60], "What we do then", { px: 18 }),
  ...(at < 3 ? [panel(13 + 10 * at, [330 + 300 * at, 228, 40, 4], "93C5FD")] : []),
];

/** Grouped cards with a round icon. */
const cards: Shapes = (at) => [
  group(
    10 + 10 * at,
    [60 + 400 * at, 180, 360, 300],
    panel(11 + 10 * at, [60 + 400 * at, 180, 360, 300], "F0FDF4"),
    panel(12 + 10 * at, [200 + 400 * at, 200, 80, 80], "15803D", { preset: "ellipse" }),
    text(13 + 10 * at, [80 + 400 * at, 300, 320, 30], ["Fast", "Cheap", "Clear"][at]!, { px: 24 }),
  ),
];

/** The page after one or more calls of an agent. */
async function edited(shapes: Shapes, count: number, ...calls: object[][]) {
  return editedOn([], shapes, count, ...calls);
}

/** The same on a page of a template with `layoutShapes`. */
async function editedOn(layoutShapes: readonly string[], shapes: Shapes, count: number, ...calls: object[][]) {
  const all = Array.from({ length: count }, (_, at) => shapes(at)).flat();
  const layouts = layoutShapes.length > 0 ? { layouts: [{ shapes: layoutShapes.join("") }] } : {};
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [all.join("")], ...layouts }));
  for (const ops of calls)
    await agent.call("apply_ops", { ops: ops.map((op) => ({ target: { slide: "s_1" }, ...op })) });
  return collectNodeInfos(snapshot().slides[0]!);
}

const textsIn = (infos: Awaited<ReturnType<typeof edited>>) =>
  infos
    .filter((info) => info.text)
    .sort((a, b) => a.y - b.y || a.x - b.x)
    .map((info) => info.text);

const words = (...lines: string[]) => lines.map((line) => ({ runs: [{ text: line }] }));

test("what belongs to a deleted step goes with it, and the others are counted and spaced anew", async () => {
  const target = (el: string) => ({ op: "deleteElement", target: { slide: "s_1", el } });
  const infos = await edited(steps, 4, [target("e_21"), target("e_22")]);
  expect(textsIn(infos).slice(0, 6)).toEqual(["1", "2", "3", "Plan", "Sell", "Check"]);
  const [one, two, three] = infos.filter(({ text }) => /^\d$/.test(text)).map(({ x }) => x);
  expect(Math.abs(three! - two! - (two! - one!))).toBeLessThanOrEqual(1);
  expect(infos.filter(({ h }) => h === 4)).toHaveLength(2);
});

test.each([
  [
    "count on",
    ["1  调研诊断", "2  制度修订", "3  培训试点", "4  全面推广"],
    ["1  调研诊断", "2  培训试点", "3  全面推广"],
  ],
  ["count on", ["01 Plan", "02 Try", "03 Sell", "04 Check"], ["01 Plan", "02 Sell", "03 Check"]],
  [
    "name quarters",
    ["1. Quartal", "2. Quartal", "3. Quartal", "4. Quartal"],
    ["1. Quartal", "3. Quartal", "4. Quartal"],
  ],
  ["name times", ["1 week", "2 months", "3 quarters", "4 years"], ["1 week", "3 quarters", "4 years"]],
])("after a step is deleted, headings that %s are right (%#)", async (_, before, after) => {
  const headed: Shapes = (at) => [
    text(10 + 10 * at, [60 + 300 * at, 200, 260, 40], before[at]!, { px: 24, fill: "DBEAFE" }),
    text(11 + 10 * at, [60 + 300 * at, 260, 260, 100], "What we do then", { px: 18 }),
  ];
  const deleted = ["e_20", "e_21"].map((el) => ({ op: "deleteElement", target: { slide: "s_1", el } }));
  expect(textsIn(await edited(headed, 4, deleted)).slice(0, 3)).toEqual(after);
});

test("a new card in a full row of groups has their icon, and none of the icons is squashed", async () => {
  const offset = { x: 1260, y: 180, cx: 360, cy: 300 };
  const infos = await edited(cards, 3, [{ op: "addElement", kind: "rect", offset, paragraphs: words("Green") }]);
  expect(textsIn(infos)).toEqual(["Fast", "Cheap", "Clear", "Green"]);
  expect(infos.filter(({ fill }) => fill === "#15803D").map(({ w, h }) => [w, h])).toEqual(Array(4).fill([80, 80]));
  expect(Math.max(...infos.map(({ x, w }) => x + w))).toBeLessThanOrEqual(1280);
});

/** Leaves by turns above and below each other, each with an icon and a date. */
const leaves: Shapes = (at) => [
  panel(10 + 10 * at, [100 + 280 * at, at % 2 ? 200 : 340, 120, 120], "65A30D"),
  panel(11 + 10 * at, [140 + 280 * at, at % 2 ? 238 : 380, 36 + 4 * at, 40], "FFFFFF"),
  text(12 + 10 * at, [80 + 280 * at, at % 2 ? 330 : 470, 180, 30], ["May", "June", "July", "August"][at]!, { px: 20 }),
];

test("the entries of a row that alternates go on by turns after one is added or deleted", async () => {
  const offset = { x: 80 + 4 * 280, y: 470, cx: 180, cy: 30 };
  const isIconOnLeaf = (infos: Awaited<ReturnType<typeof edited>>) => {
    const middles = (fill: string) =>
      infos.filter((info) => info.fill === fill).map(({ x, y, w, h }) => [x + w / 2, y + h / 2] as const);
    const icons = middles("#FFFFFF");
    return middles("#65A30D").every(([x, y]) => icons.some((icon) => Math.hypot(icon[0] - x, icon[1] - y) < 12));
  };
  const levelsOf = (infos: Awaited<ReturnType<typeof edited>>) =>
    infos
      .filter(({ fill }) => fill === "#65A30D")
      .sort((a, b) => a.x - b.x)
      .map(({ y }) => y);
  const more = await edited(leaves, 4, [{ op: "addElement", kind: "textbox", offset, paragraphs: words("September") }]);
  expect([levelsOf(more), isIconOnLeaf(more)]).toEqual([[340, 200, 340, 200, 340], true]);
  const target = { slide: "s_1", el: "e_22" };
  const fewer = await edited(leaves, 4, [{ op: "deleteElement", target }]);
  expect([levelsOf(fewer), isIconOnLeaf(fewer)]).toEqual([[340, 200, 340], true]);
});

/** A grid of cards, three in a line, with an icon above each text. */
const grid: Shapes = (at) => {
  const [x, y] = [60 + 400 * (at % 3), 160 + 240 * Math.floor(at / 3)];
  return [
    text(10 + 10 * at, [x, y, 360, 200], `Town ${"ABCDEF"[at]}`, { fill: "EFF6FF" }),
    panel(11 + 10 * at, [x + 20, y + 20, 40, 40], "2563EB"),
  ];
};

test("cards of a grid move up in the order in which they are read, with what lies on them", async () => {
  const infos = await edited(grid, 6, [{ op: "deleteElement", target: { slide: "s_1", el: "e_20" } }]);
  expect(textsIn(infos)).toEqual(["Town A", "Town C", "Town D", "Town E", "Town F"]);
  const cards = infos.filter(({ text }) => text);
  const icons = infos.filter(({ fill }) => fill === "#2563EB");
  expect(icons.map(({ x, y }) => [x - 20, y - 20])).toEqual(cards.map(({ x, y }) => [x, y]));
});

/** A grid of two by two cards with a round icon at the left of their texts. */
const iconCards: Shapes = (at) => {
  const [x, y] = [60 + 590 * (at % 2), 160 + 240 * Math.floor(at / 2)];
  return [
    panel(10 + 10 * at, [x, y, 570, 220], "EFF6FF"),
    panel(11 + 10 * at, [x + 24, y + 30, 80, 80], "2563EB", { preset: "ellipse" }),
    panel(14 + 10 * at, [x + 44, y + 50, 40, 40], "FFFFFF"),
    text(12 + 10 * at, [x + 124, y + 30, 420, 40], `Town ${"ABCD"[at]}`, { px: 24 }),
    text(13 + 10 * at, [x + 124, y + 120, 420, 80], "What it needs", { px: 18 }),
  ];
};

test("texts keep their distance to the icon beside them when cards become narrower", async () => {
  const infos = await edited(iconCards, 4, [added("rect", [60, 640, 570, 220], ["Town E", "What it needs"])]);
  const icons = infos.filter(({ fill }) => fill === "#2563EB");
  expect(icons.map(({ w }) => w)).toEqual(Array(5).fill(80));
  for (const { x, y } of icons) {
    const beside = infos.filter(
      (info) => info.text && info.x > x && info.x < x + 200 && info.y >= y && info.y < y + 100,
    );
    expect(beside.map((info) => Math.round(info.x - x))).toEqual([100, 100]);
  }
  const symbols = infos.filter(({ fill }) => fill === "#FFFFFF");
  expect(symbols.map(({ x }, at) => Math.round(x - icons[at]!.x))).toEqual(Array(5).fill(20));
  const cards = infos.filter(({ fill }) => fill === "#EFF6FF");
  expect(cards[0]!.w).toBeLessThan(400);
});

/** Columns that rise by 60 px, with a year at the top of each. */
const stairs: Shapes = (at) => [
  panel(10 + 10 * at, [100 + 250 * at, 500 - 60 * at, 230, 80 + 60 * at], "A7F3D0"),
  text(11 + 10 * at, [110 + 250 * at, 510 - 60 * at, 200, 30], `${2023 + at}`, { px: 20 }),
];

test("steps go on rising after one is added or deleted", async () => {
  const offset = { x: 1110, y: 270, cx: 200, cy: 30 };
  const more = await edited(stairs, 4, [{ op: "addElement", kind: "textbox", offset, paragraphs: words("2027") }]);
  const fewer = await edited(stairs, 4, [
    { op: "deleteElement", target: { slide: "s_1", el: "e_20" } },
    { op: "deleteElement", target: { slide: "s_1", el: "e_21" } },
  ]);
  const topsOf = (infos: typeof more) => infos.filter(({ fill }) => fill).map(({ y, h }) => [y, y + h]);
  const expected = [500, 440, 380, 320, 260].map((top) => [top, 580]);
  expect([topsOf(more), topsOf(fewer)]).toEqual([expected, expected.slice(0, 3)]);
});

test("long words stay whole in a row that becomes full", async () => {
  const names = ["Anfragebearbeitung heute", "Angebotserstellung", "Auftragsbestätigung", "Rechnungsstellung"];
  const boxes: Shapes = (at) => [text(10 + at, [60 + 295 * at, 200, 275, 100], names[at]!, { px: 24, fill: "DBEAFE" })];
  const added = [4, 5].map((at) => ({
    ...{ op: "addElement", kind: "rect", offset: { x: 60 + 295 * at, y: 200, cx: 275, cy: 100 } },
    paragraphs: words("Zahlungseingang"),
  }));
  const infos = await edited(boxes, 4, added);
  expect(infos).toHaveLength(6);
  const sizes = new Set(infos.map(({ fontSizePx }) => fontSizePx));
  expect(sizes.size).toBe(1);
  expect([...sizes][0]).toBeLessThan(20);
  expect([...sizes][0]).toBeGreaterThan(14);
});

test.each([
  ["keep their size where there is room for more lines", 200, 20],
  ["become smaller where there is none", 30, 17],
])("the texts of narrower cards %s", async (_, h, px) => {
  const lists: Shapes = (at) => [
    panel(10 + 10 * at, [60 + 295 * at, 200, 275, 300], "DBEAFE"),
    text(11 + 10 * at, [70 + 295 * at, 220, 255, h], "Ask all customers again", { px: 20 }),
  ];
  const infos = await edited(lists, 4, [added("rect", [1240, 200, 275, 300], ["Ask all customers again"])]);
  const texts = infos.filter(({ text }) => text);
  expect(texts).toHaveLength(5);
  for (const { fontSizePx } of texts) expect(Math.abs(fontSizePx! - px)).toBeLessThan(2);
});

test("numbers keep their size in circles that keep theirs", async () => {
  const circles: Shapes = (at) => [
    text(10 + 10 * at, [100 + 240 * at, 200, 44, 44], `${at + 1}`, { px: 48, fill: "1D4ED8", preset: "ellipse" }),
    text(11 + 10 * at, [40 + 240 * at, 260, 164, 40], ["Plan", "Try", "Sell", "Check"][at]!, { px: 20 }),
  ];
  const infos = await edited(circles, 4, [added("textbox", [1000, 260, 164, 40], ["Learn"])]);
  const numbers = infos.filter(({ fill }) => fill === "#1D4ED8");
  expect(numbers.map(({ fontSizePx }) => fontSizePx)).toEqual(Array(5).fill(48));
});

test("the others stay when a table takes the place of a card", async () => {
  const infos = await edited(grid, 3, [
    { op: "deleteElement", target: { slide: "s_1", el: "e_20" } },
    { op: "deleteElement", target: { slide: "s_1", el: "e_21" } },
    { op: "addTable", rows: 2, cols: 2, offset: { x: 470, y: 170, cx: 340, cy: 100 } },
  ]);
  const left = infos.filter(({ text }) => /Town [AC]/.test(text));
  expect(left.map(({ x, w }) => [x, w])).toEqual([
    [60, 360],
    [860, 360],
  ]);
});

test.each([
  ["4. Check", "Check"],
  ["04 Check", "Check"],
  ["Step 4: Check", "Check"],
  ["第4步 检查", "检查"],
  ["4 days for all", "4 days for all"],
  ["4.5 million", "4.5 million"],
])("a new step that is sent as %o doesn't have its number twice", async (sent, shown) => {
  const offset = { x: 80 + 3 * 300, y: 280, cx: 240, cy: 30 };
  const infos = await edited(steps, 3, [
    { op: "addElement", kind: "textbox", offset, paragraphs: words(sent, "What we do then") },
  ]);
  expect(infos.filter(({ text }) => ["4", shown].includes(text))).toHaveLength(2);
});

const added = (kind: string, [x, y, cx, cy]: number[], lines: string[], fields: object = {}) => ({
  ...{ op: "addElement", kind, offset: { x, y, cx, cy }, paragraphs: lines.length > 0 ? words(...lines) : undefined },
  ...fields,
});

/** Bars with a label at the left. */
const bars: Shapes = (at) => [
  text(10 + 10 * at, [60, 120 + 110 * at, 200, 90], `Part ${at + 1}`, { px: 24, fill: "1D4ED8", color: "FFFFFF" }),
  panel(11 + 10 * at, [260, 120 + 110 * at, 900, 90], "EFF6FF"),
  text(12 + 10 * at, [280, 130 + 110 * at, 860, 70], ["How it begins", "What it needs", "Who helps"][at]!, { px: 18 }),
];

test("an entry whose parts are sent one after the other has each of them once", async () => {
  const infos = await edited(
    bars,
    3,
    [added("rect", [60, 450, 200, 90], ["Part 4"])],
    [added("rect", [260, 455, 900, 85], ["How it ends"])],
    [added("rect", [260, 450, 900, 90], [], { fill: "#EFF6FF" }), added("textbox", [60, 450, 200, 90], ["Part 4"])],
  );
  const own = infos.filter(({ y }) => y >= 440);
  expect(own.map(({ text, x, fontSizePx }) => [text, x, fontSizePx])).toEqual([
    ["Part 4", 60, 24],
    ["", 260, undefined],
    ["How it ends", 280, 18],
  ]);
});

/** The dates of a timeline, whose line has room for one more. */
const dates: Shapes = (at) => [
  ...(at === 0 ? [panel(5, [110, 218, 1060, 4], "93C5FD")] : []),
  panel(10 + 10 * at, [130 + 250 * at, 200, 40, 40], "1D4ED8", { preset: "ellipse" }),
  text(11 + 10 * at, [50 + 250 * at, 260, 200, 30], ["May", "June", "July", "August"][at]!, { px: 20 }),
];

test("a timeline's line that reaches a new date keeps its length", async () => {
  const infos = await edited(dates, 4, [added("textbox", [1050, 260, 200, 30], ["September"])]);
  expect(infos.filter(({ fill }) => fill === "#1D4ED8")).toHaveLength(5);
  const line = infos.find(({ h }) => h === 4)!;
  expect(line.x + line.w).toBeCloseTo(1170, -1);
});

/** Cards that have each a colour for their band and their figure. */
const figures: Shapes = (at) => {
  const color = ["1D4ED8", "C2410C", "15803D", "7E22CE"][at]!;
  return [
    panel(10 + 10 * at, [60 + 295 * at, 200, 275, 300], "F8FAFC"),
    panel(11 + 10 * at, [60 + 295 * at, 200, 275, 10], color),
    text(12 + 10 * at, [80 + 295 * at, 230, 235, 60], `${81 + at}%`, { px: 40, color }),
    text(13 + 10 * at, [80 + 295 * at, 320, 235, 60], "Done", { px: 20, color: "111827" }),
  ];
};

test.each([
  ["#B91C1C", "#B91C1C", "#B91C1C"],
  ["#FEF3C7", undefined, "#7E22CE"],
  ["#FBBF24", "#FBBF24", "#FBBF24"],
])(
  "the figure of a new card with a band in %s has that colour if it can be read or was sent",
  async (fill, color, expected) => {
    const run = { text: "88%", ...(color && { color }) };
    const infos = await edited(figures, 4, [
      added("rect", [1240, 200, 275, 300], [], { fill: "#F8FAFC" }),
      added("rect", [1240, 200, 275, 10], [], { fill }),
      added("textbox", [1260, 230, 235, 60], [], { paragraphs: [{ runs: [run] }] }),
      added("textbox", [1260, 320, 235, 60], ["New"]),
    ]);
    const colorOf = (words: string) => infos.find(({ text }) => text === words)?.textColor;
    expect([infos.filter((info) => info.fill === fill).length, colorOf("88%"), colorOf("New")]).toEqual([
      1,
      expected,
      "#111827",
    ]);
  },
);

const arrows: Shapes = (at) => [
  text(10 + at, [60 + 190 * at + (at > 2 ? 190 : 0), 200, 180, 80], "ABCDE"[at]!, {
    fill: at % 2 ? "15803D" : "1D4ED8",
    color: "FFFFFF",
  }),
];

test.each([
  ["the colour whose turn it is", {}, ["#1D4ED8", "#15803D", "#1D4ED8", "#15803D", "#1D4ED8"]],
  ["its own colour", { fill: "#FDE68A" }, ["#1D4ED8", "#15803D", "#1D4ED8", "#FDE68A", "#1D4ED8"]],
])("a step in a free place has %s, and the next ones go on by turns", async (_, fields, fills) => {
  const infos = await edited(arrows, 4, [added("rect", [630, 200, 180, 80], ["New"], fields)]);
  const row = infos.toSorted((a, b) => a.x - b.x);
  expect(row.map(({ text }) => text)).toEqual(["A", "B", "C", "New", "D"]);
  expect(row.map(({ fill }) => fill)).toEqual(fills);
  expect(row[3]!.textColor).toBe("fill" in fields ? "#000000" : "#FFFFFF");
});

test.each([
  ["#EF8354", "#FFFFFF", "#FFFFFF"],
  ["#EF8354", undefined, "#000000"],
  ["#FDE68A", "#FFFFFF", "#000000"],
])("letters on a new step in %s that were sent in %s are %s", async (fill, color, shown) => {
  const paragraphs = [{ runs: [{ text: "New", color }] }];
  const infos = await edited(arrows, 3, [added("rect", [630, 200, 180, 80], [], { fill, paragraphs })]);
  expect(infos.find((info) => info.text === "New")).toMatchObject({ fill, textColor: shown });
});

test("a card for which the same call has made room in a grid is in the place that it was sent with", async () => {
  const two: Shapes = (at) => [
    text(10 + at, [60 + 590 * (at % 2), at < 2 ? 160 : 400, 570, 220], "ABCD"[at]!, { fill: "EFF6FF" }),
  ];
  const place = (at: number) => ({ x: 60 + 390 * (at % 3), y: at < 3 ? 160 : 400, cx: 370, cy: 220 });
  const infos = await edited(two, 4, [
    ...[0, 1, 2, 3].map((at) => ({ op: "setTransform", target: { slide: "s_1", el: `e_${10 + at}` }, box: place(at) })),
    { op: "addElement", kind: "rect", offset: place(4), paragraphs: words("E") },
  ]);
  expect(infos.map(({ text, x, y }) => [text, x, y])).toEqual(
    [..."ABCDE"].map((text, at) => [text, place(at).x, place(at).y]),
  );
});

test("a text beside a row stays what it is", async () => {
  const offset = { x: 80, y: 500, cx: 700, cy: 40 };
  const infos = await edited(steps, 4, [
    { op: "addElement", kind: "textbox", offset, paragraphs: words("Source: us") },
  ]);
  expect(infos.find((info) => info.text === "Source: us")).toMatchObject({ x: 80, y: 500, w: 700 });
  expect(infos).toHaveLength(16);
});

test.each([
  ["lines of text", "textbox", 40, undefined, 40],
  ["cards", "rect", 88, "DBEAFE", 5],
])("one more entry closes up a full column, and gaps are left below all: %s", async (_, kind, h, fill, gap) => {
  const lines: Shapes = (at) => [
    text(20 + at, [60, 140 + 102 * at, 60, 60], `${at + 1}`, { px: 30, color: "1D4ED8" }),
    text(10 + at, [140, 140 + 102 * at, 800, h], `Topic ${at + 1}`, { px: 30, ...(fill && { fill }) }),
    ...(at === 4 ? [text(40, [60, 665, 1100, 24], "ada@example.com", { px: 14 })] : []),
  ];
  const offset = { x: 140, y: 650, cx: 800, cy: h };
  const infos = await edited(lines, 5, [{ op: "addElement", kind, offset, paragraphs: words("Topic 6") }]);
  const startingWith = (start: RegExp) => infos.filter((info) => start.test(info.text)).sort((a, b) => a.y - b.y);
  const [topics, numbers] = [startingWith(/^Topic/), startingWith(/^\d/)];
  const ends = [...topics.slice(1).map(({ y }) => y), 665];
  expect(topics.map((topic, at) => ends[at]! - topic.y - topic.h >= gap)).toEqual(Array(6).fill(true));
  expect(numbers.map(({ y }, at) => Math.abs(y - topics[at]!.y) <= 1)).toEqual(Array(6).fill(true));
});

const gone = (...ids: number[]) => ids.map((id) => ({ op: "deleteElement", target: { slide: "s_1", el: `e_${id}` } }));

/** Boxes with lines between them that are attached to their sides. */
const attached: Shapes = (at) => [
  text(10 + 10 * at, [60 + 230 * at, 200, 180, 80], ["Plan", "Try", "Sell", "Check"][at]!, { px: 24, fill: "DBEAFE" }),
  ...(at < 3 ? [connector(15 + 10 * at, [240 + 230 * at, 240, 50, 0], 10 + 10 * at, 20 + 10 * at)] : []),
];

function connector(id: number, box: [number, number, number, number], from: number, to: number): string {
  return panel(id, box, "64748B", { preset: "straightConnector1" })
    .replaceAll("p:sp>", "p:cxnSp>")
    .replaceAll("p:nvSpPr>", "p:nvCxnSpPr>")
    .replace(
      "<p:cNvSpPr/>",
      `<p:cNvCxnSpPr><a:stCxn id="${from}" idx="3"/><a:endCxn id="${to}" idx="1"/></p:cNvCxnSpPr>`,
    )
    .replace(
      /<a:solidFill>.*<\/a:solidFill>/,
      '<a:ln w="12700"><a:solidFill><a:srgbClr val="64748B"/></a:solidFill></a:ln>',
    );
}

const step = added("rect", [980, 200, 180, 80], ["Learn"]);
const line = { op: "addElement", kind: "lineArrow", offset: { x: 930, y: 240, cx: 50, cy: 0 } };

test.each<[string, object[][], number]>([
  ["added with its line", [[step, line]], 5],
  ["added before its line", [[step], [line]], 5],
  ["deleted with its line", [gone(20, 25)], 3],
  ["deleted before its line", [gone(20)], 3],
  [
    "deleted while others get its place",
    [
      [
        ...gone(20),
        ...[30, 40].map((id, at) => ({
          op: "setTransform",
          target: { slide: "s_1", el: `e_${id}` },
          box: { x: 290 + 230 * at, y: 200, cx: 180, cy: 80 },
        })),
      ],
    ],
    3,
  ],
])("between all steps is one line that stays attached to them, after one is %s", async (_, calls, count) => {
  const moved = { op: "setTransform", target: { slide: "s_1", el: "e_10" }, box: { x: 40, y: 200, cx: 180, cy: 80 } };
  const infos = (await edited(attached, 4, ...calls, [moved])).toSorted((a, b) => a.x - b.x);
  const [boxes, lines] = [infos.filter(({ text }) => text), infos.filter(({ text }) => !text)];
  expect(boxes).toHaveLength(count);
  const ends = lines.flatMap(({ x, w }) => [x, x + w]);
  const sides = boxes.slice(1).flatMap(({ x }, at) => [boxes[at]!.x + boxes[at]!.w, x]);
  expect(ends).toHaveLength(sides.length);
  expect(Math.max(...ends.map((end, at) => Math.abs(end - sides[at]!)))).toBeLessThan(1.5);
});

/** Cards with a symbol, which is a text, a drawn shape, or a member of the card's group. */
const SYMBOLS: Record<string, (id: number, x: number, at: number) => string[]> = {
  text: (id, x, at) => [text(id, [x + 20, 210, 50, 50], "★☎✉"[at]!, { px: 40 })],
  shape: (id, x, at) => [panel(id, [x + 20, 210, 50, 50], "2563EB", { preset: ["heart", "sun", "moon"][at]! })],
};
const symbolCards =
  (kind: string, isGrouped: boolean): Shapes =>
  (at) => {
    const x = 60 + 290 * at;
    const parts = [
      panel(11 + 10 * at, [x, 190, 270, 260], "F1F5F9"),
      ...SYMBOLS[kind]!(12 + 10 * at, x, at),
      text(13 + 10 * at, [x + 20, 280, 230, 30], ["Fast", "Cheap", "Clear"][at]!, { px: 24 }),
    ];
    return isGrouped ? [group(10 + 10 * at, [x, 190, 270, 260], ...parts)] : parts;
  };

test.each([
  ["text", false],
  ["shape", false],
  ["shape", true],
])(
  "a new card has the icon that was sent, with it or later, instead of its neighbour's (%s, grouped: %s)",
  async (kind, isGrouped) => {
    const card = [
      added("rect", [930, 190, 270, 260], [], { fill: "#F1F5F9" }),
      added("textbox", [950, 280, 230, 30], ["Green"]),
    ];
    const icon = kind === "text" ? added("textbox", [950, 210, 50, 50], ["☂"]) : added("cloud", [950, 210, 50, 50], []);
    const areIcons = (infos: Awaited<ReturnType<typeof edited>>) =>
      infos.filter(({ type, w, h }) => type !== "group" && w === 50 && h === 50);
    for (const calls of [[[...card, icon]], [card, [icon]]]) {
      const infos = await edited(symbolCards(kind, isGrouped), 3, ...calls);
      expect(areIcons(infos)).toHaveLength(4);
      expect(textsIn(infos).filter((words) => words === "Green")).toHaveLength(1);
      if (kind === "text") expect(areIcons(infos).map((info) => info.text)).toEqual(["★", "☎", "✉", "☂"]);
      expect(infos.filter(({ type }) => type === "group")).toHaveLength(isGrouped ? 4 : 0);
    }
  },
);

test("the answer tells where a new card only has its neighbour's icon", async () => {
  const cards = [0, 1, 2].flatMap(symbolCards("shape", false));
  const { agent } = await agentOn(buildDeck({ slides: [cards.join("")] }));
  const ops = [{ ...added("rect", [930, 190, 270, 260], ["Green"]), target: { slide: "s_1" } }];
  const { notices } = (await agent.call("apply_ops", { ops })).json;
  expect(notices).toEqual([expect.stringContaining("draw one that fits at 950,210 in 50×50")]);
});

test.each([[["1", "2", "3", "4"]], [["A", "B", "C", "D"]], [["一", "二", "三", "四"]], [["①", "②", "③", "④"]]])(
  "steps that count by %j go on so when one is deleted piece by piece, or added",
  async (signs) => {
    const counted: Shapes = (at) => [
      text(10 + 10 * at, [80 + 240 * at, 200, 50, 50], signs[at]!, { px: 24, fill: "1D4ED8", preset: "ellipse" }),
      text(11 + 10 * at, [60 + 240 * at, 270, 200, 40], ["Plan", "Try", "Sell"][at]!, { px: 20 }),
    ];
    const fewer = await edited(counted, 3, gone(20), gone(21));
    expect(textsIn(fewer)).toEqual([...signs.slice(0, 2), "Plan", "Sell"]);
    const more = await edited(counted, 3, [added("textbox", [780, 270, 200, 40], ["Check"])]);
    expect(textsIn(more)).toEqual([...signs, "Plan", "Try", "Sell", "Check"]);
  },
);

test("a grid from which an entry is deleted piece by piece keeps its order", async () => {
  const infos = await edited(iconCards, 4, ...[20, 21, 24, 22, 23].map((id) => gone(id)));
  expect(textsIn(infos).filter((words) => words.startsWith("Town"))).toEqual(["Town A", "Town C", "Town D"]);
  expect(infos.find(({ text }) => text === "Town D")).toMatchObject({ x: 184, y: 430 });
});

/** Cards with a strip at their left edge. */
const stripes: Shapes = (at) => [
  panel(10 + 10 * at, [60 + 295 * at, 200, 275, 300], "1E293B"),
  panel(11 + 10 * at, [60 + 295 * at, 200, 8, 300], "38BDF8"),
  text(12 + 10 * at, [90 + 295 * at, 220, 220, 40], `Town ${"ABCD"[at]}`, { px: 24 }),
  text(13 + 10 * at, [90 + 295 * at, 460, 120, 20], "Owner", { px: 14 }),
];

test("a row closes the gap of a card that is deleted piece by piece, beginning with the card", async () => {
  const infos = await edited(stripes, 4, ...[20, 21, 22, 23].map((id) => gone(id)));
  const cards = infos.filter(({ fill, w }) => fill === "#1E293B" && w > 100);
  const gaps = cards.slice(1).map(({ x }, at) => x - cards[at]!.x - cards[at]!.w);
  expect(gaps).toHaveLength(2);
  expect(Math.max(...gaps)).toBeLessThan(40);
});

test("lists on two panels don't fill each other's gaps", async () => {
  const lists = [0, 1].flatMap((side) => [
    panel(5 + side, [60 + 600 * side, 160, 520, 480], "FFFFFF", { stroke: "15803D" }),
    ...[0, 1, 2].map((at) =>
      text(10 + 10 * side + at, [100 + 600 * side, 200 + 140 * at, 440, 100], `${side}${"abc"[at]}`, {
        fill: "DCFCE7",
      }),
    ),
  ]);
  const infos = await edited((at) => (at === 0 ? lists : []), 1, gone(11));
  expect(infos.filter(({ text, x }) => text.startsWith("1") && x < 640)).toEqual([]);
});

test("a timeline keeps its line and dots when an entry is deleted and the next ones get its place", async () => {
  const sides: Shapes = (at) => [
    ...(at === 0 ? [panel(5, [60, 358, 1160, 4], "93C5FD")] : []),
    panel(10 + 10 * at, [150 + 230 * at, 350, 20, 20], "1D4ED8", { preset: "ellipse" }),
    text(11 + 10 * at, [80 + 230 * at, at % 2 ? 390 : 290, 160, 40], ["May", "June", "July", "August"][at]!, {
      px: 20,
    }),
  ];
  const left = [2, 3].flatMap((at) => [
    {
      op: "setTransform",
      target: { slide: "s_1", el: `e_${10 + 10 * at}` },
      box: { x: 150 + 230 * (at - 1), y: 350, cx: 20, cy: 20 },
    },
    {
      op: "setTransform",
      target: { slide: "s_1", el: `e_${11 + 10 * at}` },
      box: { x: 80 + 230 * (at - 1), y: at % 2 ? 390 : 290, cx: 160, cy: 40 },
    },
  ]);
  const infos = await edited(sides, 4, [...gone(20, 21), ...left]);
  expect(infos.filter(({ text }) => !text)).toHaveLength(4);
  const texts = infos.filter(({ text }) => text).toSorted((a, b) => a.x - b.x);
  expect(texts.map(({ text, y }) => [text, y])).toEqual([
    ["May", 290],
    ["July", 390],
    ["August", 290],
  ]);
});

/** Lines of a list with a number and a card. */
const listed: Shapes = (at) => [
  panel(10 + 10 * at, [232, 120 + 107 * at, 1000, 93], "EFF6FF"),
  text(11 + 10 * at, [260, 140 + 107 * at, 48, 48], `0${at + 1}`, { fill: "1D4ED8" }),
  text(12 + 10 * at, [350, 130 + 107 * at, 800, 40], ["Plan", "Try", "Sell", "Check", "Learn"][at]!, { px: 24 }),
];

test("a row closes the gap of a deleted entry that is in line with the page's menu", async () => {
  const menu = ["Aims", "Means", "Costs", "Team"].map((chapter, at) =>
    text(3 + at, [20, 250 + 56 * at, 160, 40], chapter, { px: 16 }),
  );
  const withMenu: Shapes = (at) => [...(at === 0 ? menu : []), ...listed(at)];
  for (const at of [1, 2]) {
    const infos = await edited(withMenu, 5, gone(10 + 10 * at, 11 + 10 * at, 12 + 10 * at));
    const cards = infos.filter(({ fill }) => fill === "#EFF6FF").map(({ y }) => y);
    expect(cards).toEqual([120, 227, 334, 441]);
    expect(infos.filter(({ text }) => /^0\d$/.test(text)).map(({ text }) => text)).toEqual(["01", "02", "03", "04"]);
  }
});

test("a column with one more entry ends above the template's words at the foot of the page", async () => {
  const footer = text(30, [40, 684, 500, 26], "Star Schools", { px: 14 });
  const items: Shapes = (at) => [
    text(10 + 10 * at, [150, 118 + 104 * at, 64, 64], `${at + 1}`, { fill: "0F766E", preset: "ellipse" }),
    text(11 + 10 * at, [240, 122 + 104 * at, 600, 36], ["Plan", "Try", "Sell", "Check", "Learn"][at]!, { px: 24 }),
  ];
  const infos = await editedOn([footer], items, 5, [added("textbox", [240, 642, 600, 36], ["Annex"])]);
  const own = infos.filter(({ locked }) => !locked);
  expect(own).toHaveLength(12);
  expect(Math.max(...own.map(({ y, h }) => y + h))).toBeLessThan(684);
});

test("a line that is sent with a new date of a timeline looks like the others", async () => {
  const dates: Shapes = (at) => [
    panel(10 + 10 * at, [150 + 230 * at, 350, 20, 20], "1D4ED8", { preset: "ellipse" }),
    text(11 + 10 * at, [80 + 230 * at, 240, 160, 40], ["May", "June", "July", "August"][at]!, { px: 20 }),
    shapeXml({
      ...{ id: 12 + 10 * at, box: inEmu([160 + 230 * at, 292, 0, 58]), preset: "line" },
      properties: `<a:ln w="12700">${solidFillXml("94A3B8")}<a:prstDash val="dash"/></a:ln>`,
    }),
  ];
  const infos = await edited(dates, 4, [
    { op: "addElement", kind: "ellipse", fill: "#1D4ED8", offset: { x: 1070, y: 350, cx: 20, cy: 20 } },
    added("textbox", [1000, 240, 160, 40], ["October"]),
    { op: "addElement", kind: "line", offset: { x: 1080, y: 292, cx: 0, cy: 58 } },
  ]);
  const lines = infos.filter(({ w }) => w === 0);
  expect(lines.map(({ strokeColor }) => strokeColor)).toEqual(Array(5).fill("#94A3B8"));
});
