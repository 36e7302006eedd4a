import { expect, test } from "vitest";
import { bottomOf, centreInside, rightOf } from "../../analysis/index.ts";
import { inEmu, pageOf, panel, text } from "../../analysis/testing/pages.ts";
import type { PxRect } from "../../render/index.ts";
import { shapeXml } from "../../testing/index.ts";
import { openPlace } from "./open-place.ts";

const title = text(2, [80, 40, 1120, 80], "Title", { px: 40 });
const card = (id: number, x: number, y: number, w = 360, h = 200) =>
  text(id, [x, y, w, h], "Fast\nTwo days", { fill: "DBEAFE" });
const CARD = ["Cheap", "Two euros"];

async function placeOn(shapes: string[], lines: readonly string[] = CARD, isShape = true) {
  const place = openPlace(await pageOf(shapes), isShape, lines);
  return place && { ...place, box: rounded(place.box) };
}

function rounded({ x, y, w, h }: PxRect) {
  return [x, y, w, h].map(Math.round);
}

test("a card continues a row, or the last line of a grid", async () => {
  const row = [card(3, 80, 200), card(4, 460, 200)];
  expect(await placeOn([title, ...row])).toEqual({ box: [840, 200, 360, 200], moved: [] });
  const grid = [...row, card(5, 840, 200), card(6, 80, 420), card(7, 460, 420)];
  expect(await placeOn([title, ...grid])).toEqual({ box: [840, 420, 360, 200], moved: [] });
});

test("an entry that is sent with its number joins others that have theirs in circles", async () => {
  const line = (at: number) => [
    panel(10 + at, [80, 160 + 80 * at, 50, 50], "1D4ED8"),
    text(20 + at, [80, 160 + 80 * at, 50, 50], `0${at + 1}`),
    text(30 + at, [160, 160 + 80 * at, 500, 50], "Prices and dates"),
  ];
  const place = await placeOn([title, ...[0, 1, 2].flatMap(line)], ["04", "Risks and answers"], false);
  expect(place?.box.slice(0, 2)).toEqual([80, 400]);
});

test("the entries of a full grid make room for another line or column", async () => {
  const grid = (h: number) =>
    [0, 1].flatMap((at) => [
      card(3 + at, 80, 160 + at * (h + 20), 550, h),
      card(5 + at, 650, 160 + at * (h + 20), 550, h),
    ]);
  const lower = await placeOn([title, ...grid(180)]);
  expect(lower?.box.slice(0, 3)).toEqual([80, 508, 550]);
  expect(lower?.moved).toHaveLength(4);
  const narrower = await placeOn([title, ...grid(240)]);
  expect(narrower?.box).toEqual([460, 420, 360, 240]);
});

test("a card beside the only one takes half of its place, and a remark is no card", async () => {
  const only = [title, card(3, 80, 160, 1120, 480)];
  const place = await placeOn(only);
  expect(place?.box).toEqual([653, 160, 547, 480]);
  expect(place?.moved.map(({ box }) => rounded(box))).toEqual([[80, 160, 547, 480]]);
  expect(await placeOn(only, ["All figures are from May"], false)).toBeUndefined();
});

test("free room is below the title, and not on what is there", async () => {
  const points = text(3, [80, 300, 1120, 360], "One, two, three", { px: 24 });
  const lowTitle = shapeXml({ id: 2, placeholder: 'type="title"', box: inEmu([80, 200, 1120, 80]), text: "Title" });
  const found = openPlace(await pageOf([lowTitle, points]), true, CARD);
  expect(found?.box.y).toBeGreaterThan(280);
  expect(bottomOf(found!.box)).toBeLessThan(690);
  const picture = panel(3, [80, 160, 500, 480], "334155");
  const beside = openPlace(await pageOf([title, picture]), true, CARD)!.box;
  expect(beside.x).toBeGreaterThan(580);
  expect(rightOf(beside)).toBeLessThan(1240);
  expect(centreInside(beside, { x: 80, y: 160, w: 500, h: 480 })).toBe(false);
});
