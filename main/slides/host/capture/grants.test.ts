import { expect, test } from "vitest";
import { PptxDisplayCaptureBroker } from "./grants.ts";

test.each([
  ["at its last moment", 1, "epoch", 5000, true],
  ["too late", 1, "epoch", 5001, false],
  ["by another view", 2, "epoch", 0, false],
  ["after a reload", 1, "later epoch", 0, false],
])("a grant that is used %s", (_, viewId, viewEpoch, elapsed, isAdmitted) => {
  let now = 100;
  const broker = new PptxDisplayCaptureBroker(() => now);
  const token = broker.grant(1, "epoch", ["window"]);
  now += elapsed;
  expect(broker.spend(viewId, viewEpoch, token)?.kinds).toEqual(isAdmitted ? ["window"] : undefined);
  expect(broker.spend(viewId, viewEpoch, token)).toBeUndefined();
});
