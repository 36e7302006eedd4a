import { expect, test } from "vitest";
import { dateOfDay } from "./updating-dates.ts";

test.each([
  ["2024/5/4", "2026/12/27"],
  ["2024年5月4日", "2026年12月27日"],
  ["2024年5月4日星期六", "2026年12月27日星期日"],
  ["May 4, 2024", "December 27, 2026"],
  ["4 May 2024", "27 December 2026"],
  // The first date is ambiguous, and the second one is in an unknown language.
  ["4/5/2024", "4/5/2024"],
  ["4 mei 2024", "4 mei 2024"],
])("%s becomes %s", (text, now) => {
  expect(dateOfDay(text, new Date(2026, 11, 27))).toBe(now);
});
