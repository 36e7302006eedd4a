import { afterEach, expect, test, vi } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openForAgents } from "../../agents/testing/agent-on-file.ts";
import { growTables } from "../../grid-extensions/tables/growing-tables.ts";
import { growCharts } from "./grown-charts.ts";

afterEach(() => vi.unstubAllGlobals());

test("a chart of a table's records takes in those that join it, also in the file", async () => {
  const text = (cell: string, value: string) => `<c r="${cell}" t="str"><v>${value}</v></c>`;
  const records = ["May", "June"].map(
    (month, at) => `<row r="${at + 2}">${text(`A${at + 2}`, month)}<c r="B${at + 2}"><v>${at + 5}</v></c></row>`,
  );
  const rows = `<row r="1">${text("A1", "Month")}${text("B1", "Sales")}</row>${records.join("")}`;
  const book = await openForAgents(smallWorkbook([{ name: "Data", rows }]));
  await book.change(
    { op: "add_table", sheetId: "sheet-1", range: "A1:B3", name: "Months" },
    { op: "add_chart", sheetId: "sheet-1", chartType: "column", dataRange: "A1:B3" },
  );
  growTables(book.runtime, { current: book.state });
  growCharts(book.runtime, book.surface.view);
  const drawn = async () => {
    const [chart] = (await book.save()).file.visuals;
    return chart?.chart?.series.map(({ valuesRef, categoriesRef }) =>
      [valuesRef, categoriesRef].join().replace(/[$']/g, ""),
    );
  };
  book.sheet.getRange("A4:B4").setValues([["July", 7]]);
  expect(await drawn()).toEqual(["Data!B2:B4,Data!A2:A4"]);
  await book.workbook.undo();
  expect(await drawn()).toEqual(["Data!B2:B3,Data!A2:A3"]);
});
