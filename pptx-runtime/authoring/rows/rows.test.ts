import { expect, test } from "vitest";
import { collectNodeInfos } from "../../analysis/index.ts";
import { group, panel, text } from "../../analysis/testing/pages.ts";
import { agentOn } from "../../mcp/testing/test-server.ts";
import { buildDeck } from "../../testing/index.ts";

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

async function edited(shapes: Shapes, count: number, ops: object[]) {
  const all = Array.from({ length: count }, (_, at) => shapes(at)).flat();
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [all.join("")] }));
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

test("a new card in a full row of groups has their icon, and none of the icons is squashed", async () => {
  const offset = { x: 1260, y: 180, cx: 360, cy: 300 };
  const infos = await edited(cards, 3, [{ op: "addElement", kind: "rect", offset, paragraphs: words("Green") }]);
  expect(textsIn(infos)).toEqual(["Fast", "Cheap", "Clear", "Green"]);
  expect(infos.filter(({ fill }) => fill === "#15803D").map(({ w, h }) => [w, h])).toEqual(Array(4).fill([80, 80]));
  expect(Math.max(...infos.map(({ x, w }) => x + w))).toBeLessThanOrEqual(1280);
});

test("a text beside a row stays what it is", async () => {
  const offset = { x: 80, y: 500, cx: 700, cy: 40 };
  const infos = await edited(steps, 4, [
    { op: "addElement", kind: "textbox", offset, paragraphs: words("Source: us") },
  ]);
  expect(infos.find((info) => info.text === "Source: us")).toMatchObject({ x: 80, y: 500, w: 700 });
  expect(infos).toHaveLength(16);
});
