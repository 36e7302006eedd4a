import { Dimension } from "@univerjs/core";
import { AutoFillCommand, MoveRangeCommand } from "@univerjs/sheets";
import { afterAll, expect, test, vi } from "vitest";
import { cellsOf, sheetXml } from "../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { wordsFor } from "../../ui-kit/index.ts";
import { agentsOf } from "../agents/testing/agent-on-file.ts";
import { installFileNames } from "../features/index.ts";
import { installFormulaEngine } from "../formulas/index.ts";
import { openLoaded } from "../loader/testing/open-loaded.ts";
import { changeFile } from "../plans/index.ts";
import { followCalculation } from "../saving/testing/shown-results.ts";

afterAll(() => void vi.unstubAllGlobals());

/**
 * Column A has the numbers 1 to 9. The first array formula has one more result than cells, with a total below them. The
 * second one has fewer results than cells.
 */
const rows = Array.from({ length: 9 }, (_, at) => {
  const row = at + 1;
  const cells = [`<c r="A${row}"><v>${row}</v></c>`];
  if (row === 1) cells.push('<c r="B1"><f t="array" ref="B1:B3">FREQUENCY(A1:A9,A2:A4)</f><v></v></c>');
  if (row === 4) cells.push('<c r="B4"><f>SUM(B1:B3)</f><v></v></c>');
  if (row === 1) cells.push('<c r="D1"><f t="array" ref="D1:E3">A1:A2*2</f><v></v></c>');
  if (row === 5) cells.push('<c r="D5"><f t="array" ref="D5">A1:A3*5</f><v></v></c>');
  if (row === 6) cells.push('<c r="D6"><f t="array" ref="D6:D7">SUM(A1:A3)</f><v></v></c>');
  return `<row r="${row}">${cells.join("")}</row>`;
}).join("");

test("an array formula for several cells fills exactly these, and can only be changed as a whole", async () => {
  const { runtime, workbook, sheet, refused, save } = await openLoaded(smallWorkbook([{ rows }]), installFormulaEngine);
  const shown = (address: string) => sheet.getRange(address).getValues();
  await expect.poll(() => shown("B1:B4").flat()).toEqual([2, 1, 1, 4]);
  expect(shown("D1:E3")).toEqual([
    [2, 2],
    [4, 4],
    ["#N/A", "#N/A"],
  ]);
  expect(shown("D5:D8").flat()).toEqual([5, 6, 6, null]);

  sheet.getRange("B2").setValue(5);
  sheet.insertRowsBefore(2, 1);
  expect(refused).toEqual([expect.stringContaining("数组"), expect.stringContaining("数组")]);
  sheet.getRange("B2").setFontWeight("bold");
  sheet.getRange("A1").setValue(9);
  await expect.poll(() => shown("B1:B4").flat()).toEqual([1, 1, 1, 3]);
  expect(refused).toHaveLength(2);

  const saved = await save(true);
  expect(sheetXml(saved)).toContain('<f t="array" ref="B1:B3">FREQUENCY(A1:A9,A2:A4)</f><v>1</v>');
  expect(sheetXml(saved)).not.toContain("cm=");
  expect(cellsOf(saved)).toMatchObject({ B2: 1, B3: 1, B4: "=SUM(B1:B3)" });

  // An array formula still fills its cells after it was moved, even before the next calculation. A normal formula can
  // replace it if all of its cells are replaced.
  sheet.insertRowsBefore(0, 1);
  sheet.insertRowsBefore(3, 1);
  expect(refused.splice(2)).toHaveLength(1);
  await expect.poll(() => shown("D6:D8").flat()).toEqual([45, 14, 14]);
  sheet.getRange("B2").setValue({ f: "=FREQUENCY(A2:A10,A4:A6)" });
  await expect.poll(() => shown("B2:B5").flat()).toEqual([2, 1, 1, 4]);
  sheet.getRange("B2:B4").clearContent();
  await expect.poll(() => shown("B2:B5").flat()).toEqual([null, null, null, 0]);
  sheet.getRange("D7:D8").setValues([[{ f: "=SEQUENCE(3)" }], [{ v: null }]]);
  await expect.poll(() => shown("D7:D9").flat()).toEqual([1, 2, 3]);
  expect(refused).toHaveLength(2);
  await runtime.api.undo();
  await expect.poll(() => shown("D7:D9").flat()).toEqual([14, 14, null]);

  const copy = workbook.duplicateSheet(sheet);
  await expect.poll(() => copy.getRange("D7:D9").getValues().flat()).toEqual([14, 14, null]);
  copy.getRange("D8").setValue(5);
  expect(refused).toHaveLength(3);
});

/** A what-if table with 10 to 30 on the left and 2 to 4 above, whose formula multiplies them. */
const whatIfRows = [
  '<row r="1"><c r="A1"><v>1</v></c><c r="B1"><v>1</v></c></row>',
  '<row r="3"><c r="B3"><f>A1*B1</f></c><c r="C3"><v>2</v></c><c r="D3"><v>3</v></c><c r="E3"><v>4</v></c></row>',
  `<row r="4"><c r="B4"><v>10</v></c><c r="C4"><f t="dataTable" ref="C4:E6" dt2D="1" dtr="1" r1="A1" r2="B1"/></c></row>`,
  '<row r="5"><c r="B5"><v>20</v></c></row><row r="6"><c r="B6"><v>30</v></c></row>',
].join("");

test("a what-if table can only be changed as a whole, but its row and column inputs can be edited", async () => {
  const { runtime, workbook, sheet, refused } = await openLoaded(
    smallWorkbook([{ rows: whatIfRows }, { name: "Other", rows: "" }]),
    installFormulaEngine,
  );
  const shown = (address: string, from = sheet) => from.getRange(address).getValues();
  const results = [
    [20, 30, 40],
    [40, 60, 80],
    [60, 90, 120],
  ];
  await expect.poll(() => shown("C4:E6")).toEqual(results);
  const tearing: (() => unknown)[] = [
    () => sheet.insertColumns(2, 1),
    () => sheet.insertRows(5, 1),
    () => sheet.deleteRows(2, 1),
    () => sheet.moveColumns(sheet.getRange("D1"), 7),
    () => sheet.moveRows(sheet.getRange("A9"), 3),
    () => sheet.getRange("C4").insertCells(Dimension.ROWS),
    () => sheet.getRange("B4").deleteCells(Dimension.COLUMNS),
    () => sheet.getRange("C4").setValue({ f: "=SUM(A1:B1)" }),
    () => sheet.getRange("B4:E6").sort({ column: 0, ascending: false }),
  ];
  for (const [at, tear] of tearing.entries()) {
    await tear();
    expect(refused, String(tear)).toHaveLength(at + 1);
  }
  expect(new Set(refused)).toEqual(new Set([expect.stringContaining("模拟运算表")]));

  sheet.getRange("B4:B6").sort({ column: 0, ascending: false });
  await expect.poll(() => shown("C4:E6")).toEqual(results.toReversed());
  sheet.insertColumns(1, 1);
  sheet.insertRows(2, 1);
  sheet.insertColumns(3, 1);
  expect(refused.splice(tearing.length)).toHaveLength(1);

  const other = workbook.getSheets()[1] ?? sheet;
  const place = (from: typeof sheet, address: string) => {
    const range = from.getRange(address);
    return { unitId: workbook.getId(), subUnitId: from.getSheetId(), range: range.getRange() };
  };
  const [from, to] = [place(sheet, "C4:F7"), place(other, "C4:F7")];
  await runtime.api.executeCommand(MoveRangeCommand.id, {
    fromRange: from.range,
    fromSubUnitId: from.subUnitId,
    toRange: to.range,
    toSubUnitId: to.subUnitId,
  });
  await expect.poll(() => shown("D5:F7", other)).toEqual(results.toReversed());
  other.insertColumns(4, 1);
  expect(refused.splice(tearing.length)).toHaveLength(1);
});

test("array formulas are computed correctly when rows above are quickly inserted and removed", async () => {
  const { runtime, workbook, sheet } = await openLoaded(smallWorkbook([{ rows: whatIfRows }]), installFormulaEngine);
  const { settled } = followCalculation(runtime);
  await settled();
  sheet.insertRows(0, 1);
  sheet.insertRows(0, 1);
  await settled();
  await workbook.undo();
  await workbook.undo();
  await settled();
  expect(sheet.getRange("C4:E6").getValues()[2]).toEqual([60, 90, 120]);
});

test("changes of a part of an array formula are refused completely", async () => {
  const { runtime, state, sheet } = await openLoaded(smallWorkbook([{ rows }]), installFormulaEngine);
  await expect.poll(() => sheet.getRange("B1:B4").getValues().flat()).toEqual([2, 1, 1, 4]);
  const view = { gridRef: { current: runtime }, lazyWorkbookRef: { current: state } };
  const command = changeFile({ ...view, setMessage() {}, setPendingEdits() {} }, async () => {
    sheet.getRange("G1").setValue("new");
    sheet.insertRowsAfter(1, 1);
    sheet.getRange("B3").setValue("total");
  });
  expect(await command.catch((error) => wordsFor(error))).toContain("数组");
  expect(sheet.getRange("B1:G3").getValues()).toEqual([
    [2, null, 2, 2, null, null],
    [1, null, 4, 4, null, null],
    [1, null, "#N/A", "#N/A", null, null],
  ]);

  const sheetId = sheet.getSheetId();
  const { propose } = agentsOf(view);
  for (const op of [
    { op: "set_cell", sheetId, address: "B2", value: 5 },
    { op: "delete_rows", sheetId, row: 2, count: 1 },
    { op: "add_table", sheetId, range: "D2:E5" },
  ] as const)
    expect(await propose(op)).toMatchObject({ ok: false, message: expect.stringContaining("array formula") });
  expect(state.editJournal.tableAdds).toEqual([]);
  expect(await propose({ op: "set_range", sheetId, start: "B1", values: [[7], [8], [9]] })).toMatchObject({ ok: true });
  await expect.poll(() => sheet.getRange("B1:B4").getValues().flat()).toEqual([7, 8, 9, 24]);
});

test("an array formula that is filled down is saved as an array formula", async () => {
  const formula = '<c r="B1"><f t="array" ref="B1">MIN(IF(Amounts&gt;A1,Amounts))</f><v>2</v></c>';
  const amounts = [1, 2, 3].map(
    (row) => `<row r="${row}"><c r="A${row}"><v>${row}</v></c>${row === 1 ? formula : ""}</row>`,
  );
  const names = '<definedNames><definedName name="Amounts">Data!$A$1:$A$3</definedName></definedNames>';
  const bytes = smallWorkbook([{ name: "Data", rows: amounts.join("") }], { after: names });
  const { runtime, workbook, sheet, state, save } = await openLoaded(bytes, installFormulaEngine);
  installFileNames(runtime, state);
  const [sourceRange, targetRange] = [1, 2].map((rows) => sheet.getRange(0, 1, rows, 1).getRange());
  const place = { unitId: workbook.getId(), subUnitId: sheet.getSheetId() };
  await runtime.api.executeCommand(AutoFillCommand.id, { ...place, sourceRange, targetRange });
  await expect.poll(() => sheet.getRange("B2").getValue()).toBe(3);
  expect(sheetXml(await save(true))).toMatch(/r="B2"><f t="array" ref="B2">MIN/);
  runtime.univer.dispose();
});
