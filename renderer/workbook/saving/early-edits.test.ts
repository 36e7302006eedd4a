/**
 * Edits a workbook while the engine is still computing. No formula may be left without a result, neither on the page
 * nor in the file.
 */
import { ICalculateFormulaService } from "@univerjs/engine-formula";
import type { FWorkbook, FWorksheet } from "@univerjs/sheets/facade";
import { afterEach, expect, test, vi } from "vitest";
import { pause } from "../../../shared/index.ts";
import { openWorkbookBytes } from "../../../xlsx-runtime/file/index.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { installFormulaEngine } from "../formulas/engine/install.ts";
import { gridDataOf } from "../formulas/testing/file-in-grid.ts";
import { wrapMethod } from "../grid/index.ts";
import { openLoaded } from "../loader/testing/open-loaded.ts";
import { settleLastEntry } from "../reading/index.ts";
import { recompute } from "./testing/edit-and-compare.ts";
import { firstDifference, type Results, resultNamed, resultsOf } from "./testing/shown-results.ts";

afterEach(() => vi.unstubAllGlobals());

const ROWS = 300;

/** Formulas without results, as many programs write them. */
const ledger = () =>
  smallWorkbook([
    {
      rows: Array.from({ length: ROWS }, (_, at) => {
        const row = at + 2;
        const formulas = [`A${row}*2`, `B${row}+1`, `SUM(A$2:A${row})`];
        const cells = formulas.map((formula, column) => `<c r="${"BCD"[column]}${row}"><f>${formula}</f></c>`);
        return `<row r="${row}"><c r="A${row}"><v>${(row * 37) % 100}</v></c>${cells.join("")}</row>`;
      })
        .concat(`<row r="${ROWS + 3}"><c r="B${ROWS + 3}"><f>SUM(B2:B${ROWS + 1})</f></c></row>`)
        .join(""),
    },
  ]);

async function storedResults(bytes: Uint8Array): Promise<Results> {
  const { formulas, data } = gridDataOf(await openWorkbookBytes(bytes, "a.xlsx"));
  return new Map(
    formulas.map(({ sheetId, cached, ...cell }) =>
      resultNamed({ ...cell, sheetName: data.sheets[sheetId]?.name ?? "", value: cached }),
    ),
  );
}

type Edit = (sheet: FWorksheet, workbook: FWorkbook) => unknown;

test.each<[string, Edit]>([
  ["a row is inserted", (sheet) => sheet.insertRows(5, 1)],
  ["a row is deleted", (sheet) => sheet.deleteRows(5, 1)],
  ["a row is moved", (sheet) => sheet.moveRows(sheet.getRange(200, 0), 3)],
  ["a list is sorted", (sheet) => sheet.getRange(1, 0, ROWS, 1).sort({ column: 0, ascending: true })],
  ["a number is typed", (sheet) => sheet.getRange("A9").setValue(5000)],
  [
    "an entry is undone",
    async (sheet, workbook) => {
      sheet.getRange("A9").setValue(5000);
      await workbook.undo();
    },
  ],
])("results are right in the file if %s before the first calculation has ended", async (_, edit) => {
  const { runtime, state, workbook, sheet, save } = await openLoaded(
    ledger(),
    (grid, ref) => void installFormulaEngine(grid, ref),
  );
  await edit(sheet, workbook);
  expect(await settleLastEntry(runtime, state)).toBe(true);
  const shown = resultsOf(workbook);
  const { bytes } = await save(true);
  expect(firstDifference(shown, await storedResults(bytes))).toBeUndefined();
  expect(firstDifference(shown, await recompute(bytes))).toBeUndefined();
  runtime.univer.dispose();
});

test("formulas that are moved keep their results until they are calculated again", async () => {
  const { runtime, state, sheet } = await openLoaded(ledger(), (grid, ref) => void installFormulaEngine(grid, ref));
  await settleLastEntry(runtime, state);
  const before = sheet.getRange("C20").getValue();
  expect(before).toBeGreaterThan(0);
  sheet.insertRows(5, 1);
  expect(sheet.getRange("C21").getValue()).toBe(before);
  runtime.univer.dispose();
});

test("changes during a calculation are computed once afterwards, with all of their dependents", async () => {
  const { runtime, state, sheet } = await openLoaded(ledger(), (grid, ref) => void installFormulaEngine(grid, ref));
  await settleLastEntry(runtime, state);
  const calculation = runtime.univer.__getInjector().get(ICalculateFormulaService);
  let begun = 0;
  wrapMethod(calculation, "execute", (execute) => (config) => {
    const computing = execute(config);
    if (++begun === 1) sheet.getRange("A9").setValue(5001);
    return computing;
  });
  const ended = new Promise((resolve) => calculation.executionCompleteListener$.subscribe(resolve));
  sheet.getRange("A9").setValue(5000);
  await ended;
  await pause(0);
  // Blocks the page for a moment. After that, everything that was waiting is due at once.
  for (const until = performance.now() + 400; performance.now() < until; );
  // On a busy machine, the second calculation may have begun already.
  const before = begun;
  sheet.getRange("A10").setValue(1);
  expect(await settleLastEntry(runtime, state)).toBe(true);
  expect(begun).toBe(before + 1);
  expect(sheet.getRange("B9:B10").getValues()).toEqual([[10_002], [2]]);
  runtime.univer.dispose();
});
