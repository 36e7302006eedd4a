import { afterEach, expect, test, vi } from "vitest";
import { parsePivotRequest } from "../../../../shared/workbook/index.ts";
import { openWorkbookBytes } from "../../../../xlsx-runtime/file/index.ts";
import { area } from "../../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openForAgents } from "../../agents/testing/agent-on-file.ts";
import { levelsOf, readPoints } from "./chart-points.ts";

afterEach(() => vi.unstubAllGlobals());

test("a file's pivot chart doesn't show the totals among its cells", async () => {
  const source = await openForAgents(smallWorkbook([{}, {}]));
  const sales = [
    ["Region", "Item", "Units"],
    ["North", "Pen", 3],
    ["East", "Pen", 5],
    ["North", "Cup", 4],
  ];
  const [sheetId, targetSheetId] = ["sheet-1", "sheet-2"];
  await source.change(
    { op: "set_range", sheetId, start: "A1", values: sales },
    {
      op: "add_pivot",
      sheetId,
      sourceRange: "A1:C4",
      targetCell: "A1",
      targetSheetId,
      rowFields: ["Region", "Item"],
      values: [{ field: "Units", agg: "sum" }],
    },
  );
  const { bytes } = await source.save();
  const [{ state, surface }, opened] = [await openForAgents(bytes), await openWorkbookBytes(bytes, "a.xlsx")];
  const readPivotDefinition = async (request: unknown) => opened.readPivotDefinition(parsePivotRequest(request));
  vi.stubGlobal("window", { workbookHost: { readPivotDefinition } });
  const read = (chart: Parameters<typeof readPoints>[3]) =>
    readPoints(surface.view, state, [{ sheetId: targetSheetId, area: area("C2:C7") }], chart);
  expect(await read({})).toEqual([5, 5, 4, 3, 7, 12]);
  expect(await read({ isPivotChart: true })).toEqual([5, 4, 3]);
});

test.each([
  {
    names: ["B3:C3", "B5:C6"],
    values: ["D3", "D5:D6"],
    levels: [
      ["C3", "C5:C6"],
      ["B3", "B5:B6"],
    ],
  },
  { names: ["A1:A2", "A5"], values: ["C1:C2", "C5"], levels: [["A1:A2", "A5"]] },
])("category names in several ranges have the levels of each range", ({ names, values, levels }) => {
  const cellsOf = (addresses: readonly string[]) =>
    addresses.map((address) => ({ sheetId: "sheet-1", area: area(address) }));
  expect(levelsOf(cellsOf(names), cellsOf(values))).toEqual(levels.map(cellsOf));
});
