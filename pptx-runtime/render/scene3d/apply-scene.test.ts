import { expect, test } from "vitest";
import type { Scene3DModel } from "../../file/index.ts";
import type { ShapeRenderNode } from "../tree/index.ts";
import { applyScene3D, flatCameraMirror } from "./index.ts";

const DEPTH = { extrusionEmu: 20 * 9525 };
const turned = (lat: number, lon: number, rev: number) => ({ lat: lat * 60000, lon: lon * 60000, rev: rev * 60000 });

function shown(scene: Scene3DModel, rest: Partial<ShapeRenderNode> = {}, scale = 1): ShapeRenderNode {
  const [w, h] = [100 * scale, 60 * scale];
  const box = { x: 0, y: 0, w, h, rotationDeg: 0, flipH: false, flipV: false, centerX: w / 2, centerY: h / 2 };
  const node: ShapeRenderNode = {
    id: "r_1",
    sourceId: "1",
    type: "shape",
    box,
    fill: { kind: "solid", color: "#808080" },
  };
  return applyScene3D(scene, { ...node, ...rest }, { widthPx: 960 * scale, heightPx: 540 * scale, scale });
}

const faces = (...args: Parameters<typeof shown>) => shown(...args).extrusion?.faces ?? [];

test("a camera that turns in the plane only rotates the box, and an unknown one does nothing", () => {
  const spun = shown({ cameraPreset: "orthographicFront", cameraRot: turned(0, 360, 30) });
  expect([spun.box.rotationDeg, spun.extrusion]).toEqual([-30, undefined]);
  expect(shown({ cameraPreset: "constructor", ...DEPTH })).not.toHaveProperty("extrusion");
});

test("the walls in view are painted before the front", () => {
  expect(faces({ cameraPreset: "isometricLeftDown" })).toHaveLength(1);
  expect(faces({ cameraPreset: "obliqueTopRight", lightRig: "legacyFlat1", ...DEPTH })).toEqual([
    { path: "M 0 0 L 100 0 L 104.24 -4.24 L 4.24 -4.24 Z", color: "#272727" },
    { path: "M 100 0 L 100 60 L 104.24 55.76 L 104.24 -4.24 Z", color: "#272727" },
    { path: "M 0 0 L 100 0 L 100 60 L 0 60 Z", color: "#969696" },
  ]);
});

test("the walls of a hole face into it", () => {
  const pathData = "M 0 0 L 100 0 L 100 60 L 0 60 L 0 0 Z M 40 20 L 60 20 L 60 40 L 40 40 Z";
  const walls = faces({ cameraPreset: "obliqueBottom", ...DEPTH }, { pathData }).slice(0, -1);
  expect(walls.map(({ path }) => path)).toEqual([
    "M 100 60 L 0 60 L 0 66 L 100 66 Z",
    "M 40 20 L 60 20 L 60 26 L 40 26 Z",
  ]);
});

test("bright light saturates, and a fill that is no single colour stays unshaded", () => {
  const scene = { cameraPreset: "isometricLeftDown", lightRig: "brightRoom", ...DEPTH };
  expect(faces(scene, { fill: { kind: "solid", color: "#FFFFFF" } }).at(-1)!.color).toBe("#ffffff");
  const stops = ["#110000", "#220000", "#330000"].map((color, index) => ({ pos: index / 2, color }));
  expect(faces(scene, { fill: { kind: "gradient", stops, angleDeg: 0 } }).at(-1)).toMatchObject({
    front: true,
    color: "#220000",
  });
});

test("a wireframe joins its caps at corners but not along curves", () => {
  const scene = { cameraPreset: "legacyObliqueTopLeft", material: "legacyWireframe", ...DEPTH };
  expect(faces(scene)).toHaveLength(6);
  const wire = { color: "transparent", stroke: "#000000", strokeWidthPx: 1 };
  expect(faces(scene, { presetGeometry: "ellipse" })).toMatchObject([wire, wire]);
});

test("a perspective looks the same at every zoom", () => {
  const corners = (scale: number) =>
    faces({ cameraPreset: "perspectiveRelaxed" }, {}, scale)[0]!
      .path.match(/-?[\d.]+/g)!
      .map((n) => Number(n) / scale);
  expect(corners(4)).toEqual(corners(1).map((value) => expect.closeTo(value, 1)));
});

test.each([
  ["orthographicFront", turned(180, 0, 0), { flipH: false, flipV: true, rotationDeg: 0 }],
  ["orthographicFront", turned(0, -180, 90), { flipH: true, flipV: false, rotationDeg: -90 }],
  ["orthographicFront", turned(0, 0, 0), undefined],
  ["orthographicFront", turned(180, 40, 0), undefined],
  ["perspectiveFront", turned(180, 0, 0), undefined],
  ["obliqueTop", turned(180, 0, 0), undefined],
])("%s at %j mirrors as %j", (cameraPreset, cameraRot, mirror) => {
  expect(flatCameraMirror({ cameraPreset, cameraRot })).toEqual(mirror);
});
