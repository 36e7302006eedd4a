import { expect, test } from "vitest";
import type { GlyphRun, RenderNode, RenderSlide, TextLayout } from "../../../../pptx-runtime/render/portable.ts";
import { type Frame, frameIntoGroup, frameOutOfGroup, outOfFrame } from "../../editor/index.ts";
import { measuresOf } from "../adjust/handle.ts";
import { PRESET_HANDLES } from "../adjust/presets.ts";
import { drawnInsertRect } from "../insert/new-shape.ts";
import { elementsWithin, isOnText } from "./hits.ts";
import { matchSizeBoundBox, resized } from "./resizing.ts";
import { guideSetOf, snapMove } from "./snapping.ts";
import { createWheelStepFilter } from "./wheel-steps.ts";

const rect = (x: number, y: number, w: number, h: number) => ({ x, y, w, h });
const frame: Frame = { ...rect(10, 20, 200, 100), rotationDeg: 0, flipH: false, flipV: false };
const close = ({ x, y }: { x: number; y: number }) => ({ x: expect.closeTo(x), y: expect.closeTo(y) });

test.each([
  ["to an edge", rect(104, 300, 30, 20), -4, 0],
  ["midway between two", rect(188, 213, 30, 8), -3, 0],
  ["to the same gap beyond them", rect(402, 213, 30, 8), -2, 0],
  ["nowhere, outside their row", rect(188, 400, 30, 8), 0, 0],
])("a move snaps %s", (_, moving, dx, dy) => {
  const neighbours = [rect(100, 200, 50, 100), rect(250, 200, 50, 100)];
  const around = { neighbours, guideSets: neighbours.map(guideSetOf), tolerance: 6 };
  expect(snapMove(moving, around, ["x", "y"])).toMatchObject({ dx, dy });
});

test.each([false, true])("a text can be clicked where it is painted (mirrored: %j)", (flipH) => {
  const run = { text: "words", x: 0, baselineY: 20, widthPx: 50, fontSizePx: 20 } as GlyphRun;
  const text = { lines: [{ runs: [run] }], insets: { l: 10, t: 10, r: 10, b: 10 } } as unknown as TextLayout;
  const box = { ...frame, flipH, centerX: 110, centerY: 70 };
  const shape: RenderNode = { id: "r_a", sourceId: "a", type: "shape", fill: { kind: "none" }, box, text };
  const slide: RenderSlide = { widthPx: 400, heightPx: 300, scale: 1, background: { kind: "none" }, nodes: [shape] };
  expect([40, 180].map((x) => isOnText(slide, shape, { x, y: 45 }))).toEqual([true, false]);
});

test("a selection frame selects a rotated line by its painted position", () => {
  // The line is level on the slide, since its upright box is turned by 90°. Files have such lines.
  const box = { ...frame, ...rect(100, 0, 20, 200), rotationDeg: 90 };
  const line = { sourceId: "a", type: "connector", box } as unknown as RenderNode;
  expect([rect(0, 80, 220, 40), rect(90, 0, 40, 200)].map((drawn) => elementsWithin(drawn, [line]))).toEqual([
    ["a"],
    [],
  ]);
});

test("a turned frame is resized about the corner opposite the dragged one", () => {
  const turned = { ...frame, rotationDeg: 30 };
  const after = resized(turned, { x: 1, y: 1 }, { x: 40, y: 70 });
  expect(outOfFrame(after, { x: 0, y: 0 })).toEqual(close(outOfFrame(turned, { x: 0, y: 0 })));
  const held = outOfFrame(turned, { x: 200, y: 100 });
  expect(outOfFrame(after, { x: after.w, y: after.h })).toEqual(close({ x: held.x + 40, y: held.y + 70 }));
});

test("only the dragged side snaps to the length of a neighbour", () => {
  const { box } = matchSizeBoundBox(frame, { x: -1, y: 0 }, [rect(500, 0, 204, 103)], 6);
  expect(box).toMatchObject(rect(6, 20, 204, 100));
});

test("a frame in a rotated and mirrored group is converted to slide coordinates and back", () => {
  const group = { ...frame, rotationDeg: 40, flipH: true };
  const member = { ...frame, ...rect(5, 15, 30, 50), rotationDeg: 25 };
  const onSlide = frameOutOfGroup(group, member);
  const corner = { x: 30, y: 0 };
  expect(outOfFrame(onSlide, corner)).toEqual(close(outOfFrame(group, outOfFrame(member, corner))));
  expect(frameIntoGroup(group, onSlide)).toEqual({ ...member, ...close(member) });
});

test.each([
  ["line", { x: 100, y: 10 }, { w: 100, h: 0 }],
  ["line", { x: -50, y: -55 }, { ...rect(-53, -53, 53, 53), flipH: true, flipV: true }],
  ["rect", { x: 30, y: -10 }, rect(0, -30, 30, 30)],
])("with Shift, a %s drawn to %o", (kind, end, drawn) => {
  expect(drawnInsertRect(kind, { x: 0, y: 0 }, end, true)).toMatchObject(drawn);
});

test("an adjust handle that isn't moved changes nothing", () => {
  for (const [preset, handles] of PRESET_HANDLES) {
    const adjust = Object.assign({}, ...handles.map(({ defaults }) => defaults));
    const measures = measuresOf({ w: 230, h: 140 }, adjust);
    for (const handle of handles)
      expect(adjust, preset).toMatchObject(handle.valuesAt(handle.position(measures), measures));
  }
});

test.each([
  ["separate notches", [120, 120, -120], 100, [1, 1, -1]],
  ["a wheel that spins", [120, 120, 120, 120], 8, [1, 0, 0, 0]],
  ["a touchpad, there and back", [20, 20, 20, 20, 20, 20, -30, -30], 16, [0, 0, 1, 0, 0, 0, 0, -1]],
])("wheel steps of %s", (_, deltas, gapMs, steps) => {
  const { feed } = createWheelStepFilter();
  expect(deltas.map((delta, index) => feed(delta, index * gapMs))).toEqual(steps);
});
