import { expect, test } from "vitest";
import type { CellScalar } from "../../../shared/workbook/index.ts";
import { evalCalcFormula, parseCalcFormula } from "./calculated-fields.ts";
import { computePivot, type PivotPlan } from "./compute.ts";
import { exactBucketIndex, groupKeyOfValue, monthOfValue } from "./groupings.ts";

const source = (rows: readonly (readonly CellScalar[])[]) =>
  rows.map((row) => row.map((value) => ({ value, text: String(value ?? "") })));
const SALES = source([
  ["Region", "Item", "Units", "Price"],
  ["West", "Pen", 3, 2],
  ["East", "Pen", 5, 1],
  ["West", "Cup", 4, 10],
  ["West", "Pen", 1, 4],
]);
const valuesOf = (plan: PivotPlan) => computePivot(SALES, plan).cells.map((row) => row.map(({ value }) => value));
const units = { fieldIndex: 2, agg: "sum" } as const;

test("groups with their subtotals, and a total of all", () => {
  expect(valuesOf({ rowFieldIndices: [0, 1], values: [units, { fieldIndex: 3, agg: "average" }] })).toEqual([
    ["Region", "Item", "求和项:Units", "平均值项:Price"],
    ["East", "Pen", 5, 1],
    ["East", "小计", 5, 1],
    ["West", "Cup", 4, 10],
    [null, "Pen", 4, 3],
    ["West", "小计", 8, 16 / 3],
    ["总计", null, 13, 17 / 4],
  ]);
});

test("empty rows of whole columns show no values, unlike records with an empty name", () => {
  const empty = source([[null, null, null, null]]);
  const plan: PivotPlan = { rowFieldIndices: [0], columnFieldIndices: [1], values: [units] };
  const cellsOf = (rows: typeof SALES) => computePivot(rows, plan).cells.map((row) => row.map(({ value }) => value));
  expect(cellsOf([...SALES, ...empty, ...empty]).slice(1)).toEqual([
    ["Region", "Cup", "Pen", "(空白)", "总计"],
    ["East", null, 5, null, 5],
    ["West", 4, 4, null, 8],
    ["(空白)", null, null, null, null],
    ["总计", 4, 9, null, 13],
  ]);
  expect(cellsOf([...SALES, ...source([[null, "Pen", 2, 1]])]).at(-2)).toEqual(["(空白)", null, 2, 2]);
});

test("values by column field can be shown as percentages of their row", () => {
  const { cells, layout } = computePivot(SALES, {
    rowFieldIndices: [0],
    columnFieldIndices: [1],
    values: [{ ...units, showDataAs: "percentOfRow" }],
    filters: [{ kind: "label", field: 0, op: "beginsWith", value: "w" }],
  });
  expect(cells.map((row) => row.map(({ value }) => value))).toEqual([
    ["求和项:Units", "Item", null, null],
    ["Region", "Cup", "Pen", "总计"],
    ["West", 0.5, 0.5, 1],
    ["总计", 0.5, 0.5, 1],
  ]);
  expect(layout).toMatchObject({
    rowItems: ["East", "West"],
    rowHiddenItems: [[0]],
    rowLines: [{ t: "data", members: [1] }],
  });
});

test("each group of columns has all members, also those without data", () => {
  const plan: PivotPlan = { rowFieldIndices: [3], columnFieldIndices: [0, 1], values: [units] };
  expect(computePivot(SALES, plan).layout.colLines).toEqual([
    { t: "data", members: [0, 0] },
    { t: "data", members: [0, 1] },
    { t: "default", members: [0] },
    { t: "data", members: [1, 0] },
    { t: "data", members: [1, 1] },
    { t: "default", members: [1] },
  ]);
  expect(valuesOf(plan).at(-1)).toEqual(["总计", null, 5, 5, 4, 4, 8, 13]);
});

test("a pivot table that is too large for a file is refused, and labels that are too long are shortened", () => {
  const rowsOf = (count: number) => source([["Id"], ...Array.from({ length: count }, (_, at) => [`${at}`])]);
  const byId: PivotPlan = { rowFieldIndices: [0], values: [{ fieldIndex: 0, agg: "count" }] };
  expect(() => computePivot(rowsOf(10_001), byId)).toThrow("more rows or columns");
  const long = "x".repeat(300);
  expect(computePivot(source([["Id"], [long], ["Pen"], ["PEN"]]), byId).layout.rowItems).toEqual([
    "Pen",
    long.slice(0, 255),
  ]);
});

test("a value filter keeps the items with the largest values", () => {
  const filters = [{ kind: "value", field: 1, dataField: 0, op: "top", count: 1 }] as const;
  expect(valuesOf({ rowFieldIndices: [1], values: [units], filters: [...filters] }).slice(1)).toEqual([
    ["Pen", 9],
    ["总计", 9],
  ]);
});

test("calculated fields", () => {
  const compute = (formula: string) =>
    evalCalcFormula(
      parseCalcFormula(formula, ["Unit Price", "Qty", "It's"]),
      (name) => ({ "Unit Price": 4, Qty: 3 })[name] ?? null,
    );
  expect(["-2*(Qty+'unit price')/2", "Qty-'It''s'", "-(Qty/0)", "1.5e1"].map(compute)).toEqual([-7, 3, null, 15]);
  for (const [formula, message] of [
    ["'Qty", "Unclosed quote"],
    ["'  '*2", "empty field name"],
    ["Qty ~ 2", 'Unrecognized character in the formula: "~"'],
    ["Nope+1", 'unknown field "Nope"'],
    ["(Qty", "not closed"],
  ] as const)
    expect(() => compute(formula)).toThrow(message);
});

test("dates and numbers in groups", () => {
  expect([60, 61, 2958466, "2024-02", "2024/13/1", true].map(monthOfValue)).toEqual([
    { year: 1900, month: 2 },
    { year: 1900, month: 3 },
    null,
    { year: 2024, month: 2 },
    null,
    null,
  ]);
  expect([exactBucketIndex(0.3, 0, 0.1), exactBucketIndex(-1, 0, 10), exactBucketIndex(0.25, 0, 0.1)]).toEqual([
    3, -1, 2,
  ]);
  const range = { kind: "range", rangeStep: 10 } as const;
  expect(groupKeyOfValue(range, 10)).toEqual({ label: "10-20", sort: 10 });
  expect(groupKeyOfValue(range, "n/a")).toEqual({ label: "n/a", sort: null });
  expect(groupKeyOfValue({ kind: "date", dateUnit: "quarter" }, "2023-02-01").label).toBe("Q1");
});
