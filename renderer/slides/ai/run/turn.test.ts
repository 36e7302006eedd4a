import { expect, test } from "vitest";
import { removeSent, useAi } from "../store.ts";
import { givenBox } from "../tools/placement.ts";
import { describePresentationState } from "./prompt.ts";
import { doneQueueKeys, type Turn } from "./turn.ts";

test.each([
  [[{}], 5, ["a", "b"], "1 slide.\nCurrent slide: 1.\nSelected editable target ids: a, b. Use"],
  [[], 0, [], "0 slides.\nThe presentation is empty.\nNo editable text target is selected"],
])("the state of a deck of %j", (slides, current, targets, told) => {
  expect(describePresentationState(slides, current, targets)).toContain(told);
});

test.each([{ xPx: 10 }, { xPx: 1, yPx: 0, wPx: 1000, hPx: 500 }, { xPx: 0, yPx: 0, wPx: 10, hPx: 0 }])(
  "the box %j is refused",
  (box) => expect(() => givenBox({ widthPx: 1000, heightPx: 500 }, box)).toThrow("1000×500"),
);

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
