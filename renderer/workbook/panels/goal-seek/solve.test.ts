import { expect, test } from "vitest";
import { solveFor } from "./solve.ts";

test.each([
  ["a line", (x: number) => 3 * x - 7, 20, 0, 9],
  ["a monthly payment", (x: number) => (x * 0.005) / (1 - 1.005 ** -360), 2000, 1, 333_583.23],
  ["a curve with a flat start", (x: number) => x ** 3, 27, 0, 3],
  ["steps down", (x: number) => 100 / x, 4, 1, 25],
  ["growth to many millions", (x: number) => 1e6 * (1 + x) ** 10, 2e7, 0.05, 0.3493],
  ["amounts that are rounded", (x: number) => 7 * Math.round(x * 1234.5), 2e7, 1, 2314.4],
  ["only where there is a value", (x: number) => Math.sqrt(x - 1), 3, 5, 10],
])("%s", async (_, compute, goal, start, answer) => {
  const found = await solveFor(goal, start, async (x) => compute(x));
  expect(found?.x).toBeCloseTo(answer, 1);
  expect(found?.value).toBeCloseTo(compute(found?.x ?? 0), 6);
});

test("there is no result if there is no solution", async () => {
  expect(await solveFor(-4, 3, async (x) => x * x)).toBeUndefined();
  expect(await solveFor(1, 3, async () => Number.NaN)).toBeUndefined();
  expect(await solveFor(1000, 3, async (x) => (x > 5 ? 2000 : 1))).toBeUndefined();
});
