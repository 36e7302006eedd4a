import { Path2D } from "@napi-rs/canvas";
import { expect, test, vi } from "vitest";
import type { GroupRenderNode, RenderSlide, ShapeRenderNode } from "../../../../pptx-runtime/render/portable.ts";
import { nodeScratch } from "../../../../pptx-runtime/testing/draw/node-canvas.ts";
import { REST } from "./effects.ts";
import { paintAnimatedNode } from "./paint.ts";
import { type AnimationStates, targetKey } from "./timeline.ts";

vi.stubGlobal("Path2D", Path2D);

const frame = { x: 0, y: 0, w: 60, h: 20, rotationDeg: 0, flipH: false, flipV: false, centerX: 30, centerY: 10 };
const look = { fontFamily: "Arial", fontSizePx: 10, ascentPx: 8, bold: false, italic: false, underline: false };
/** A text without words, so that no font is needed. Its highlight covers the first third of the line. */
const run = { ...look, text: " ", x: 0, widthPx: 20, baselineY: 12, color: "#000000", highlight: "#ff0000" };
const member: ShapeRenderNode = {
  type: "shape",
  id: "member",
  sourceId: "member",
  box: frame,
  fill: { kind: "none" },
  text: {
    lines: [{ runs: [run], top: 0, height: 20, paraStart: true }],
    insets: { l: 0, t: 0, r: 0, b: 0 },
    anchor: "top",
    wrap: true,
    autofit: "none",
    contentHeight: 20,
    fontScale: 1,
  },
};
const group: GroupRenderNode = {
  type: "group",
  id: "group",
  sourceId: "group",
  box: { ...frame, flipH: true },
  children: [member],
};
const slide: RenderSlide = { widthPx: 60, heightPx: 20, scale: 1, background: { kind: "none" }, nodes: [group] };

test.each([
  ["with its shape", undefined],
  ["by itself", 0],
])("a paragraph that is animated %s can be read in a mirrored group", (_, paragraph) => {
  const { ctx } = nodeScratch(60, 20);
  const states: AnimationStates = new Map([[targetKey("member", paragraph), REST]]);
  paintAnimatedNode(ctx, slide, group, states);
  const isPainted = (x: number) => (ctx.getImageData(x, 10, 1, 1).data[3] ?? 0) > 0;
  expect([isPainted(10), isPainted(50)]).toEqual([true, false]);
});
