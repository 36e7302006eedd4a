import { expect, test } from "vitest";
import { roundTo } from "../../../shared/index.ts";
import { croppedBox, movedCrop, NO_CROP } from "./crop-geometry.ts";
import { pictureFrame } from "./placement.ts";

const rounded = (record: object) => Object.values(record).map((value) => roundTo(value, 6) + 0);
const UPRIGHT = { x: 100, y: 50, w: 70, h: 40, rotationDeg: 0, flipH: false, flipV: false };

test.each([
  ["removing a crop shows the whole image", {}, { l: 0.1, r: 0.2 }, {}, [90, 50, 100, 40]],
  ["cutting the left side", {}, {}, { l: 0.5 }, [135, 50, 35, 40]],
  ["a mirrored picture has its left side on the right", { flipH: true }, {}, { l: 0.5 }, [100, 50, 35, 40]],
  ["a turned picture's image stays where it is", { rotationDeg: 90 }, {}, { l: 0.5 }, [117.5, 67.5, 35, 40]],
])("%s", (_, frame, before, after, box) => {
  const cropped = croppedBox({ ...UPRIGHT, ...frame }, { ...NO_CROP, ...before }, { ...NO_CROP, ...after });
  expect(rounded(cropped)).toEqual(box);
});

test("a crop stays within the image, and keeps a part of it", () => {
  const crop = { l: 0.1, t: 0.2, r: 0.3, b: 0 };
  expect(rounded(movedCrop(crop, ["l", "t"], 5, -5))).toEqual([0.69, 0, 0.3, 0]);
  expect(rounded(movedCrop(crop, [], 5, -0.05))).toEqual([0.4, 0.15, 0, 0.05]);
});

test.each([
  [{ width: 4000, height: 3000 }, [300, 135, 360, 270]],
  [{ width: 100, height: 50 }, [430, 245, 100, 50]],
  [{ width: 10, height: 10 }, [468, 258, 24, 24]],
  [undefined, [320, 150, 320, 240]],
])("a new picture of %j", (natural, frame) => {
  expect(rounded(pictureFrame(natural, { widthPx: 960, heightPx: 540 }))).toEqual(frame);
});
