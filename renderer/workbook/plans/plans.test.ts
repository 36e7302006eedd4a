import { expect, test } from "vitest";
import type { WorkbookOperation } from "../../../shared/workbook/index.ts";
import type { CellRecord } from "../reading/area-cells.ts";
import { formulaObjection } from "./formula-form.ts";
import { buildPlanPreview, summarisePlanPreview } from "./preview.ts";
import { checkCopyRange, checkFillRange, checkSetRange } from "./range-checks.ts";
import { planSortRange, type SortSpec } from "./sorting.ts";

const sheetId = "s";

test.each([
  ["A2:C2", "A2:C100", undefined],
  ["A2:C2", "A1:C100", /overlap — start the target at the source cell/],
  ["A2:B2", "A3:C10", /A3:C10 \(8×3\) is not a whole multiple of source A2:B2 \(1×2\)/],
  ["A1:B1001", "D1:E1001", /more than 2000 cells/],
  ["A1", "B1:B200001", /more than 200,000 cells/],
])("fill %s into %s", (source, target, refusal) => {
  const check = () => checkFillRange({ op: "fill_range", sheetId, source, target });
  if (refusal) expect(check).toThrow(refusal);
  else expect(check).not.toThrow();
});

test.each([
  ["A1:F5", "H1", undefined, undefined],
  ["A1:F5", "H1:H5", undefined, /target H1:H5 does not match the source's size/],
  ["A1:F5", "C3", undefined, /overlap — choose a destination outside/],
  ["A1:F5", "C3", "other", undefined],
])("copy %s to %s, from sheet %s", (source, target, sourceSheetId, refusal) => {
  const check = () =>
    checkCopyRange({ op: "copy_range", sheetId, source, target, ...(sourceSheetId && { sourceSheetId }) });
  if (refusal) expect(check).toThrow(refusal);
  else expect(check).not.toThrow();
});

test.each([
  [{ values: [[1, 2], [3]], start: "A1" }, /row 1 has 2 cell\(s\) but row 2 has 1\. Use null/],
  [{ values: [[1]] }, /needs "start"/],
  [
    {
      values: [
        [1, 2],
        [3, 4],
      ],
      start: "B2",
      range: "C2:D3",
    },
    /disagree on the top-left cell/,
  ],
  [{ values: [[1, 2]], range: "B2:C3" }, /B2:C3 spans 2×2 cells but values is 1 row\(s\) × 2 cell\(s\)/],
])("values that don't fit the range are refused: %j", (fields, refusal) => {
  expect(() => checkSetRange({ op: "set_range", sheetId, ...fields })).toThrow(refusal);
});

const cells = (record: Record<string, CellRecord["value"] | CellRecord>) => (address: string) => {
  const cell = record[address] ?? null;
  return typeof cell === "object" && cell !== null ? cell : { value: cell };
};
const sorted = (keys: readonly CellRecord["value"][], spec: Partial<SortSpec> = {}) => {
  const read = cells(Object.fromEntries(keys.map((key, at) => [`B${at + 1}`, key])));
  const range = `B1:B${keys.length}`;
  const changes = planSortRange({ range, byColumn: "B", hasHeader: false, ascending: true, ...spec }, read);
  const after = new Map(changes.map((change) => [change.address, change.after]));
  return keys.map((key, at) => (after.has(`B${at + 1}`) ? after.get(`B${at + 1}`) : key));
};

test("numbers come before texts, texts before booleans, and empty cells last either way", () => {
  const keys = [true, "b", null, "a10", 3, "A2", 1];
  expect(sorted(keys)).toEqual([1, 3, "A2", "a10", "b", true, null]);
  expect(sorted(keys, { ascending: false })).toEqual([true, "b", "a10", "A2", 3, 1, null]);
  const texts = ["10号", "3号", "Zoe", "产品1", "产品A", "产品一", "华北", "华东"];
  expect(sorted(texts.toReversed())).toEqual(["3号", "10号", ...texts.slice(2)]);
  expect(sorted(["Head", 2, 1], { hasHeader: true })).toEqual(["Head", 1, 2]);
});

test("what a sort refuses", () => {
  expect(() => sorted(["Head", 1], { hasHeader: true })).toThrow("at least two data rows");
  expect(() => sorted([1, 2], { byColumn: "C" })).toThrow("Sort column C is outside the range B1:B2.");
  const read = cells({ B1: 1, B2: { value: 1, formula: "=B1" } });
  expect(() => planSortRange({ range: "B1:B2", byColumn: "B", hasHeader: false, ascending: true }, read)).toThrow(
    "contains a formula at B2 —",
  );
  expect(() => sorted([1, 2], { range: "A1:XFD1048576" })).toThrow("more than 200,000 cells");
});

const summary = (...operations: WorkbookOperation[]) =>
  summarisePlanPreview(
    buildPlanPreview(
      { transactionId: "t", baseRevision: 1, operations },
      cells({ A1: "old", A2: { value: 4, formula: "=A3*2" } }),
      () => "Sheet1",
    ),
  );

test("a plan's changes only contain the final content of each cell", () => {
  const written = summary(
    { op: "set_range", sheetId, start: "A1", values: [["old", null, 7]] },
    { op: "set_formula", sheetId, address: "B1", formula: "=C1" },
    { op: "set_cell", sheetId, address: "C1", value: 8 },
  );
  expect(written).toBe("B1: (empty) → =C1; C1: (empty) → 8");
});

test("a plan in one line", () => {
  expect(
    summary(
      { op: "set_cell", sheetId, address: "A1", value: 5 },
      { op: "set_formula", sheetId, address: "A2", formula: "=A1" },
      { op: "delete_cols", sheetId, column: "Y", count: 3 },
      {
        op: "format_range",
        sheetId,
        range: "A1:B2",
        format: { bold: null, italic: false, border: { type: "none" }, fontSize: 12 },
      },
      { op: "set_data_validation", sheetId, range: "C1", validation: { kind: "list", values: [..."abcdefg"] } },
      { op: "rename_sheet", sheetId, name: " Sales " },
    ),
  ).toBe(
    "Delete columns Y–AA; Validation on C1: list (a, b, c, d, e, …) | A1:B2: clear bold, no italic, clear borders, size 12 | " +
      'A1: "old" → 5; A2: =A3*2 [4] → =A1 | sheet Sheet1 → Sales',
  );
  expect(summary()).toBe("(no changes)");
  const values = Array.from({ length: 25 }, () => [1]);
  expect(summary({ op: "set_range", sheetId, start: "D1", values })).toMatch(/D20: \(empty\) → 1; …5 more cells$/);
});

test("formulas with invalid syntax are refused", () => {
  const good = ["=SUM(A1:B2)*{1,2;3,4}", `='It''s (new'!A1&"(" & "say ""hi"""`, "=Table1[[#All],[a(b]]+5%", "=A1#"];
  const bad = ["=SUM(A1", "=A1)", '="open', "=A1+", "=", "=IF(A1,{1,2)", "=IF(A1;1;2)", "=SUM（B2：B4）"];
  expect(good.map(formulaObjection)).toEqual(good.map(() => undefined));
  expect(bad.map(formulaObjection)).not.toContain(undefined);
});
