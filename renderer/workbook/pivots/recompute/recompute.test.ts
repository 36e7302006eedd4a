import { expect, test } from "vitest";
import type { CellScalar, WorkbookPivotDefinition } from "../../../../shared/workbook/index.ts";
import { wordsFor } from "../../../ui-kit/index.ts";
import { pivotBody } from "./body.ts";
import { dateMembersByMonth } from "./date-members.ts";
import { pivotOutput } from "./output.ts";
import { applySlicerSelection, recomputePivot } from "./recompute.ts";
import { recomputeAggregate } from "./values.ts";

const source = (...rows: CellScalar[][]) =>
  rows.map((row) => row.map((value) => ({ value, text: String(value ?? "") })));
const HEADERS = ["Region", "When", "Units "];
const ROWS = [
  ["West", 45_296, 3],
  ["East", 45_330, 5],
];
const line = (t: string, ...members: (number | null)[]) => ({
  t,
  members,
  depth: members.filter((member) => member !== null).length,
  dataField: 0,
});

/**
 * A pivot table in compact form, as other programs write it: groups are in the same column as their members, and their
 * subtotals in the row of the group's name.
 */
const COMPACT: WorkbookPivotDefinition = {
  outputRef: "A3:B8",
  firstDataRow: 1,
  firstDataCol: 1,
  fields: [
    { name: "region", sharedItems: ["West", "East"] },
    {
      name: "When",
      sharedItems: ["<2024/1/1", ..."一二三四五六七八九十".split("").map((n) => `${n}月`), "11", "12", ">2025/1/1"],
      grouping: { kind: "date", dateUnit: "month" },
    },
    { name: "Units", sharedItems: [] },
  ],
  fieldItems: [
    [0, 1].map((x) => ({ x, hidden: false })),
    Array.from({ length: 14 }, (_, x) => ({ x, hidden: false })),
    [],
  ],
  rowFields: [0, 1],
  colFields: [],
  rowLines: [
    line("data", 0, null),
    line("data", 0, 1),
    line("data", 1, null),
    line("data", 1, 2),
    line("grand", null, null),
  ],
  colLines: [line("data")],
  dataFields: [{ name: "Sum of Units", field: 2, subtotal: "sum" }],
  pageFields: [],
  filters: [],
  sourceSheet: "Sales",
  sourceRef: "A1:C3",
  unsupported: [],
};
const SHOWN = [
  ["Rows", "Sum of Units"],
  ["West!", 3],
  ["Jan", 3],
  ["East", 5],
  ["Feb", 5],
  ["Everything", 8],
];

test("the compact layout keeps its captions and includes new members", () => {
  const rows = source(HEADERS, ...ROWS, ["North", 45_296, 7]);
  const { definition, grown } = recomputePivot(COMPACT, rows);
  expect(grown).toBe(true);
  const cells = pivotOutput(COMPACT, definition, pivotBody(definition, rows), (row, column) => ({
    value: SHOWN[row]?.[column] ?? null,
  }));
  expect(cells.map((one) => one.map(({ value }) => value))).toEqual([
    ...SHOWN.slice(0, 5),
    ["North", 7],
    ["Jan", 7],
    ["Everything", 15],
  ]);
  expect(recomputePivot(COMPACT, source(HEADERS, ...ROWS))).toEqual({ definition: COMPACT, grown: false });
});

test("rows that return to an empty pivot table don't have the format of the remaining total", () => {
  const [empty, full] = [source(HEADERS), source(HEADERS, ...ROWS)];
  const emptied = recomputePivot(COMPACT, empty).definition;
  expect(emptied.rowLines).toEqual([line("grand", null, null)]);
  const { definition } = recomputePivot(emptied, full);
  const total = { isBold: true, borders: { t: { s: 1, cl: { rgb: "#000000" } } }, numFmt: "0.0" };
  const cells = pivotOutput(emptied, definition, pivotBody(definition, full), (row) => ({
    value: row === 0 ? "Rows" : "Everything",
    ...(row > 0 && total),
  }));
  expect(definition.rowLines).toEqual(COMPACT.rowLines);
  const values = [3, 3, 5, 5].map((value) => ({ value, numFmt: "0.0" }));
  expect(cells.slice(1).map(([, value]) => value)).toEqual([...values, { value: 8, ...total }]);
});

test("a collapsed group is still collapsed after a refresh, and shows its total", () => {
  const fieldItems = COMPACT.fieldItems.with(0, [
    { x: 0, hidden: false, isFolded: true },
    { x: 1, hidden: false },
  ]);
  const rowLines = COMPACT.rowLines.filter((_, at) => at !== 1);
  const rows = source(HEADERS, ...ROWS, ["West", 45_330, 4], ["East", 45_296, 1]);
  const { definition } = recomputePivot({ ...COMPACT, fieldItems, rowLines }, rows);
  const [west, east, ...rest] = rowLines;
  expect(definition.rowLines).toEqual([west, east, line("data", 1, 1), ...rest]);
  expect(pivotBody(definition, rows)).toEqual([[7], [6], [1], [5], [13]]);
});

test("a new item is inserted in order if the file sorts its field by name", () => {
  const form = { compact: true, outline: true, subtotals: "head" } as const;
  const sorted = (order: "ascending" | "descending") => {
    const forms = [{ ...form, sorted: order }, form, form];
    const { definition } = recomputePivot({ ...COMPACT, forms }, source(HEADERS, ...ROWS, ["North", 45_296, 7]));
    return definition.rowLines.flatMap(({ depth, members }) =>
      depth === 1 ? definition.fields[0]?.sharedItems[members[0]!] : [],
    );
  };
  // The order of the members in the definition differs from that of their names.
  expect(sorted("ascending")).toEqual(["West", "East", "North"]);
  expect(sorted("descending")).toEqual(["West", "North", "East"]);
});

test("headings of separate values in the rows have no numbers", () => {
  const [units] = COMPACT.dataFields;
  const most = { name: "Most", field: 2, subtotal: "max" };
  const undrawn = { ...COMPACT, dataFields: [units!, most], rowFields: [-2, 0], rowLines: [], colLines: [] };
  const rows = source(HEADERS, ...ROWS, ["West", 45_330, 4]);
  const { definition } = recomputePivot(undrawn, rows);
  expect(pivotBody(definition, rows)).toEqual([[null], [7], [5], [null], [4], [5], [12], [5]]);
});

test("values can be shown as percentages of another item's value", () => {
  const dataFields = COMPACT.dataFields.map((one) => ({ ...one, shareOf: { field: 0, item: 1 } }));
  const rows = source(HEADERS, ...ROWS, ["West", 45_330, 4]);
  const { definition } = recomputePivot({ ...COMPACT, dataFields }, rows);
  // East has no value in January, and there is no base for the grand total.
  expect(pivotBody(definition, rows)).toEqual([[7 / 5], [null], [4 / 5], [1], [1], [null]]);
});

test("items keep their order when a group is filtered out by a slicer and shown again", () => {
  const [january, february] = [45_296, 45_330];
  const rows = source(HEADERS, ["West", february, 3], ["East", february, 5], ["East", january, 7]);
  const { definition } = recomputePivot(COMPACT, rows);
  const east = [line("data", 1, null), line("data", 1, 1), line("data", 1, 2)];
  const sliced = applySlicerSelection(definition, rows, 0, [1]);
  expect(sliced.rowLines).toEqual([...east, line("grand", null, null)]);
  expect(applySlicerSelection(sliced, rows, 0, null)).toEqual(definition);
});

test("a report filter without members in the file offers them in order, as the cells show them", () => {
  const shown = [
    [46_419, "2027/2/1"],
    [46_388, "2027/1/1"],
    [46_419, "2027/2/1"],
    ["late", "late"],
    [0.15, "15%"],
    [null, ""],
    [true, "TRUE"],
  ] as const;
  const [headers = [], ...rows] = source(HEADERS, ...shown.map(([value]) => ["West", value, 1]));
  const filled = rows.map((row, at) => row.with(1, { value: shown[at]?.[0] ?? null, text: shown[at]?.[1] ?? "" }));
  const fields = COMPACT.fields.with(1, { name: "When", sharedItems: [] });
  const pageFields = [{ field: 1, item: null }];
  const definition = {
    ...COMPACT,
    fields,
    pageFields,
    rowFields: [0],
    rowLines: [line("data", 0), line("grand", null)],
    fieldItems: COMPACT.fieldItems.with(1, [{ x: null, hidden: false }]),
  };
  const filtered = recomputePivot(definition, [headers, ...filled]).definition;
  expect(filtered.fields[1]?.sharedItems).toEqual(["15%", "2027/1/1", "2027/2/1", "late", true, null]);
  const sliced = applySlicerSelection(filtered, [headers, ...filled], 1, [2]);
  expect(pivotBody(sliced, [headers, ...filled])).toEqual([[2], [2]]);
});

test("a pivot table that can't be computed is refused with a reason", () => {
  const rows = source(HEADERS, ...ROWS);
  const cases = [
    [() => recomputePivot(COMPACT, source(["Region"])), "narrower"],
    [() => recomputePivot(COMPACT, source(["Region", "When", "Units2"])), 'column 3 header "Units2"'],
    [() => recomputePivot({ ...COMPACT, unsupported: ["a", "b"] }, rows), "a; b"],
    [() => applySlicerSelection(COMPACT, rows, 2, [0]), "dimension field"],
    [() => applySlicerSelection(COMPACT, rows, 0, [2]), "member 2 does not exist"],
    [() => recomputeAggregate("stdDev", [1]), "stdDev"],
  ] as const;
  for (const [act, message] of cases) expect(act).toThrow(message);
  expect([recomputeAggregate("product", ["x"]), recomputeAggregate("sum", [true, " 2 "])]).toEqual([null, 2]);
});

test("after a heading was renamed, the error names the missing one", () => {
  const renamed = source(["Region", "Number", "Note", "When"], ["West", 3, "", 45_296]);
  let told = "";
  try {
    recomputePivot(COMPACT, renamed);
  } catch (error) {
    told = wordsFor(error);
  }
  expect(told).toContain("“Units”");
});

test("only date fields are grouped by months", () => {
  const items = [0, 1, 2].map((x) => ({ x, hidden: false }));
  expect(dateMembersByMonth(["2023-12-31T00:00:00", null, "2024/2/1"], items)).toEqual({
    members: [
      { member: 0, monthKey: 24_287 },
      { member: 2, monthKey: 24_289 },
    ],
    minMonth: 24_287,
    maxMonth: 24_289,
  });
  for (const other of [true, 45_296, "Item 5"]) expect(dateMembersByMonth([other], items)).toBeNull();
});
