import { expect, test } from "vitest";
import type { AnimationInput, AnimationItem } from "../../../../pptx-runtime/contract/index.ts";
import { parseMotionPath, pointAlongPath } from "./motion-path.ts";
import { buildAnimationSteps, computeAnimationStates, targetKey } from "./timeline.ts";

const item = (patch: Partial<AnimationItem>): AnimationInput => ({
  sourceId: "a",
  effect: "fade",
  trigger: "onClick",
  durationMs: 1000,
  delayMs: 0,
  ...patch,
});

test("triggers make steps", () => {
  const steps = buildAnimationSteps([
    item({ trigger: "withPrev", durationMs: 0 }),
    item({}),
    item({ trigger: "afterPrev", delayMs: 200, durationMs: 300 }),
  ]);
  expect(steps).toMatchObject([
    { auto: true, totalMs: 1 },
    { auto: false, totalMs: 1500, items: [{ startMs: 0 }, { startMs: 1200 }] },
  ]);
});

test("a clip is visible before it plays, and the show only waits for its end if another animation follows it", () => {
  const play = item({ media: "play", durationMs: 11_000 });
  const steps = buildAnimationSteps([play, play, item({ trigger: "afterPrev" })]);
  expect(steps.map(({ totalMs }) => totalMs)).toEqual([1, 12_000]);
  expect(computeAnimationStates(steps.slice(0, 1), 0, undefined, 540).size).toBe(0);
});

test("a paragraph can appear and disappear without its shape", () => {
  const steps = buildAnimationSteps([item({ paragraph: 1 }), item({ paragraph: 1, effect: "fadeOut" })]);
  const at = (step: number, time?: number) => computeAnimationStates(steps, step, time, 540);
  expect([at(0), at(0, 500), at(1), at(2)].map((states) => states.get(targetKey("a", 1)))).toMatchObject([
    { hidden: true },
    { hidden: false, opacity: 0.5 },
    { hidden: false, opacity: 1 },
    { hidden: true },
  ]);
  expect(at(0).has("a")).toBe(false);
});

test.each([
  ["M 0 0 L 0.25 0 E", "0,0 0.25,0"],
  ["m 0 0 .5 5e-1", "0,0 0.5,0.5"],
  ["M 0 0 L 1 1 Z 0.3 0.3", "0,0 1,1 0,0"],
  ["3 4 ?", "0,0"],
])("the path %s", (text, points) => {
  expect(
    parseMotionPath(text)
      .map(({ x, y }) => `${x},${y}`)
      .join(" "),
  ).toBe(points);
});

test("an element moves along a path at a constant speed", () => {
  const path = parseMotionPath("M 0 0 L 1 0 1 1");
  expect([0.75, 2].map((share) => pointAlongPath(path, share))).toEqual([
    { x: 1, y: 0.5 },
    { x: 1, y: 1 },
  ]);
});
