import { afterEach, expect, test, vi } from "vitest";
import { onlyTable, smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { openComputed } from "./testing/edit-and-compare.ts";

afterEach(() => vi.unstubAllGlobals());

/** All tables have the same columns, like the sheets for the months of a year. */
function month(table: string, net: number) {
  const { after, parts } = onlyTable(table, "A1:B4", ["Net", "Gross"], { attributes: 'totalsRowCount="1"' });
  const cells = ["<v>0</v>", `<v>${net}</v>`, `<v>${net * 2}</v>`, "<f>SUBTOTAL(109,[Net])</f>"];
  const rows = cells.map((cell, at) => `<row r="${at + 1}"><c r="A${at + 1}">${cell}</c></row>`).join("");
  return {
    name: `${table} sheet`,
    rows,
    after,
    parts: parts.map((part) => ({ ...part, path: `xl/tables/${table}.xml` })),
  };
}

test("a structured reference without a table name means the table that contains the formula", async () => {
  const { workbook, runtime, calculation } = await openComputed(smallWorkbook([month("January", 1), month("May", 5)]));
  const may = workbook.getSheetByName("May sheet");
  may?.getRange("B2").setValue("=[@Net]*10");
  may?.getRange("B3").setValue("=SUM([Net])");
  await calculation.settled();
  expect(["A4", "B2", "B3"].map((cell) => may?.getRange(cell).getValue())).toEqual([15, 50, 15]);
  runtime.univer.dispose();
});
