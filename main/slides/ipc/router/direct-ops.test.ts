import { expect, test } from "vitest";
import { opEditOf } from "./direct-ops.ts";

test("a model's transaction is applied with the options that keep differences in font size", () => {
  const ops = [{ op: "setFont", target: { slide: 0, el: "sp_1" }, font: { fontSizePt: 20 } }];
  const edit = opEditOf("applyTxn", { ops, isByModel: true, keepsOthers: true }, { cx: 1, cy: 1 });
  expect(edit).toEqual({ commands: [{ ...ops[0], keepsSteps: true }], isByModel: true, keepsOthers: true });
});
