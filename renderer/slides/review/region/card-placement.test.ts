import { expect, test } from "vitest";
import { placeRegionCard } from "./card-placement.ts";

test.each([
  ["room on every side", [300, 200, 100, 50], { side: "right", top: 200, left: 408, width: 360 }],
  ["little room on the right", [500, 200, 200, 50], { side: "right", left: 708, width: 280 }],
  ["the right edge", [900, 200, 90, 50], { side: "below", top: 258, left: 628 }],
  ["the lower right corner", [900, 500, 90, 90], { side: "left", top: 500, left: 532, width: 360 }],
  ["a band at the bottom", [0, 500, 1000, 50], { side: "above", top: 372, left: 320 }],
  ["a strip left at the bottom", [0, 130, 1000, 400], { side: "below", top: 538 }],
  ["just the card's height left at the top", [0, 130, 1000, 470], { side: "above", top: 2 }],
  ["the whole slide", [0, 0, 1000, 600], { side: "overlay", top: 608 }],
] as const)("the card of a region with %s", (_, [left, top, width, height], place) => {
  expect(placeRegionCard({ left, top, width, height }, 1000, 600)).toMatchObject(place);
});
