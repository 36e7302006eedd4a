import { expect, test } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openForAgents } from "../testing/agent-on-file.ts";
import { describeFormat } from "./format-record.ts";
import { collectValueStatistics, DISTINCT_VALUE_CAP, formatValueStatistics } from "./statistics.ts";

const cell = (address: string, value: number, formula = "") =>
  `<c r="${address}">${formula && `<f>${formula}</f>`}<v>${value}</v></c>`;
const BOOK = smallWorkbook([
  {
    name: "Data",
    rows: `<row r="1">${cell("A1", 12)}${cell("B1", 24, "A1*2")}</row><row r="3">${cell("A3", 2)}</row>`,
  },
  { name: "Other one", rows: `<row r="1">${cell("A1", 14, "SUM(Data!A:A)")}${cell("B1", 1, "B2")}</row>` },
]);

test("cells are found, in values or formulas, up to the number wanted", async () => {
  const { tools } = await openForAgents(BOOK);
  const query = { query: "2", regex: false, lookIn: "values", errorsOnly: false, maxResults: 3 } as const;
  const found = async (more: object) => {
    const { matches, truncated, error } = await tools.findCells({ ...query, ...more });
    return error ?? [matches.map(({ sheetName, address }) => `${sheetName}!${address}`).join(), truncated];
  };
  expect(await found({})).toEqual(["Data!A1,Data!B1,Data!A3", false]);
  expect(await found({ maxResults: 2 })).toEqual(["Data!A1,Data!B1", true]);
  expect(await found({ lookIn: "formulas" })).toEqual(["Data!B1,Other one!B1", false]);
  expect(await found({ regex: true, query: "^1[24]$" })).toEqual(["Data!A1,Other one!A1", false]);
  expect(await found({ regex: true, query: "([" })).toMatch(/^Invalid regex: ./);
  expect(await found({ sheetId: "nowhere" })).toBe("Unknown sheet: nowhere");
});

test("formulas are traced both ways, over sheets and after rows have moved", async () => {
  const { tools, change } = await openForAgents(BOOK);
  await change({ op: "insert_rows", sheetId: "sheet-1", row: 1, count: 2 });
  const { dependents } = await tools.traceDependents("sheet-1", "A3");
  expect(dependents.map(({ sheetName, address }) => `${sheetName}!${address}`)).toEqual(["Data!B3", "Other one!A1"]);
  expect(await tools.tracePrecedents("sheet-2", "A1")).toEqual({
    formula: "=SUM(Data!A:A)",
    precedents: [{ sheetName: "Data", range: "A1:A5" }],
  });
});

test("statistics count numbers and texts separately, and stop counting distinct values when there are too many", () => {
  const collector = collectValueStatistics();
  for (const value of [1, 2, "a", null, 1]) collector.add(value);
  expect(collector.finish(1)).toEqual({
    cells: 5,
    nonEmpty: 4,
    distinct: 3,
    numericCount: 3,
    sum: 4,
    min: 1,
    max: 2,
    average: 4 / 3,
    topValues: [{ value: "1", count: 2 }],
  });
  for (let value = 0; value < DISTINCT_VALUE_CAP; value++) collector.add(`v${value}`);
  expect(formatValueStatistics("A1:A9", collector.finish(5), 5)).toBe(
    `Statistics for A1:A9:\n- cells: 50005, non-empty: 50004\n- distinct values: more than ${DISTINCT_VALUE_CAP} (tracking stopped)\n` +
      "- numeric cells: 3, sum: 4, average: 1.33333333333333, min: 1, max: 2",
  );
});

test("a frequent account number is reported without zeros in place of lost digits", () => {
  const collector = collectValueStatistics();
  collector.add(6.222021304012345e18);
  const value = "6.22202130401235E+18 (digits after the 15th are lost)";
  expect(collector.finish(1).topValues).toEqual([{ value, count: 1 }]);
});

test("a cell's format is described in words", () => {
  expect(describeFormat({ wrapText: true, fillColor: "#FFEE00", bold: true })).toBe("bold, fill #FFEE00, wrap");
  expect(describeFormat({})).toBe("(none)");
});
