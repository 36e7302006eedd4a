import { expect, test } from "vitest";
import { presetTextMargins } from "../portable.ts";

const WIDE = { w: 200, h: 100 };

test.each([
  ["ellipse", undefined, [29.29, 14.64, 29.29, 14.64]],
  ["triangle", undefined, [50, 50, 50, 0]],
  ["triangle", { adj: 0 }, [0, 50, 100, 0]],
  ["hexagon", undefined, [25, 12.5, 25, 12.5]],
  ["rightArrow", undefined, [0, 25, 25, 25]],
  ["leftArrow", { adj1: 100000, adj2: 50000 }, [50, 0, 0, 0]],
  ["downArrow", undefined, [50, 0, 50, 25]],
  ["chevron", undefined, [50, 0, 50, 0]],
  ["chevron", { adj: 200000 }, [0, 0, 0, 0]],
  ["star5", undefined, [61.8, 38.2, 61.8, 23.61]],
  ["bentUpArrow", undefined, [0, 75, 12.5, 0]],
  ["leftUpArrow", undefined, [12.5, 62.5, 25, 12.5]],
  ["leftRightUpArrow", { adj1: 10000 }, [5, 70, 5, 20]],
  ["corner", { adj1: 30000 }, [0, 70, 0, 0]],
  ["moon", undefined, [29.29, 23.95, 100, 23.95]],
  ["blockArc", undefined, [0, 0, 0, 50]],
  ["blockArc", { adj1: 13500000, adj2: 18900000 }, [55.28, 0, 55.28, 73.72]],
  ["leftBrace", undefined, [129.29, 2.44, 0, 2.44]],
  ["rightBracket", undefined, [0, 2.44, 58.58, 2.44]],
  ["ellipseRibbon", undefined, [50, 25, 50, 3.13]],
  ["leftRightRibbon", undefined, [50, 16.67, 50, 16.67]],
] as const)("%s %j keeps its text inside", (preset, adjust, [l, t, r, b]) => {
  const margins = presetTextMargins(preset, WIDE, adjust);
  expect(margins?.l).toBeCloseTo(l, 1);
  expect(margins?.t).toBeCloseTo(t, 1);
  expect(margins?.r).toBeCloseTo(r, 1);
  expect(margins?.b).toBeCloseTo(b, 1);
});

test("the text area of a rectangle, an unknown preset and a flat box is the whole box", () => {
  expect([presetTextMargins("rect", WIDE), presetTextMargins("blob", WIDE)]).toEqual([undefined, undefined]);
  expect(presetTextMargins("ellipse", { w: 200, h: 0 })).toBeUndefined();
});
