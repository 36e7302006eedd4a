import type { Display } from "@quorvel/desktop";
import { expect, test } from "vitest";
import { boundsWithoutMessages, boundsWithRoom, restingBounds } from "./placement.ts";

const display = (id: number, x: number, height: number): Display => {
  const workArea = { x, y: 0, width: 1920, height };
  return { id, label: "", bounds: workArea, workArea, scaleFactor: 1, isPrimary: id === 1 };
};
const displays = [display(1, 0, 1040), display(2, 1920, 2000)];
const corner = { x: 1660, y: 816, width: 252, height: 216 };

test.each([
  ["nothing", undefined, corner],
  ["a removed display", { displayId: 3, ...corner, x: 5000 }, corner],
  ["a damaged record", { displayId: 1, x: "left" }, corner],
  ["a place", { displayId: 1, ...corner, x: 300, y: 400 }, { ...corner, x: 300, y: 400 }],
  // The pet's feet stay in place, although it is larger on this display.
  [
    "a place on a higher display",
    { displayId: 2, ...corner, x: 2500, y: 700 },
    { x: 2401, y: 511, width: 450, height: 405 },
  ],
  ["a place beyond the edge", { displayId: 1, ...corner, x: 1900, y: -50 }, { ...corner, x: 1668, y: 0 }],
])("%s is stored", (_, stored, bounds) => {
  expect(restingBounds(stored, displays)).toEqual(bounds);
});

test("the window grows upwards from the pet, stays on the display, and returns to its place", () => {
  const area = { x: 0, y: 0, width: 1920, height: 1040 };
  const grown = boundsWithRoom(corner, { width: 398, height: 300 }, area);
  expect(grown).toEqual({ x: 1522, y: 516, width: 398, height: 516 });
  const middle = { ...corner, x: 800 };
  expect(boundsWithoutMessages(boundsWithRoom(middle, { width: 398, height: 300 }, area), area)).toEqual(middle);
  const small = { ...area, width: 1280, height: 680 };
  expect(boundsWithRoom(corner, { width: 398, height: 2000 }, small).height).toBe(546);
});
