import { expect, test } from "vitest";
import { pageOf } from "../../analysis/testing/pages.ts";
import { evenBackgroundRegion } from "./even-background.ts";

const REGION = { x: 0.1, y: 0.3, w: 0.8, h: 0.5 };

/** Paints a page with these greys, from left to right. */
async function regionOn(greyAt: (x: number) => number) {
  const paint = (_: unknown, width: number) => {
    const height = Math.round((width * 9) / 16);
    const rgba = Uint8ClampedArray.from({ length: 4 * width * height }, (__, at) =>
      at % 4 === 3 ? 255 : greyAt((Math.floor(at / 4) % width) / width),
    );
    return { width, height, rgba };
  };
  return evenBackgroundRegion(await pageOf([]), REGION, { w: 0.35, h: 0.35 }, paint);
}

test("a chart is placed beside a dark part of the background, but anywhere on a gradient", async () => {
  const beside = await regionOn((x) => (x < 0.4 ? 60 : 255));
  expect(beside.x).toBeGreaterThanOrEqual(0.39);
  expect(beside.x + beside.w).toBeLessThanOrEqual(0.91);
  expect(await regionOn((x) => 255 * x)).toEqual(REGION);
  expect(await regionOn((x) => (Math.floor(10 * x) % 2 ? 60 : 255))).toEqual(REGION);
});
