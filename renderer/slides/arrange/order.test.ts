import { expect, test } from "vitest";
import { restackingOrder } from "./order.ts";

test.each([
  ["front", "ac", "ac"],
  ["front", "ad", "ad"],
  ["front", "cd", ""],
  ["back", "bd", "db"],
  ["forward", "ab", "ba"],
  ["forward", "acd", "a"],
  ["backward", "acd", "cd"],
] as const)("to send %s the elements %s of abcd, %j are moved", (dir, chosen, moved) => {
  expect(restackingOrder([..."abcd"], [...chosen], dir).join("")).toBe(moved);
});
