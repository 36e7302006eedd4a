import { expect, test } from "vitest";
import { paperOf, scaleFor, splitIntoPages } from "./paper.ts";

test("columns are divided into pages by the paper's width and page breaks, and a wider column has its own page", () => {
  expect(splitIntoPages([100, 100, 100, 900, 50, 50], 250, [5])).toEqual([
    [0, 1],
    [2, 2],
    [3, 3],
    [4, 4],
    [5, 5],
  ]);
  expect(splitIntoPages([], 250, [])).toEqual([]);
});

test("a sheet is scaled down to the requested number of pages, and never up", () => {
  const paper = paperOf({ orientation: "landscape", margins: "narrow" });
  const size = { width: 2 * paper.width, height: 3 * paper.height };
  expect(scaleFor({ fitToPage: true }, paper, size)).toBeCloseTo(1 / 3);
  expect(scaleFor({ fitToPage: true, fitToHeight: 0 }, paper, size)).toBeCloseTo(1 / 2);
  expect(scaleFor({ fitToPage: true }, paper, { width: 10, height: 10 })).toBe(1);
  expect(scaleFor({ scale: 80 }, paper, size)).toBe(0.8);
});
