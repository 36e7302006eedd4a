import { expect, test } from "vitest";
import { solveFor } from "./solve.ts";

test.each([
  ["a line", (x: number) => 3 * x - 7, 20, 0, 9],
  ["a monthly payment", (x: number) => (x * 0.005) / (1 - 1.005 ** -360), 2000, 1, 333_583.23],
  ["a curve with a flat start", (x: number) => x ** 3, 27, 0, 3],
  ["steps down", (x: number) => 100 / x, 4, 1, 25],
  ["only where there is a value", (x: number) => Math.sqrt(x - 1), 3, 5, 10],
])("%s", async (_, compute, goal, start, answer) => {
  expect(await solveFor(goal, start, async (x) => compute(x))).toBeCloseTo(answer, 1);
});

test("no answer where there is none", async () => {
  expect(await solveFor(-4, 3, async (x) => x * x)).toBeUndefined();
  expect(await solveFor(1, 3, async () => Number.NaN)).toBeUndefined();
});
