import { expect, test } from "vitest";
import type { RenderNode } from "../../../pptx-runtime/render/portable.ts";
import type { Layout } from "../editor/index.ts";
import { layoutInUse } from "./layout-in-use.ts";

/** A slide of 960 × 540 pixels, 100 EMU each. */
const SIZE = { cx: 96_000, cy: 54_000 };

const slot = (type: string, x: number, y: number, cx: number, cy: number) => ({
  type,
  idx: "",
  x,
  y,
  cx,
  cy,
  hint: "",
});
const layout = (path: string, placeholders: Layout["placeholders"]): Layout => ({
  path,
  name: path,
  layoutType: "obj",
  placeholders,
});
const [title, body] = [slot("title", 5000, 2000, 80_000, 9000), slot("body", 5000, 15_000, 80_000, 30_000)];
const [left, right] = [slot("body", 5000, 15_000, 39_000, 30_000), slot("body", 46_000, 15_000, 39_000, 30_000)];
const LAYOUTS = [layout("blank", []), layout("title", [title]), layout("content", [title, body])];
const BOTH = [...LAYOUTS, layout("two", [title, left, right])];

function node(x: number, y: number, w: number, h: number): RenderNode {
  const box = { x, y, w, h, rotationDeg: 0, flipH: false, flipV: false, centerX: x + w / 2, centerY: y + h / 2 };
  return { type: "group", id: "", sourceId: "", box, children: [] };
}

const TITLE = node(50, 20, 800, 90);

test.each([
  ["its placeholders", LAYOUTS, [TITLE, node(50, 150, 800, 300)], "content"],
  ["a table in the place of one", LAYOUTS, [TITLE, node(50, 150, 800, 90)], "content"],
  ["a picture in the place of one", LAYOUTS, [TITLE, node(200, 150, 500, 300)], "content"],
  ["shapes elsewhere", LAYOUTS, [TITLE, node(100, 200, 90, 90)], "title"],
  ["two columns", BOTH, [TITLE, node(50, 150, 390, 300), node(460, 150, 390, 300)], "two"],
  ["nothing", LAYOUTS, [], undefined],
  ["layouts that are alike", [...LAYOUTS, layout("other", [title, body])], [TITLE, node(50, 150, 800, 300)], undefined],
])("a slide's layout is told by %s", (_, layouts, nodes, path) => {
  const slide = { widthPx: 960, heightPx: 540, scale: 1, background: { kind: "none" as const }, nodes };
  expect(layoutInUse(slide, layouts, SIZE)?.path).toBe(path);
});
