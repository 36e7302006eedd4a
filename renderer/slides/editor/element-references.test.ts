import { expect, test } from "vitest";
import type { RenderNode, RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { resolveElementReference } from "./element-references.ts";

const box = { x: 0, y: 0, w: 1, h: 1, rotationDeg: 0, flipH: false, flipV: false, centerX: 0, centerY: 0 };
const node = (sourceId: string, more = {}): RenderNode => ({ type: "picture", id: "", sourceId, box, ...more });
const group: RenderNode = { type: "group", id: "", sourceId: "g", box, children: [node("member")] };

const SLIDES = [
  [node("a", { durableId: "twice" }), node("logo", { decoration: true })],
  [node("b", { durableId: "twice", durableAliases: ["old"] }), group],
  [],
].map((nodes): RenderSlide => ({ widthPx: 4, heightPx: 3, scale: 1, background: { kind: "none" }, nodes }));

test.each([
  ["b", 0, { ok: true, slideIndex: 1 }],
  ["old", 0, { ok: true, slideIndex: 1 }],
  ["twice", 1, { ok: true, nodes: [{ sourceId: "b" }] }],
  ["twice", 2, { reason: "ambiguous" }],
  ["member", 1, { reason: "nested" }],
  ["logo", 0, { reason: "deleted" }],
])("a reference to %s, made on slide %d", (target, slideIndex, outcome) => {
  expect(resolveElementReference(SLIDES, { targets: [target], slideIndex })).toMatchObject(outcome);
});
