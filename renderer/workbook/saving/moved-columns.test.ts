import { MoveRangeCommand } from "@univerjs/sheets";
import { afterEach, expect, test, vi } from "vitest";
import { area } from "../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { openComputed } from "./testing/edit-and-compare.ts";

afterEach(() => vi.unstubAllGlobals());

test.each([
  { from: "A1:A", to: "F1:F", sum: "=SUM(F:F)+F2", sumIfs: "=SUMIFS(Data!B:B,Data!$F:$F,4)" },
  { from: "B1:B", to: "F1:F", sum: "=SUM(A:A)+A2", sumIfs: "=SUMIFS(Data!F:F,Data!$A:$A,4)" },
  // These are only some of a column's cells.
  { from: "A2:A", to: "F2:F", sum: "=SUM(A:A)+F2", sumIfs: "=SUMIFS(Data!B:B,Data!$A:$A,4)" },
])("formulas and names are adjusted when the column $from is moved, also after undo", async (move) => {
  const rows = [3, 4].map((value, at) => {
    const row = at + 1;
    return `<row r="${row}"><c r="A${row}"><v>${value}</v></c><c r="B${row}"><v>${value * 10}</v></c></row>`;
  });
  const { sheet, workbook, runtime, calculation } = await openComputed(
    smallWorkbook([{ name: "Data", rows: rows.join("") }, { name: "Report" }]),
  );
  const report = workbook.getSheetByName("Report");
  sheet.getRange("D1").setValue("=SUM(A:A)+A2");
  report?.getRange("A1").setValue("=SUMIFS(Data!B:B,Data!$A:$A,4)");
  workbook.insertDefinedName("Keys", "Data!$A:$A");
  const seen = () => [sheet.getRange("D1"), report?.getRange("A1")].map((cell) => cell?.getFormula());
  const name = () => workbook.getDefinedName("Keys")?.getFormulaOrRefString();
  const before = seen();
  const last = sheet.getMaxRows();
  const [fromRange, toRange] = [area(`${move.from}${last}`), area(`${move.to}${last}`)];
  await runtime.api.executeCommand(MoveRangeCommand.id, { fromRange, toRange });
  await calculation.settled();
  expect(seen()).toEqual([move.sum, move.sumIfs]);
  expect(name()).toBe(move.from === "A1:A" ? "Data!$F:$F" : "Data!$A:$A");
  if (move.from !== "A2:A") expect(report?.getRange("A1").getValue()).toBe(40);
  await workbook.undo();
  expect([...seen(), name()]).toEqual([...before, "Data!$A:$A"]);
  runtime.univer.dispose();
});
