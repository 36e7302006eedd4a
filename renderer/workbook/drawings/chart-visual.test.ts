import { expect, test } from "vitest";
import { areaAround, type CellArea, parseArea } from "../../../shared/workbook/index.ts";
import { buildChartVisual, secondaryAxisOf } from "./chart-visual.ts";
import { selectedLines } from "./selected-lines.ts";

const ROWS = [
  ["", "Sales", "Cost", "Rest"],
  ["Jan", 10, 7, 3],
  ["Feb", 20, 12, 8],
  ["Mar", 30, 25, 5],
];

type Place = Parameters<typeof buildChartVisual>[0];

function chartOf(addresses: readonly string[], others: Place["others"] = []) {
  const areas = addresses.flatMap((address) => parseArea(address) ?? []);
  const area = areas.reduce(areaAround);
  return buildChartVisual({
    id: "new",
    sheetId: "s",
    sheetName: "Data",
    chartType: "column",
    area,
    values: valuesIn(area),
    selected: selectedLines(areas),
    formatAt: () => undefined,
    others,
  });
}

const valuesIn = ({ startRow, endRow, startColumn, endColumn }: CellArea) =>
  ROWS.slice(startRow, endRow + 1).map((row) => row.slice(startColumn, endColumn + 1));

test.each([
  { selected: ["A1:A4", "C1:C4"], names: ["Cost"], values: ["C2:C4"], categories: "A2:A4" },
  { selected: ["C1:D4", "A1:A4"], names: ["Cost", "Rest"], values: ["C2:C4", "D2:D4"], categories: "A2:A4" },
  { selected: ["A1:D1", "A3:D3"], names: ["Feb"], values: ["B3:D3"], categories: "B1:D1" },
  { selected: ["A1", "C1:D1", "A4", "C4:D4"], names: ["Mar"], values: ["C4:D4"], categories: "C1:D1" },
  { selected: ["A1", "C1", "A3:A4", "C3:C4"], names: ["Cost"], values: ["C3:C4"], categories: "A3:A4" },
  { selected: ["A1:B2", "A4:B4"], names: ["Sales"], values: ["B2,B4"], categories: "A2,A4" },
])("a chart of $selected leaves out what lies between", ({ selected, names, values, categories }) => {
  const absolute = (address: string) => `'Data'!${address.replace(/([A-Z])(\d)/g, "$$$1$$$2")}`;
  const reference = (addresses: string) =>
    addresses.includes(",") ? `(${addresses.split(",").map(absolute).join(",")})` : absolute(addresses);
  const series = chartOf(selected)?.chart?.series ?? [];
  expect(series.map(({ name }) => name)).toEqual(names);
  expect(series.map(({ valuesRef }) => valuesRef)).toEqual(values.map(reference));
  expect(new Set(series.map(({ categoriesRef }) => categoriesRef))).toEqual(new Set([reference(categories)]));
});

test.each([
  {
    what: "items",
    rows: [
      ["部门", "科目", "收入", "支出"],
      ["销售", "", 5, 3],
      ["", "差旅", 1, 2],
    ],
    names: ["销售", "差旅"],
  },
  {
    what: "items of subtotals",
    rows: [
      ["部门", "科目", "1月", "合计"],
      ["销售小计", "", 5, 3],
    ],
    names: ["销售小计"],
  },
  {
    what: "a month without sales",
    rows: [
      ["部门", "1月", "2月", "3月"],
      ["销售", "", 5, 3],
    ],
    names: ["销售"],
    first: "B",
  },
  {
    what: "a region without sales",
    rows: [
      ["部门", "华北", "华东", "华南"],
      ["销售", "", 5, 3],
    ],
    names: ["销售"],
    first: "B",
  },
])("for rows with $what in their second column, only rows that can have a number become points", (given) => {
  const { rows, names, first = "C" } = given;
  const area = { startRow: 0, endRow: rows.length - 1, startColumn: 0, endColumn: 3 };
  const place = { id: "new", sheetId: "s", sheetName: "Data", chartType: "line", others: [] } as const;
  const series = buildChartVisual({ ...place, area, values: rows, formatAt: () => undefined })?.chart?.series ?? [];
  expect(series.map(({ name }) => name)).toEqual(names);
  expect(series[0]?.valuesRef).toBe(`'Data'!$${first}$2:$D$2`);
  expect(series[0]?.categoriesRef).toBe(`'Data'!$${first}$1:$D$1`);
  expect(series[0]?.nameRef).toBe(first === "C" ? "'Data'!$A$2:$B$2" : "'Data'!$A$2");
});

test.each(['yyyy"年"m"月"d"日"', "[$-804]aaaa;@", "m/d/yy h:mm"])(
  "dates with the format %s are used as a chart's categories",
  (format) => {
    const chart = buildChartVisual({
      id: "new",
      sheetId: "s",
      sheetName: "Data",
      chartType: "line",
      area: { startRow: 0, endRow: 2, startColumn: 0, endColumn: 1 },
      values: [
        ["", "Sales"],
        [45418, 10],
        [45419, 20],
      ],
      formatAt: (row, column) => (row === 0 ? undefined : column === 0 ? format : "#,##0"),
      others: [],
    })?.chart;
    expect(chart?.series).toMatchObject([
      { name: "Sales", nameRef: "'Data'!$B$1", categories: ["45418", "45419"], categoryFormat: format },
    ]);
    expect(chart?.series[0]?.numberFormat).toBe("#,##0");
  },
);

test("a new chart is placed below the existing ones", () => {
  const first = chartOf(["A1:B4"]);
  const second = first && chartOf(["A1:C4"], [first]);
  const third = first && second && chartOf(["A1:B4"], [second, first]);
  const rows = [first, second, third].map((visual) => [visual?.anchor.fromRow, visual?.anchor.toRow]);
  expect(rows).toEqual([
    [0, 15],
    [16, 31],
    [32, 47],
  ]);
});

test.each([
  { what: "shares beside amounts", line: [0.11, 0.4], numberFormat: "0.0%", expected: true },
  { what: "amounts of another size", line: [5000, 9000], numberFormat: "0", expected: true },
  { what: "amounts of a like size", line: [50, 90], numberFormat: "0", expected: false },
])("the line of a combination chart has a secondary axis for $what: $expected", ({ line, numberFormat, expected }) => {
  const series = [
    { values: [10, 20], numberFormat: "0" },
    { values: line, numberFormat },
  ];
  expect(secondaryAxisOf("combo", series).secondaryYAxis !== undefined).toBe(expected);
});
