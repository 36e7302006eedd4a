import { expect, test } from "vitest";
import { shapeOutlinePath } from "../../../sheet-drawings/index.ts";
import { SHAPE_GALLERY } from "./shape-gallery.tsx";

test("every shape of the gallery has an outline, and is there once", () => {
  const kinds = SHAPE_GALLERY.flatMap(({ shapes }) => shapes);
  expect(kinds.filter((kind, at) => kinds.indexOf(kind) !== at)).toEqual([]);
  expect(kinds.filter((kind) => shapeOutlinePath(kind, 30, 20) === null)).toEqual([]);
  expect(shapeOutlinePath("nothing", 10, 10)).toBeNull();
});

test.each([
  { kind: "roundRect", w: 100, h: 50, path: /^M 8\.33 0 L 91\.67 0 A 8\.33 8\.33 0 0 1 100 8\.33 / },
  { kind: "flowChartTerminator", w: 100, h: 40, path: /^M 16\.09 0 L 83\.91 0 C / },
  { kind: "lineArrowDouble", w: 10, h: 10, path: /^M 0 10 L 10 0 M .* L 10 0 L .* M .* L 0 10 L / },
  { kind: "lineCurved", w: 10, h: 5, path: /^M 0 5 C 6 5 4 0 10 0$/ },
])("the outline of $kind", ({ kind, w, h, path }) => {
  expect(shapeOutlinePath(kind, w, h)).toMatch(path);
});
