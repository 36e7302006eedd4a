import { afterEach, expect, test, vi } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openComputed } from "../../saving/testing/edit-and-compare.ts";

afterEach(() => vi.unstubAllGlobals());

test("formulas that read the first cell of one spilled result and the rest of another follow both", async () => {
  const { sheet, workbook, runtime, calculation } = await openComputed(smallWorkbook([{}]));
  sheet.getRange("A2:C5").setValues([
    ["b", "x", 5],
    ["c", "y", 7],
    ["a", "z", 11],
    ["a", "x", 13],
  ]);
  sheet.getRange("E2").setValue("=SORT(UNIQUE(A2:A5))");
  sheet.getRange("F1").setValue("=TRANSPOSE(UNIQUE(B2:B5))");
  await calculation.settled();
  const rows = [2, 3, 4, 5];
  for (const row of rows)
    for (const column of ["F", "G", "H", "I"])
      sheet.getRange(`${column}${row}`).setValue(`=SUMIFS($C$2:$C$5,$A$2:$A$5,$E${row},$B$2:$B$5,${column}$1)`);
  sheet.getRange("F7").setValue("=SUM(F2:I5)");
  // K2 uses two spilled results, and spills itself.
  sheet.getRange("K2").setValue('=E2#&"-"&F1#');
  sheet.getRange("K8").setValue('=COUNTIF(K2#,"*-?")');
  await calculation.settled();
  const seen = () => ["F7", "K8", "L2"].map((cell) => sheet.getRange(cell).getValue());
  expect(seen()).toEqual([36, 9, "a-y"]);
  for (const [cells, count] of [
    ["A4:B4", 12],
    ["A2:B2", 9],
  ] as const) {
    sheet.getRange(cells).setValues([["k", "m"]]);
    await calculation.settled();
    expect(seen()).toEqual([36, count, "a-y"]);
  }
  for (const count of [12, 9]) {
    await workbook.undo();
    await calculation.settled();
    expect(seen()).toEqual([36, count, "a-y"]);
  }
  runtime.univer.dispose();
});

test("a blocked array formula has no results, also for formulas that read them", async () => {
  const { sheet, runtime, calculation } = await openComputed(smallWorkbook([{}]));
  sheet.getRange("A1:B4").setValues([
    ["a", 1],
    ["b", 2],
    ["c", 4],
    ["a", 8],
  ]);
  sheet.getRange("D1").setValue("=SORT(A1:B4)");
  const readers = ["=SUM(E2:E4)", '=SUMIFS(E1:E9,D1:D9,"a")', "=SUM(OFFSET(D1,0,1,4))", "=SUM(E:E)"];
  for (const [at, formula] of readers.entries()) sheet.getRange(at, 6).setValue(formula);
  const seen = async () => {
    await calculation.settled();
    return readers.map((_, at) => sheet.getRange(at, 6).getValue());
  };
  expect(await seen()).toEqual([14, 9, 15, 15]);
  sheet.getRange("D3").setValue(5);
  expect(await seen()).toEqual([0, 0, 0, 0]);
  sheet.getRange("D3").clearContent();
  sheet.getRange("B1").setValue(100);
  expect(await seen()).toEqual([14, 108, 114, 114]);
  runtime.univer.dispose();
});
