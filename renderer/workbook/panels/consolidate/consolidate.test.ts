import { expect, test } from "vitest";
import { openLargeList } from "../testing/large-list.ts";
import { consolidate } from "./consolidate.ts";

test("labels that aren't loaded don't count as empty", async () => {
  const { context, target } = await openLargeList(250_000);
  const request = { function: "sum", ranges: ["A1:B250000"], byLabels: true } as const;
  await expect(consolidate(context, target, request)).rejects.toThrow("A1:B250000");
  expect(target.sheet.getRange("A2").getRawValue()).toBeNull();
});

test.each([true, false])("consolidating copies headings as texts, by labels: %s", async (byLabels) => {
  const { context, target } = await openLargeList(20);
  const { sheet } = target;
  const month = (units: number, price: number) => [
    ["Item", "Units", "Price"],
    ["Tea", units, price],
  ];
  sheet.getRange("D1:F2").setValues(month(2, 3));
  sheet.getRange("D4:F5").setValues(month(4, 5));
  const whole = { ...context, lazyWorkbookRef: { current: { ...context.lazyWorkbookRef.current, formulaMode: true } } };
  const range = sheet.getRange("H1");
  const request = { function: "sum", ranges: ["D1:F2", "D4:F5"], byLabels } as const;
  await consolidate(whole, { ...target, range, ranges: [range.getRange()] }, request);
  const written = sheet.getRange("H1:J2");
  expect(written.getRawValues().map((row) => row[0])).toEqual(["Item", "Tea"]);
  expect(written.getRawValues()[0]).toEqual(["Item", "Units", "Price"]);
  expect(written.getFormulas()[1]?.[1]).toMatch(/^=SUM/);
});

test("labels with comparison signs and wildcards are matched literally", async () => {
  const { context, target } = await openLargeList(20);
  const { sheet } = target;
  const labels = ["<30天", ">90天", "A*", "AB", "10~20万", "B?", "=坏账"];
  sheet.getRange("D1:E7").setValues(labels.map((label, at) => [{ v: label, t: 1 }, { v: 10 ** at }]));
  const whole = { ...context, lazyWorkbookRef: { current: { ...context.lazyWorkbookRef.current, formulaMode: true } } };
  const range = sheet.getRange("H1");
  const request = { function: "sum", ranges: ["D1:E7"], byLabels: true } as const;
  await consolidate(whole, { ...target, range, ranges: [range.getRange()] }, request);
  expect(sheet.getRange("H1:H7").getRawValues().flat()).toEqual(labels);
  await expect.poll(() => sheet.getRange("I1:I7").getRawValues().flat()).toEqual(labels.map((_, at) => 10 ** at));
});

test("dates as labels are matched by their full value, even if only the month is shown", async () => {
  const { context, target } = await openLargeList(20);
  const { sheet } = target;
  const days = sheet.getRange("D1:E3").setValues([
    [46_030, 1],
    [46_031, 2],
    [46_030, 4],
  ]);
  sheet.getRange("D1:D3").setNumberFormat("yyyy-mm");
  const whole = { ...context, lazyWorkbookRef: { current: { ...context.lazyWorkbookRef.current, formulaMode: true } } };
  const range = sheet.getRange("H1");
  const request = { function: "sum", ranges: [days.getA1Notation()], byLabels: true } as const;
  await consolidate(whole, { ...target, range, ranges: [range.getRange()] }, request);
  expect(sheet.getRange("H1:H3").getRawValues()).toEqual([[46_030], [46_031], [null]]);
  expect(sheet.getRange("H1").getNumberFormat()).toBe("yyyy-mm");
});
