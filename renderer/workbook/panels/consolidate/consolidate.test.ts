import { expect, test } from "vitest";
import { openLargeList } from "../testing/large-list.ts";
import { consolidate } from "./consolidate.ts";

test("labels that are not at hand are not taken for empty ones", async () => {
  const { context, target } = await openLargeList(250_000);
  const request = { function: "sum", ranges: ["A1:B250000"], byLabels: true } as const;
  await expect(consolidate(context, target, request)).rejects.toThrow("A1:B250000");
  expect(target.sheet.getRange("A2").getRawValue()).toBeNull();
});
