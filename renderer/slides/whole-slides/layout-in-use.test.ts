import { expect, test } from "vitest";
import type { Layout } from "../editor/index.ts";
import { designsFor, layoutAfter } from "./layout-in-use.ts";

const slot = { type: "title", idx: "", x: 0, y: 0, cx: 9000, cy: 900, hint: "" };
const layout = (layoutType: string, placeholders = [slot]): Layout => ({
  path: layoutType,
  name: layoutType,
  layoutType,
  placeholders,
});
const LAYOUTS = [layout("title"), layout("blank", []), layout("twoObj"), layout("obj")];

test.each([
  ["a slide of two columns", LAYOUTS, "twoObj", "twoObj"],
  ["a title slide", LAYOUTS, "title", "obj"],
  ["a title slide by its places", [layout("tx", [slot, { ...slot, type: "subTitle" }]), ...LAYOUTS], "tx", "obj"],
  ["an empty slide", LAYOUTS, "blank", "obj"],
  ["a slide without a layout", LAYOUTS, undefined, "obj"],
  ["a title slide, where no layout has content", LAYOUTS.slice(0, 2), "title", "title"],
])("after %s comes the right layout", (_, layouts, layoutPath, next) => {
  const slide = { widthPx: 960, heightPx: 540, scale: 1, background: { kind: "none" as const }, nodes: [], layoutPath };
  expect(layoutAfter(slide, layouts)?.path).toBe(next);
});

test("the slide's own design is listed first, and is the only one with layouts that aren't in the file yet", () => {
  const under = (masterPath: string, ...paths: string[]) =>
    paths.map((path) => ({ ...layout("obj"), path, masterPath, design: masterPath }));
  const layouts = [
    ...under("A", "ppt/a", "builtin:x"),
    ...under("B", "ppt/b", "builtin:x"),
    ...under("C", "builtin:x"),
  ];
  const slide = { widthPx: 960, heightPx: 540, scale: 1, background: { kind: "none" as const }, nodes: [] };
  const designs = designsFor({ ...slide, layoutPath: "ppt/b" }, layouts);
  expect(designs.map(({ name, layouts: own }) => [name, ...own.map(({ path }) => path)])).toEqual([
    ["B", "ppt/b", "builtin:x"],
    ["A", "ppt/a"],
  ]);
  expect(layoutAfter({ ...slide, layoutPath: "ppt/b" }, layouts)?.masterPath).toBe("B");
});
