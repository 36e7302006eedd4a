import { expect, test } from "vitest";
import { pageOf, panel, text } from "../../../../pptx-runtime/analysis/testing/pages.ts";
import { removeSent, useAi } from "../store.ts";
import { freeBox, resolvePlacementBox } from "../tools/placement.ts";
import { describePresentationState } from "./prompt.ts";
import { doneQueueKeys, type Turn } from "./turn.ts";

test.each([
  [[{}], 5, ["a", "b"], "1 slide.\nCurrent slide: 1.\nSelected editable target ids: a, b. Use"],
  [[], 0, [], "0 slides.\nThe presentation is empty.\nNo editable text target is selected"],
])("the state of a deck of %j", (slides, current, targets, told) => {
  expect(describePresentationState(slides, current, targets)).toContain(told);
});

test.each([
  [{}, { xPx: 200, yPx: 100, wPx: 600, hPx: 300 }],
  [{ xPx: 10 }, undefined],
  [
    { xPx: 0, yPx: 0, wPx: 1000, hPx: 500 },
    { xPx: 0, yPx: 0, wPx: 1000, hPx: 500 },
  ],
  [{ xPx: 1, yPx: 0, wPx: 1000, hPx: 500 }, undefined],
  [{ xPx: 0, yPx: -1, wPx: 10, hPx: 10 }, undefined],
  [{ xPx: 0, yPx: 0, wPx: 10, hPx: 0 }, undefined],
])("the placement %j", (given, box) => {
  expect(resolvePlacementBox({ widthPx: 1000, heightPx: 500 }, given)).toEqual(box);
});

test("an element without a position is placed beside the others, and not at all if the slide is full", async () => {
  const title = text(2, [80, 40, 1120, 80], "Title");
  const box = freeBox(await pageOf([title, panel(3, [80, 160, 500, 480])]));
  expect(box?.xPx).toBeGreaterThanOrEqual(580);
  expect(box?.yPx).toBeGreaterThanOrEqual(120);
  expect((box?.xPx ?? 0) + (box?.wPx ?? 0)).toBeLessThanOrEqual(1280 * 0.96);
  expect(freeBox(await pageOf([title, panel(3, [80, 140, 1120, 520])]))).toBeUndefined();
});

test("text that is typed while a request is being prepared is kept for the next one", () => {
  useAi.setState({ draft: "短些再加一页" });
  removeSent({ draft: "短些", attachments: [] });
  expect(useAi.getState().draft).toBe("再加一页");
});

test("a queue item is done only when all its elements have changed", () => {
  const queueItems: Turn["queueItems"] = [
    { key: "both", targetIds: ["a", "b"] },
    { key: "one", targetIds: ["a"] },
  ];
  expect(doneQueueKeys({ queueItems, mutatedIds: new Set(["a"]) })).toEqual(["one"]);
});
