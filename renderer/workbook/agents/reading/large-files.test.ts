import { expect, test, vi } from "vitest";
import type { WorkbookFormulaCellsRequest, WorkbookRangeRequest } from "../../../../shared/workbook/index.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openForAgents } from "../testing/agent-on-file.ts";

const cell = (address: string, value: number, formula = "") =>
  `<c r="${address}">${formula && `<f>${formula}</f>`}<v>${value}</v></c>`;
const BOOK = smallWorkbook([
  { name: "Data", rows: `<row r="1">${cell("A1", 5)}${cell("B1", 10, "A1*2")}</row><row r="9">${cell("A9", 6)}</row>` },
  { name: "Sum", rows: `<row r="1">${cell("A1", 11, "SUM(Data!A1:A9)")}</row>` },
]);

/** The grid has hardly any cells of such a file. All others come from the host and the journal. */
test("in a file that is too large for the grid, agents read cells with all edits", async () => {
  const book = await openForAgents(BOOK);
  Object.assign(book.state, { formulaMode: false });
  book.state.flags.preloadComplete = false;
  vi.stubGlobal("window", {
    workbookHost: {
      readWorkbookRange: async (request: WorkbookRangeRequest) => book.opened.readRange(request),
      readWorkbookFormulas: async (request: WorkbookFormulaCellsRequest) => book.opened.readFormulas(request),
    },
  });
  const { tools, change } = book;
  const sheetId = "sheet-1";
  await change(
    { op: "set_cell", sheetId, address: "C9", value: "new" },
    { op: "insert_rows", sheetId, row: 2, count: 3 },
  );
  const cells = await tools.readCells(["A1", "B1", "A9", "A12", "C12"], sheetId);
  expect([...cells.values()]).toEqual([
    { value: 5 },
    { value: 10, formula: "=A1*2" },
    { value: null },
    { value: 6 },
    { value: "new" },
  ]);
  expect(await tools.aggregateRange("A1:C20", sheetId, 0)).toMatchObject({ cells: 60, nonEmpty: 4, sum: 21 });
  const found = await tools.findCells({ query: "new", regex: false, lookIn: "both", errorsOnly: false, maxResults: 9 });
  expect(found).toMatchObject({ matches: [{ sheetName: "Data", address: "C12" }], incompleteSheets: [] });
  const { dependents } = await tools.traceDependents(sheetId, "A12");
  expect(dependents).toMatchObject([{ sheetName: "Sum", address: "A1" }]);
  expect(await book.propose({ op: "set_filter", sheetId, range: "A1:C9" })).toMatchObject({
    message: expect.stringContaining("too large and streams partially"),
  });
});
