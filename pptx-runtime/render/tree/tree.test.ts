import { expect, test } from "vitest";
import type { FillModel, StrokeModel } from "../../file/index.ts";
import { makeViewport, placeTransform, resolveFill, resolveShadow, resolveStroke } from "./index.ts";

const PX = 9525;
const doubled = makeViewport({ cx: 100 * PX, cy: 50 * PX }, 200);
const stops = [{ pos: 0, color: "#112233" }];
const red: FillModel = { type: "solid", color: "#FF0000" };

test.each([
  [0, { x: 7, y: 4, w: 60, h: 10 }],
  [-30, { x: 7, y: 4, w: 60, h: 10 }],
  // If the group is widened, a child that is rotated by a quarter turn becomes higher.
  [90, { x: 27, y: -6, w: 20, h: 30 }],
  [-100, { x: 27, y: -6, w: 20, h: 30 }],
])("a child turned by %i° is scaled and moved into its parent and keeps its turn", (rotationDeg, place) => {
  const offset = { x: PX, y: PX, cx: 10 * PX, cy: 5 * PX };
  const transform = { offset, rot: rotationDeg * 60000, flipH: true, flipV: false };
  expect(doubled).toEqual({ widthPx: 200, heightPx: 100, scale: 2 });
  expect(placeTransform(transform, doubled, { x: 1, y: 2, scaleX: 3 })).toEqual({
    ...place,
    rotationDeg,
    flipH: true,
    flipV: false,
    centerX: 37,
    centerY: 9,
  });
});

test.each<[FillModel | undefined, object]>([
  [undefined, { kind: "none" }],
  [
    { type: "gradient", stops, angle: 2700000 },
    { kind: "gradient", stops, angleDeg: 45 },
  ],
  [
    { type: "gradient", stops, path: "circle", fillTo: { l: 1, t: 1, r: 0, b: 0 } },
    { kind: "gradient", stops, angleDeg: 0, radial: true, path: "circle", center: { x: 1, y: 1 } },
  ],
  [
    { type: "image", mediaRef: "a.png", mode: "tile", tile: { tx: PX, ty: 0, sx: 3, sy: 1.5, algn: "tl" } },
    { kind: "image", mode: "tile", tile: { scaleX: 6, scaleY: 3, txPx: 2, tyPx: 0, algn: "tl" } },
  ],
])("the fill %j", (fill, resolved) => {
  expect(resolveFill(fill, doubled)).toStrictEqual(resolved);
});

test.each<[StrokeModel, object | undefined]>([
  [{ fill: { type: "none" }, width: PX }, undefined],
  [
    { fill: red, width: 127, dash: "odd" },
    { color: "#FF0000", widthPx: 0.75, widthPt: 0.01, dashPreset: "odd" },
  ],
  [
    { fill: { type: "gradient", stops: [] }, width: 0, dash: "solid" },
    { color: "#000000", widthPx: expect.closeTo(2.667), widthPt: 1 },
  ],
  [
    { fill: { type: "gradient", stops }, width: PX, dash: "dash", cap: "flat" },
    {
      color: "#112233",
      widthPx: 2,
      widthPt: 0.75,
      dash: [8, 6],
      dashPreset: "dash",
      cap: "butt",
      gradient: { stops, angleDeg: 0 },
    },
  ],
  // These are round dots. A canvas adds the caps to a dash, but the format includes them.
  [
    { fill: red, width: PX, dash: "sysDot", cap: "round" },
    {
      color: "#FF0000",
      widthPx: 2,
      widthPt: 0.75,
      dash: [expect.closeTo(0.02), 4],
      dashPreset: "sysDot",
      cap: "round",
    },
  ],
  [
    { fill: red, width: PX, customDash: [3, 0.5] },
    { color: "#FF0000", widthPx: 2, widthPt: 0.75, dash: [6, 1] },
  ],
])("the line %j", (stroke, resolved) => {
  expect(resolveStroke(stroke, doubled)).toStrictEqual(resolved);
});

test("a shadow at 90 degrees falls straight down", () => {
  const shadow = resolveShadow({ color: "#000000", blurRad: PX, dist: 2 * PX, dirDeg: 90, inner: false }, doubled);
  expect(shadow).toStrictEqual({
    color: "#000000",
    blurPx: 2,
    offsetX: expect.closeTo(0),
    offsetY: 4,
    distPx: 4,
    dirDeg: 90,
  });
});
