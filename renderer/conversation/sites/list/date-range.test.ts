import { expect, test } from "vitest";
import { isWithin, resolveSiteDateRange } from "./date-range.ts";

/** In China, this is already the 16th. */
const NOW = Date.UTC(2024, 2, 15, 20);

test.each([
  ["all", undefined, undefined],
  ["monthToDate", "2024-03-01", "2024-03-16"],
  ["week", "2024-03-10", "2024-03-16"],
  ["month", "2024-02-16", "2024-03-16"],
  ["quarter", "2023-12-18", "2024-03-16"],
  [{ from: "2024/03/05", to: "2024-03-09" }, "2024-03-05", "2024-03-09"],
] as const)("%j is from %s to %s", (range, from, to) => {
  expect(resolveSiteDateRange(range, NOW)).toEqual({ from, to });
});

test("both ends belong to a range, and an open end has no bound", () => {
  expect([isWithin(NOW, { from: "2024-03-16", to: "2024-03-16" }), isWithin(NOW, { to: "2024-03-15" })]).toEqual([
    true,
    false,
  ]);
  expect(isWithin(NOW, { from: "2024-03-01", to: "" })).toBe(true);
});
