import { beforeEach, expect, it } from "vitest";
import type { OpenedPptx } from "../../../pptx-engine/index.ts";
import { apply, EL, element, on, openSampleDeck, refusalOf, savedXml } from "../testing/sample-deck.ts";

const box = { x: 120, y: 110, cx: 40, cy: 20 };
const { group } = EL;
const line = { color: "#000000", widthEmu: 12700 };
const points = { p1: { x: 30, y: 0 }, p2: { x: 10, y: 5 } };

let opened: OpenedPptx;
beforeEach(async () => {
  opened = await openSampleDeck();
});

it.each([
  [on(EL.text, "setTransform", { box: { ...box, x: 0.6 }, rotDeg: -30 }), EL.text, 'rot="-1800000"><a:off x="1" '],
  [on(EL.text, "setTransform", { box }), EL.connector, '<a:off x="140" y="130"/><a:ext cx="360" cy="870"/>'],
  [on(EL.child, "setTransform", { absBox: box, group }), group, '<a:off x="10" y="5"/><a:ext cx="20" cy="10"/>'],
  [on(EL.child, "setTransform", { box, group }), group, '<a:off x="120" y="110"/><a:ext cx="40" cy="20"/>'],
  [on(EL.table, "setTransform", { box, resizeTableGrid: true }), EL.table, '<a:gridCol w="20"/><a:gridCol w="20"/>'],
  [
    on(EL.connector, "setConnectorEndpoints", { ...points, start: null }),
    EL.connector,
    '<p:cNvCxnSpPr><a:endCxn id="3"',
  ],
  [on(EL.connector, "setConnectorEndpoints", points), EL.connector, 'flipH="1"><a:off x="10" y="0"/>'],
  [on("", "flipElements", { els: [EL.child, EL.child, "gone"], axis: "v", group }), group, 'flipV="1"'],
  [
    on(EL.child, "setFill", { fill: { stops: [{ pos: 0, color: "ff000080" }], radial: true }, group }),
    group,
    'path="circle"',
  ],
  [on(EL.childPicture, "setStroke", { stroke: { ...line, dash: "dot" }, group }), group, '<a:prstDash val="dot"/>'],
  [on(EL.shape, "setStroke", { stroke: null }), EL.shape, "<a:noFill/></a:ln>"],
  [on(EL.child, "setShapeAdjust", { adjust: { adj: 5.4 }, group }), group, 'fmla="val 5"'],
  [on(EL.shape, "setEffects", { effects: { shadow: { color: "#000000" } } }), EL.shape, '<a:outerShdw dir="0" '],
])("writes %j", async (op, ref, written) => {
  apply(opened, op);
  expect(await savedXml(opened, ref)).toContain(written);
});

it("flips a turned element where it stands", () => {
  apply(
    opened,
    on(EL.shape, "setTransform", { box, rotDeg: 90 }),
    on("", "flipElements", { els: [EL.shape], axis: "h" }),
  );
  expect(element(opened, EL.shape).transform).toEqual({ offset: box, rot: 5400000, flipH: true, flipV: false });
});

it("keeps an arrowhead when the outline changes", () => {
  apply(opened, on(EL.connector, "setStroke", { stroke: line }));
  expect(element(opened, EL.connector)).toMatchObject({ stroke: { width: 12700, tailEnd: { type: "triangle" } } });
});

it.each([
  [on("x", "setTransform", { absBox: box, group }), 'no child "x" in group'],
  [on(EL.connector, "setConnectorEndpoints", { p1: box }), 'needs "p2": an EMU point {x, y}.'],
  [
    on(EL.connector, "setConnectorEndpoints", { ...points, end: { targetId: EL.text, idx: -1 } }),
    "end must reference an",
  ],
  [on("", "flipElements", { els: ["x", "y"], axis: "h" }), "none of [x, y] are flippable on slide 0."],
  [on(EL.text, "reorderElement", { dir: "back" }), "is already at that extreme."],
  [on("", "groupElements", { els: [EL.text, EL.text] }), "the elements could not be grouped"],
  [
    on(EL.shape, "setCustomGeometry", { customGeometry: { path: "M 0 0 1 1" } }),
    "Error: Freeform paths must start with M",
  ],
  [on(EL.picture, "setShapeGeometry", { prst: "rect" }), "has no preset geometry."],
  [on(EL.shape, "setShapeAdjust", { adjust: {} }), 'needs "adjust"'],
  [on(EL.childPicture, "setFill", { fill: "none", group }), "the child does not support fill."],
  [on(EL.shape, "setStroke", { stroke: { color: "#000000" } }), "stroke.widthEmu is required"],
  [on(EL.shape, "setStroke", { stroke: { ...line, dash: '"/>' } }), "stroke.dash is not valid"],
  [on(EL.picture, "setPictureSrcRect", { srcRect: { l: 0.5, t: 0, r: 0.5, b: 0 } }), "cannot crop the entire image."],
  [on(EL.text, "setTextBodyProps", { props: { vert: "up" } }), '"vert" must be horz/eaVert/vert/vert270/wordArtVert.'],
  [
    on(EL.shape, "setEffects", { effects: { softEdge: "3" } }),
    "must be an EMU number or null — got string. Valid shapes: shadow:",
  ],
  [on(EL.shape, "setEffects", { effects: { glow: { size: 1 } } }), "effects.glow has unknown field(s) [size]"],
  [on(EL.shape, "setEffects", { effects: { glow: { color: "#000000" } } }), "effects.glow.radius is not valid"],
  [on(EL.shape, "setLink", { link: { kind: "slide", slideIndex: 9 } }), "does not accept links."],
  [
    on(EL.shape, "setImageFill", { source: { bytes: new Uint8Array(1), ext: "svg" } }),
    "does not support a picture fill.",
  ],
])("refuses %j", (op, message) => {
  expect(refusalOf(opened, op)).toContain(message);
});
