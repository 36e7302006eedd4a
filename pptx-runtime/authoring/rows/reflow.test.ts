import { expect, test } from "vitest";
import { type BlockRegion, contentArea } from "../../analysis/index.ts";
import { group, pageOf, panel, text } from "../../analysis/testing/pages.ts";
import { applied, boxOf } from "../testing/applied.ts";
import { reflowOps } from "./reflow.ts";

const CONTENT = { x: 0.04, y: 0.1, w: 0.92, h: 0.8 };

async function evenedOut(shapes: readonly string[], ids: readonly string[] = [], content: BlockRegion = CONTENT) {
  const slide = await pageOf(shapes);
  const { infos } = await applied([shapes], reflowOps({ slide, slideIndex: 0 }, ids, contentArea(slide, content)));
  return infos[0]!;
}

test("uneven cards get the same top and height, and what lies on them moves along", async () => {
  const infos = await evenedOut([
    panel(3, [100, 200, 300, 200]),
    panel(4, [480, 220, 300, 180]),
    text(5, [500, 240, 260, 140], "Rides"),
    group(6, [900, 210, 300, 160], panel(7, [900, 210, 300, 160]), text(8, [910, 220, 100, 30], "Inside")),
    panel(11, [0, 300, 1280, 2], "C2410C"),
  ]);
  const [first, second, rider, third, inside, words, line] = infos;
  for (const card of [first!, second!, third!, inside!]) expect(card).toMatchObject({ y: 200, h: 200 });
  expect(second!.x - first!.x - first!.w).toBeCloseTo(third!.x - second!.x - second!.w, -1);
  expect([rider!.x - second!.x, rider!.y, words!.y, words!.h]).toEqual([20, 220, 210, 30]);
  expect(boxOf(line!)).toEqual([0, 300, 1280, 2]);
});

test.each([
  ["first", [500, 900]],
  ["second", [100, 900]],
  ["last", [100, 500]],
])("the others fill the room of a removed card (%s)", async (_, places) => {
  const cards = places.map((x, at) => panel(2 + at, [x, 200, 300, 200]));
  const [first, last] = await evenedOut(cards, [], { x: 0.08, y: 0.1, w: 0.86, h: 0.8 });
  expect(first!.x).toBe(100);
  expect(last!.x + last!.w).toBeCloseTo(1200, -1);
});

test.each([
  ["first", "Words", [1, 2, 3], [0, 1, 2]],
  ["last", "Words", [0, 1, 2], [0, 1, 2]],
  ["first, of a Hebrew page", "מילים", [0, 3, 2], [1, 0, 3]],
])("a grid's other cards move up when one was removed (%s)", async (_, words, left, expected) => {
  const cells = [0, 1, 2, 3].map((at) => [100 + 500 * (at % 2), 150 + 220 * Math.floor(at / 2), 480, 200] as const);
  const cards = left.map((cell, at) => text(2 + at, [...cells[cell]!], words, { fill: "E5E7EB" }));
  expect((await evenedOut(cards)).map(boxOf)).toEqual(expected.map((cell) => cells[cell]));
});

test.each([
  ["found", []],
  ["named", ["e_2", "e_4", "e_5"]],
])("steps that are %s stay round, keep their texts and close a gap", async (_, ids) => {
  const steps = [0, 2, 3].flatMap((at) => [
    panel(2 + at, [104 + 288 * at, 200, 80, 80], "E07A1F", { preset: "ellipse" }),
    text(12 + at, [44 + 288 * at, 300, 200, 40], "Plan"),
  ]);
  const infos = await evenedOut([...steps, text(30, [200, 500, 880, 40], "All of it takes 45 days")], ids);
  const middles = infos.map(({ x, w }) => Math.round(x + w / 2));
  expect(infos.filter(({ h }) => h === 80).map(({ w }) => w)).toEqual([80, 80, 80]);
  expect([middles[0], middles[2], middles[4]]).toEqual([middles[1], middles[3], middles[5]]);
  expect(Math.abs(middles[4]! - 2 * middles[2]! + middles[0]!)).toBeLessThanOrEqual(2);
  expect(boxOf(infos.at(-1)!)).toEqual([200, 500, 880, 40]);
});

test("an even row that runs past the page's edge is fitted between its left end and the right margin", async () => {
  const cards = [0, 1, 2, 3, 4].map((at) => text(2 + at, [70 + 270 * at, 200, 250, 80], "Plan", { fill: "E5E7EB" }));
  const infos = await evenedOut(cards);
  const [first, last] = [infos[0]!, infos.at(-1)!];
  expect([first.x, last.x + last.w].map(Math.round)).toEqual([70, 1229]);
  expect(new Set(infos.map(({ w }) => Math.round(w))).size).toBe(1);
});

test("an even column that runs past the page's lower edge is fitted above it", async () => {
  const cards = [0, 1, 2, 3, 4].map((at) => text(2 + at, [100, 100 + 150 * at, 600, 110], "Plan", { fill: "E5E7EB" }));
  const infos = await evenedOut(cards);
  expect(infos[0]!.y).toBe(100);
  expect(Math.max(...infos.map(({ y, h }) => y + h))).toBeLessThanOrEqual(720);
});

test("a row that is even stays as it is", async () => {
  const cards = [0, 1, 2].flatMap((at) => [
    panel(2 + at, [60 + 400 * at, 200, 360, 200]),
    panel(12 + at, [200 + 400 * at, 180, 40, 40], "E07A1F", { preset: "ellipse" }),
  ]);
  expect((await evenedOut(cards)).map(({ x }) => x)).toEqual([60, 200, 460, 600, 860, 1000]);
});

test.each([
  [[panel(3, [100, 200, 300, 200]), panel(4, [500, 220, 300, 180])], ["e_3", "e_7"], "every cardId must identify"],
  [[panel(3, [100, 200, 300, 200])], [], "no parallel card set"],
])("a row that isn't there is refused (%#)", async (shapes, ids, message) => {
  await expect(evenedOut(shapes, ids)).rejects.toThrow(message);
});

test.each([
  ["found", []],
  ["named", ["e_2", "e_3", "e_4", "e_5", "e_6"]],
])("a process that turns at the end of a line keeps its order (%s)", async (_, ids) => {
  const corners = [0, 1, 2, 2, 1].map((column, at) => [100 + 400 * column, at < 3 ? 200 : 400] as const);
  const steps = corners.map(([x, y], at) => text(2 + at, [x, y, 280, 100], "ABCDE"[at]!, { fill: "E5E7EB" }));
  const arrows = [
    ...[420, 820].map((x, at) => panel(12 + at, [x - 20, 240, 80, 20], "E07A1F", { preset: "rightArrow" })),
    panel(14, [1030, 320, 20, 60], "E07A1F", { preset: "downArrow" }),
    panel(15, [800, 440, 80, 20], "E07A1F", { preset: "leftArrow" }),
  ];
  const infos = await evenedOut([...steps, ...arrows], ids);
  expect(infos.slice(0, 5).map(({ x, y }) => [Math.round(x), Math.round(y)])).toEqual(corners);
});

test("the columns of a drawn chart close a gap together with their labels", async () => {
  const columns = [0, 1, 3, 4].flatMap((at) => [
    text(2 + at, [80 + 220 * at, 560, 200, 40], "Plan"),
    panel(12 + at, [140 + 220 * at, 550 - 70 * (1 + ((3 * at) % 5)), 80, 70 * (1 + ((3 * at) % 5))], "E07A1F"),
  ]);
  const infos = await evenedOut(columns, ["e_2", "e_3", "e_5", "e_6"]);
  const middles = infos.map(({ x, w }) => x + w / 2);
  const [first, , second] = middles;
  for (const [at, middle] of middles.entries())
    expect(Math.abs(middle - first! - Math.floor(at / 2) * (second! - first!))).toBeLessThan(2);
  expect(infos.filter(({ fill }) => fill).map(({ h }) => Math.round(h))).toEqual([70, 280, 350, 210]);
});
