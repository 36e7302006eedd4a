import { expect, test } from "vitest";
import { ShowInk } from "./ink.ts";

const MOVE = { type: "stroke-move", x: 1, y: 1 } as const;

test.each([
  { limit: "strokes", strokes: 257, points: 1, kept: 256, last: "snapshot" },
  { limit: "points in a stroke", strokes: 1, points: 4097, kept: 1, last: "nothing" },
  { limit: "points in all", strokes: 65, points: 4096, kept: 64, last: "event" },
])("the ink has a limit of $limit, and the oldest strokes are removed", ({ strokes, points, kept, last }) => {
  const ink = new ShowInk();
  let told = ink.take(MOVE);
  expect(told).toBe("nothing");
  for (let x = 0; x < strokes; x++) {
    told = ink.take({ type: "stroke-start", x, y: 0, color: "red" });
    for (let point = 1; point < points; point++) told = ink.take(MOVE);
  }
  expect([told, ink.strokes.length, ink.strokes[0]?.points[0]?.x]).toEqual([last, kept, strokes - kept]);
});
