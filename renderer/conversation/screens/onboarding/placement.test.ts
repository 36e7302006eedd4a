import { expect, test } from "vitest";
import { placeTourCard } from "./placement.ts";

const VIEW = { width: 1000, height: 600 };
const CARD = { width: 300, height: 120 };

test.each([
  ["beside a row, level with its middle", { left: 10, top: 200, width: 200, height: 40 }, [226, 160]],
  ["beside a column, level with its top", { left: 10, top: 100, width: 200, height: 400 }, [226, 100]],
  ["on the other side at the right edge", { left: 900, top: 200, width: 90, height: 40 }, [584, 160]],
  ["inside the window where nothing fits", { left: 0, top: 0, width: 1000, height: 600 }, [12, 12]],
] as const)("%s", (_, spot, [left, top]) => {
  expect(placeTourCard(spot, "right", VIEW, CARD)).toEqual({ left, top });
});
