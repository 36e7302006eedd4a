import { expect, test } from "vitest";
import { inEmu, pagesOf, panel, text } from "../../analysis/testing/pages.ts";
import type { PxRect } from "../../render/index.ts";
import { shapeXml } from "../../testing/index.ts";
import { pageLook } from "./drawing.ts";
import { openPlace } from "./open-place.ts";

const title = text(2, [80, 40, 1120, 80], "Title", { px: 40 });
const card = (id: number, x: number, y: number, w = 360, h = 200) =>
  text(id, [x, y, w, h], "Fast\nTwo days", { fill: "DBEAFE" });
const CARD = ["Cheap", "Two euros"];

async function placeOn(
  shapes: readonly string[],
  lines: readonly string[] = CARD,
  kind = "rect",
  selected: string[] = [],
) {
  const slides = await pagesOf(shapes);
  const paragraphs = lines.map((line) => ({ runs: [{ text: line }] }));
  const op = { op: "addElement", target: { slide: 0 }, kind, paragraphs };
  const place = openPlace(op, { page: slides[0]!, house: pageLook({ slides }, 0, []), selected });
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

test("a card continues the row of the selected one, although another row is larger", async () => {
  const rows = [card(3, 80, 160), card(4, 460, 160), card(5, 80, 460, 300, 120), card(6, 400, 460, 300, 120)];
  const boxes = await Promise.all([[], ["e_5"]].map((selected) => placeOn([title, ...rows], CARD, "rect", selected)));
  expect(boxes.map((place) => place?.box)).toEqual([
    [840, 160, 360, 200],
    [720, 460, 300, 120],
  ]);
});

test("an entry that is sent with its number joins others that have theirs in circles", async () => {
  const line = (at: number) => [
    panel(10 + at, [80, 160 + 80 * at, 50, 50], "1D4ED8"),
    text(20 + at, [80, 160 + 80 * at, 50, 50], `0${at + 1}`),
    text(30 + at, [160, 160 + 80 * at, 500, 50], "Prices and dates"),
  ];
  const place = await placeOn([title, ...[0, 1, 2].flatMap(line)], ["04", "Risks and answers"], "textbox");
  expect(place?.box.slice(0, 2)).toEqual([80, 400]);
});

test("a text joins a list with check marks, and cards if it has as many lines as each of them", async () => {
  const line = (at: number) => [
    text(10 + at, [80, 160 + 80 * at, 30, 30], "✓", { stroke: "1D4ED8" }),
    text(20 + at, [130, 160 + 80 * at, 700, 30], "Prices: all are checked"),
  ];
  const list = await placeOn([title, ...[0, 1, 2].flatMap(line)], ["Dates: two are open"], "textbox");
  expect(list?.box.slice(0, 2)).toEqual([80, 400]);
  const row = [title, card(3, 80, 200), card(4, 460, 200)];
  expect((await placeOn(row, CARD, "textbox"))?.box).toEqual([840, 200, 360, 200]);
  expect((await placeOn(row, ["All prices are from May"], "textbox"))?.box[1]).toBeGreaterThan(400);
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
  expect(await placeOn(only, ["All figures are from May"], "textbox")).toBeUndefined();
});

test("a card beside or below a single one is as large", async () => {
  expect(await placeOn([title, card(3, 80, 160)])).toEqual({ box: [466, 160, 360, 200], moved: [] });
  expect(await placeOn([title, card(3, 80, 160, 1120)])).toEqual({ box: [80, 386, 1120, 200], moved: [] });
  const heading = text(3, [80, 160, 360, 50], "Fast", { fill: "1D4ED8" }).replace(' txBox="1"', "");
  const body = text(4, [80, 210, 360, 150], "Two days", { fill: "DBEAFE" });
  expect((await placeOn([title, heading, body]))?.box).toEqual([466, 160, 360, 200]);
});

test("two cards with something else between them are no row", async () => {
  const points = text(5, [80, 290, 1120, 130], "One\nTwo\nThree", { px: 24 });
  const place = await placeOn([title, card(3, 80, 160, 1120, 110), points, card(4, 80, 440, 1120, 110)]);
  expect(place!.box[1]! + place!.box[3]!).toBeLessThan(440);
});

test("in free room, a card is as high as its text needs, in line with others, and above the line that closes the page", async () => {
  const points = text(3, [80, 160, 500, 300], "One\nTwo\nThree", { px: 24 });
  const beside = await placeOn([title, points]);
  expect(beside?.box[0]).toBeGreaterThan(580);
  expect(beside?.box[1]).toBe(160);
  expect(beside?.box[3]).toBeLessThan(180);
  const address = text(3, [80, 370, 1120, 30], "ada@example.com", { px: 16 });
  const above = await placeOn([title, address]);
  expect(above!.box[1]! + above!.box[3]!).toBeLessThan(370);
});

test("free room is below the title, and not on what is there", async () => {
  const points = text(3, [80, 300, 1120, 360], "One, two, three", { px: 24 });
  const lowTitle = shapeXml({ id: 2, placeholder: 'type="title"', box: inEmu([80, 200, 1120, 80]), text: "Title" });
  const [x, y, , h] = (await placeOn([lowTitle, points]))!.box;
  expect(x).toBe(80);
  expect(y).toBeGreaterThan(280);
  expect(y! + h!).toBeLessThan(690);
  const picture = panel(3, [80, 160, 500, 480], "334155");
  const [left, , w] = (await placeOn([title, picture]))!.box;
  expect(left).toBeGreaterThan(580);
  expect(left! + w!).toBeLessThan(1240);
});
