import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import type { ViewContext } from "../../view/index.ts";
import { type SeriesCells, seriesInRange, wholeRange } from "./whole-chart.ts";

const ROWS = [
  ["区域", 2023, 2024, "备注", 2025],
  ["华北", 10, 11, "a", 12],
  ["华东", 20, 21, "b", 22],
  ["华南", 30, 31, "c", 32],
];
const cell = (value: string | number, at: string) =>
  `<c r="${at}"${typeof value === "string" ? ' t="str"' : ""}><v>${value}</v></c>`;
const rows = ROWS.map(
  (row, down) =>
    `<row r="${down + 1}">${row.map((value, right) => cell(value, `${"ABCDE"[right]}${down + 1}`)).join("")}</row>`,
).join("");

let view: ViewContext;
let end = () => {};
beforeAll(async () => {
  const { runtime, state } = await openLoaded(smallWorkbook([{ name: "年", rows }]));
  view = { gridRef: { current: runtime }, lazyWorkbookRef: { current: state } };
  end = () => runtime.univer.dispose();
});
afterAll(() => {
  end();
  vi.unstubAllGlobals();
});

const reference = (address: string) => address && `'年'!${address.replace(/([A-Z])(\d)/g, "$$$1$$$2")}`;
const series = (name: string, nameRef: string, valuesRef: string, categoriesRef = ""): SeriesCells => ({
  name,
  ...(nameRef && { nameRef: reference(nameRef) }),
  valuesRef: reference(valuesRef),
  categoriesRef: reference(categoriesRef),
});
const CHART = { id: "c", sheetId: "sheet-1", kind: "chart" } as Parameters<typeof seriesInRange>[1];

test.each([
  {
    what: "one more record, below years for names",
    before: [series("2023", "B1", "B2:B3", "A2:A3"), series("2024", "C1", "C2:C3", "A2:A3")],
    range: "A1:C3",
    next: "a1:c4",
    after: [series("2023", "B1", "B2:B4", "A2:A4"), series("2024", "C1", "C2:C4", "A2:A4")],
  },
  {
    what: "one more series, which makes the block wide",
    before: [series("2023", "B1", "B2:B4", "A2:A4")],
    range: "A1:B4",
    next: "A1:C4,E1:E4",
    after: [
      series("2023", "B1", "B2:B4", "A2:A4"),
      series("2024", "C1", "C2:C4", "A2:A4"),
      series("2025", "E1", "E2:E4", "A2:A4"),
    ],
  },
  {
    what: "a series with a name of its own, and another column between",
    before: [series("去年", "", "C2:C3"), series("2025", "E1", "E2:E3")],
    range: "C1:C3,E1:E3",
    next: "'年'!$C$1:$C$4，'年'!$E$1:$E$4",
    after: [series("去年", "", "C2:C4"), series("2025", "E1", "E2:E4")],
  },
  {
    what: "series that run along rows",
    before: [series("华北", "A2", "B2:C2", "B1:C1"), series("华东", "A3", "B3:C3", "B1:C1")],
    range: "A1:C3",
    next: "A1:C4",
    after: ["华北", "华东", "华南"].map((name, at) => series(name, `A${at + 2}`, `B${at + 2}:C${at + 2}`, "B1:C1")),
  },
  {
    what: "series that lie apart, and other cells",
    before: [series("a", "", "B2:B3"), series("b", "", "C3:C4")],
    range: "",
    next: "A2:B4",
    after: [series("a", "", "B2:B4", "A2:A4")],
  },
])("a chart's range is shown and can be changed with $what", async ({ before, range, next, after }) => {
  expect(wholeRange(view, before)).toBe(range.split(",").map(reference).join(","));
  const found = await seriesInRange(view, CHART, next, before);
  expect(found.map(({ was: _, ...one }) => one)).toEqual(after);
});

test("series whose names consist of two cells can be described by one range", () => {
  expect(wholeRange(view, [series("销售 差旅", "A2:B2", "C2:E2", "C1:E1")])).toBe(reference("A1:E2"));
});

test.each(["A1:B", "A1:B3,C2:D4", "D1:D4"])("%s isn't a valid range for a chart", async (range) => {
  await expect(seriesInRange(view, CHART, range, [])).rejects.toThrow();
});
