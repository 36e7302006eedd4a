import { beforeEach, expect, it } from "vitest";
import { isShapeElement, type OpenedPptx, openPptx, savePptx } from "../../file/index.ts";
import { shapeXml, themeXml } from "../../testing/index.ts";
import { applyOps } from "../testing/apply-ops.ts";
import { apply, EL, element, on, openSampleDeck, refusalOf, savedXml } from "../testing/sample-deck.ts";

const box = { x: 120, y: 110, cx: 40, cy: 20 };
const { group } = EL;
const line = { color: "#000000", widthEmu: 12700 };
const stops = [{ pos: 0, color: "#FF0000" }];
const points = { p1: { x: 30, y: 0 }, p2: { x: 10, y: 5 } };

const THEME_SHADOW = '<a:effectLst><a:outerShdw blurRad="40000"><a:srgbClr val="000000"/></a:outerShdw></a:effectLst>';
const THEME_SHADOW_DECK = {
  slides: [shapeXml({ preset: "rect" }).replace("</p:spPr>", '$&<p:style><a:effectRef idx="1"/></p:style>')],
  parts: { "ppt/theme/theme1.xml": themeXml().replace("<a:effectLst/>", THEME_SHADOW) },
};

let opened: OpenedPptx;
beforeEach(async () => {
  opened = await openSampleDeck();
});

it.each([
  [on(EL.text, "setTransform", { box: { ...box, x: 0.6 }, rotDeg: -30 }), EL.text, 'rot="-1800000"><a:off x="1" '],
  [on(EL.text, "setTransform", { box }), EL.connector, '<a:off x="140" y="130"/><a:ext cx="360" cy="870"/>'],
  [on(EL.child, "setTransform", { absBox: box, group }), group, '<a:off x="10" y="5"/><a:ext cx="20" cy="10"/>'],
  [
    on(EL.child, "setTransform", { absBox: { ...box, cy: 40 }, rotDeg: 90, group }),
    group,
    '<a:off x="10" y="5"/><a:ext cx="20" cy="20"/>',
  ],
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
  [on(EL.shape, "setEffects", { effects: { shadow: { color: "#000000", algn: "" } } }), EL.shape, '"0" rotWithShape'],
  [on(EL.shape, "setStroke", { stroke: { ...line, widthEmu: 127e6, dash: "" } }), EL.shape, '<a:ln w="20116800">'],
  [on(EL.shape, "setStroke", { stroke: { ...line, gradient: { stops, angleDeg: 90 } } }), EL.shape, 'ang="5400000"'],
  [on(EL.shape, "setStroke", { stroke: { ...line, gradient: { stops: [], angleDeg: 0 } } }), EL.shape, '"000000"'],
  [on(EL.text, "setFont", { font: { fontSizePt: 0.1 } }), EL.text, 'sz="100"'],
  [on(EL.text, "setParagraphFormat", { format: { spaceAfterPt: -5 } }), EL.text, '<a:spcPts val="0"/>'],
  [
    on(EL.text, "setParagraphFormat", { format: { bullet: "char", bulletChar: "", bulletSizePct: 0 } }),
    EL.text,
    '<a:buSzPct val="25000"/><a:buChar char="•"/>',
  ],
])("writes %j", async (op, ref, written) => {
  apply(opened, op);
  expect(await savedXml(opened, ref)).toContain(written);
});

it("a rotated element is flipped in place", () => {
  apply(
    opened,
    on(EL.shape, "setTransform", { box, rotDeg: 90 }),
    on("", "flipElements", { els: [EL.shape], axis: "h" }),
  );
  expect(element(opened, EL.shape).transform).toEqual({ offset: box, rot: 5400000, flipH: true, flipV: false });
});

it("a new fill colour keeps the transparency, also in the model", () => {
  for (const fill of ["#00000033", "#FF0000"]) apply(opened, on(EL.shape, "setFill", { fill }));
  expect(element(opened, EL.shape)).toMatchObject({ fill: { color: "#FF000033" } });
});

it("leaves the links in an element's text when it clears the element's link", async () => {
  const paragraphs = [{ runs: [{ text: "a", link: { kind: "url", url: "https://example.com/" } }] }];
  apply(opened, on(EL.text, "setText", { paragraphs }), on(EL.text, "setLink", { link: null }));
  expect(await savedXml(opened, EL.text)).toContain("<a:hlinkClick");
});

it.each([
  ["keeps a dash of its own", {}, true],
  ["gives it up for a solid line", { dash: "solid" }, false],
])("an outline that changes %s", async (_, dash, isKept) => {
  const dashed =
    '<a:ln><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill><a:custDash><a:ds d="300000" sp="100000"/></a:custDash></a:ln>';
  const deck = { slides: [shapeXml({ preset: "rect" }).replace("</p:spPr>", `${dashed}</p:spPr>`)] };
  const { opened, reopened } = await applyOps(deck, on("e_2", "setStroke", { stroke: { ...line, ...dash } }));
  for (const file of [opened, reopened]) {
    const shape = element(file, "e_2");
    expect(isShapeElement(shape) && shape.stroke?.customDash).toEqual(isKept ? [3, 1] : undefined);
  }
});

it("keeps an arrowhead when the outline changes", () => {
  apply(opened, on(EL.connector, "setStroke", { stroke: line }));
  expect(element(opened, EL.connector)).toMatchObject({ stroke: { width: 12700, tailEnd: { type: "triangle" } } });
});

it.each([
  ["a shape", EL.shape, {}, undefined],
  ["a group's child", EL.child, { group }, "dot"],
])("after a second edit, the model has the same outline of %s as the file", async (_, ref, scope, dash) => {
  const styled = { ...line, dash: "dot", cap: "rnd", join: "bevel", compound: "dbl" };
  for (const stroke of [styled, line]) apply(opened, on(ref, "setStroke", { stroke, ...scope }));
  for (const deck of [opened, await openPptx(await savePptx(opened))]) {
    const holder = element(deck, group);
    const shape = ref === EL.child && holder.type === "group" ? holder.children[0] : element(deck, ref);
    const { fill, ...style } = (isShapeElement(shape) && shape.stroke) || {};
    expect(style).toEqual({ width: 12700, cap: "round", join: "bevel", compound: "dbl", dash });
  }
});

it.each([
  [{ shadow: null }, undefined],
  [{ glow: { color: "#FF0000", radius: 5 } }, 40000],
])("after %j, the theme's shadow is the same in the model and in the file", async (effects, blurRad) => {
  const { opened, reopened } = await applyOps(THEME_SHADOW_DECK, on("e_2", "setEffects", { effects }));
  for (const deck of [opened, reopened]) {
    const shape = element(deck, "e_2");
    expect(isShapeElement(shape) && shape.shadow?.blurRad).toBe(blurRad);
  }
});

it.each([
  [on(EL.text, "setTransform", { box: { ...box, cy: -1 } }), "box.cx and box.cy must not be negative"],
  [on(EL.text, "setLink", { url: "https://example.com/" }), "link is not valid"],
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
