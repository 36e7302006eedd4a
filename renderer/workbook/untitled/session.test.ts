import { expect, test } from "vitest";
import type { WorkbookOperation } from "../../../shared/workbook/index.ts";
import { buildPlanPreview } from "../plans/preview.ts";
import { createSessionEngine } from "./create-session-engine.ts";
import { pruneDefaultSheet } from "./prune-default-sheet.ts";

const sheetId = "sheet-1";

function open() {
  const engine = createSessionEngine((_, address) => (address === "C2" ? 12 : null));
  const plan = (...operations: WorkbookOperation[]) =>
    engine.plan({ dslVersion: 1, transactionId: "t", baseRevision: 0, summary: "", operations });
  const apply = (...operations: WorkbookOperation[]) => engine.apply(plan(...operations)).revision;
  const cells = () => Object.fromEntries(engine.getSnapshot().sheets[0]?.cells ?? []);
  return { engine, plan, apply, cells };
}

const fillUnits: WorkbookOperation = {
  op: "set_range",
  sheetId,
  start: "A1",
  values: [
    ["Q", "Units"],
    ["one", 3],
    ["two", 4],
  ],
};

test("plans change the untitled workbook, and can be undone one by one", () => {
  const { engine, plan, apply, cells } = open();
  apply(
    fillUnits,
    { op: "set_formula", sheetId, address: "C2", formula: "=B2*4" },
    { op: "fill_range", sheetId, source: "C2", target: "C2:C3" },
    { op: "format_range", sheetId, range: "A1:C1", format: { bold: true } },
    { op: "add_chart", sheetId, chartType: "pie", dataRange: "A1:B3", title: "Units" },
  );
  const before = cells();
  apply({ op: "insert_rows", sheetId, row: 2, count: 2 }, { op: "rename_sheet", sheetId, name: "Data" });
  expect(cells()).toMatchObject({ A4: { value: "one" }, C4: { formula: "=B4*4" }, C5: { formula: "=B5*4" } });
  const [sheet] = engine.getSnapshot().sheets;
  const chart = sheet?.visuals?.[0];
  expect(chart).toMatchObject({ chart: { title: "Units", series: [{ values: [3, 4] }] } });
  expect(engine.findVisual(chart?.id ?? "")).toBe(chart);
  expect(engine.undo().revision).toBe(3);
  expect(cells()).toEqual(before);
  apply({ op: "convert_to_values", sheetId, range: "C2" });
  expect(cells().C2).toEqual({ value: 12 });
  const { findings } = plan({ op: "find_replace", sheetId, range: "A1:A3", find: "o", replace: "0" });
  expect(findings).toEqual(['Replacing "o" changed 2 cells in A1:A3.']);
});

test("charts are adjusted to their moved cells, also on renamed and copied sheets", () => {
  const { engine, apply } = open();
  const charts = () =>
    engine
      .getSnapshot()
      .sheets.flatMap(({ name, visuals = [] }) => visuals.map(({ chart }) => [name, chart?.series[0]?.valuesRef]));
  apply(
    fillUnits,
    { op: "add_chart", sheetId, chartType: "pie", dataRange: "A1:B3" },
    { op: "duplicate_sheet", sheetId, name: "Copy" },
    { op: "insert_rows", sheetId, row: 1, count: 2 },
    { op: "rename_sheet", sheetId, name: "Data" },
  );
  expect(charts()).toEqual([
    ["Data", "Data!$B$4:$B$5"],
    ["Copy", "Copy!$B$2:$B$3"],
  ]);
  apply({ op: "insert_cols", sheetId, column: "B", count: 1 }, { op: "delete_rows", sheetId, row: 5, count: 1 });
  expect(charts()[0]).toEqual(["Data", "Data!$C$4:$C$4"]);
});

test("a first sheet of a sum across sheets that is moved past its last one is excluded", () => {
  const { engine, apply, cells } = open();
  apply(...["Jan", "Feb", "Mar"].map((name) => ({ op: "add_sheet", name }) as const), {
    op: "set_formula",
    sheetId,
    address: "A1",
    formula: "=SUM(Jan:Mar!B2)",
  });
  const jan = engine.getSnapshot().sheets.find(({ name }) => name === "Jan")?.id ?? "";
  apply({ op: "move_sheet", sheetId: jan, position: 3 });
  expect(cells().A1).toMatchObject({ formula: "=SUM(Jan:Mar!B2)" });
  apply({ op: "move_sheet", sheetId: jan, position: 4 });
  expect(cells().A1).toMatchObject({ formula: "=SUM(Mar!B2)" });
});

test("sorting moves the formats of its cells, but not those around them", () => {
  const { engine, apply } = open();
  const format = (range: string, numberFormat: string) =>
    ({ op: "format_range", sheetId, range, format: { numberFormat } }) as const;
  apply(
    { op: "set_range", sheetId, start: "A1", values: [["Rate"], ["12%"], ["￥500"], [3]] },
    format("A4:B5", "0.0"),
    { op: "sort_range", sheetId, range: "A1:A4", byColumn: "A", order: "desc", hasHeader: true },
  );
  const [sheet] = engine.getSnapshot().sheets;
  expect(["A2", "A3", "A4"].map((address) => sheet?.cells.get(address)?.value)).toEqual([500, 3, 0.12]);
  expect(new Map(sheet?.styles?.map(([range, { numberFormat }]) => [range, numberFormat]))).toEqual(
    new Map([
      ["A4", "0%"],
      ["A2", "¥#,##0"],
      ["A5:B5", "0.0"],
      ["B4", "0.0"],
      ["A3", "0.0"],
    ]),
  );
});

test("a plan with an operation that needs a workbook file is refused completely", () => {
  const { engine, apply, cells } = open();
  expect(() =>
    apply({ op: "set_cell", sheetId, address: "A1", value: 1 }, { op: "set_filter", sheetId, range: "A1:B2" }),
  ).toThrow("set_filter needs a workbook file");
  expect(cells()).toEqual({});
  expect(() => engine.undo()).toThrow("nothing to undo");
});

test.each<[string, WorkbookOperation[], string[]]>([
  ["is removed once there is another", [], ["Plan"]],
  [
    "stays if the plan has formatted it",
    [{ op: "format_range", sheetId, range: "A1", format: {} }],
    ["Sheet1", "Plan"],
  ],
  ["stays if it was renamed", [{ op: "rename_sheet", sheetId, name: "Notes" }], ["Notes", "Plan"]],
])("the first sheet, if it is empty, %s", (_, others, names) => {
  const { engine, apply } = open();
  const operations: WorkbookOperation[] = [{ op: "add_sheet", name: "Plan" }, ...others];
  apply(...operations);
  const plan = { transactionId: "t", baseRevision: 0, operations };
  const preview = buildPlanPreview(
    plan,
    () => ({ value: null }),
    (id) => id,
  );
  const pruned = pruneDefaultSheet(engine, preview);
  expect(engine.getSnapshot().sheets.map(({ name }) => name)).toEqual(names);
  expect(pruned).toBe(names.length === 1 ? 2 : null);
});

test("a first sheet with earlier content isn't removed", () => {
  const { engine, apply } = open();
  apply({ op: "set_cell", sheetId, address: "B2", value: 5 });
  const operations: WorkbookOperation[] = [{ op: "add_sheet", name: "Plan" }];
  apply(...operations);
  const preview = buildPlanPreview(
    { transactionId: "t", baseRevision: 1, operations },
    () => ({ value: null }),
    (id) => id,
  );
  expect(pruneDefaultSheet(engine, preview)).toBeNull();
});
