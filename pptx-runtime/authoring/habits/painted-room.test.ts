import { expect, test } from "vitest";
import type { PaintPage } from "../../analysis/index.ts";
import { pagesOf, picture, text } from "../../analysis/testing/pages.ts";
import { paintedContentArea } from "./painted-room.ts";

/**
 * Paints pages with a dark column, which extends from the left edge to this share of their width, and with a pale spot
 * in the middle.
 */
const withColumn =
  (end: number): PaintPage =>
  ({ widthPx, heightPx }, width) => {
    const height = Math.round((heightPx / widthPx) * width);
    const rgba = new Uint8ClampedArray(4 * width * height).fill(255);
    for (let pixel = 0; pixel < width * height; pixel++) {
      const [x, y] = [(pixel % width) / width, Math.floor(pixel / width) / height];
      const level = x < end ? 40 : Math.hypot(x - 0.6, y - 0.5) < 0.1 ? 235 : 255;
      rgba.fill(level, 4 * pixel, 4 * pixel + 3);
    }
    return { width, height, rgba };
  };

const titled = (title: string, ...others: string[]) => [text(2, [360, 40, 800, 60], title, { px: 40 }), ...others];
const body = (words: string) =>
  text(3, [360, 160, 840, 460], `${words} grew in all regions, and costs fell\nMore of it`);

test("the content area excludes a dark column of the background, but not a pale spot under the deck's texts", async () => {
  const names = ["Sales", "Costs", "Staff", "Plans", "Risks"];
  // A single page with a text in the column doesn't change the result.
  const astray = titled("Site", text(3, [40, 160, 1160, 460], "The new site in May, seen from the river"));
  const slides = await pagesOf(...names.map((name) => titled(name, body(name))), astray);
  const room = paintedContentArea(slides, 2, withColumn(0.25));
  expect(room?.x).toBeGreaterThanOrEqual(0.25);
  expect(room?.x).toBeLessThan(0.3);
  expect((room?.x ?? 0) + (room?.w ?? 0)).toBeGreaterThan(0.9);
  expect(room?.y).toBeCloseTo(160 / 720, 1);
  expect(room?.h).toBeGreaterThan(0.55);
});

test.each([
  ["on a deck of a few pages", 2, withColumn(0)],
  ["where nothing can be painted", 6, () => undefined],
])("%s, no content area is derived from the background", async (_, count, paint) => {
  const slides = await pagesOf(...Array.from({ length: count }, (__, at) => titled(`Part ${at}`, body("Sales"))));
  expect(paintedContentArea(slides, 1, paint)).toBeUndefined();
});

test("photographs that extend to the page's edge don't extend the content area to it", async () => {
  const names = ["Sales", "Costs", "Staff", "Plans", "Risks"];
  const slides = await pagesOf(
    ...names.map((name, at) => [
      text(2, [80, 40, 1000, 60], name, { px: 40 }),
      text(3, [80, 160, 560, 460], `${name} grew in all regions`),
      picture(4, [680 + 20 * at, 160, 600 - 20 * at, 460]),
    ]),
    [text(2, [80, 40, 1000, 60], "Plan", { px: 40 }), text(3, [80, 160, 1120, 460], "All of it in one year")],
    [text(2, [80, 40, 1000, 60], "Team", { px: 40 }), text(3, [80, 160, 1120, 460], "Forty people work here")],
  );
  const room = paintedContentArea(slides, 2, withColumn(0));
  expect((room?.x ?? 0) + (room?.w ?? 0)).toBeLessThan(0.95);
});
