import { afterEach, expect, test, vi } from "vitest";
import type { WorkbookRangeRequest } from "../../../../shared/workbook/index.ts";
import { openWorkbookBytes } from "../../../../xlsx-runtime/file/index.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { CellEdits, cellKey } from "../../journal/index.ts";
import { createLazyWorkbook, unitIdOf } from "../../view/lazy-workbook.ts";
import { installFormulaEngine } from "../engine/install.ts";
import { createGrid } from "../testing/file-in-grid.ts";

const COUNT = 30_000;
const rows = Array.from(
  { length: COUNT },
  (_, at) => `<row r="${at + 1}"><c r="A${at + 1}"><v>${at + 1}</v></c></row>`,
);

afterEach(() => vi.unstubAllGlobals());

test("a formula includes cells that the grid hasn't loaded, with their unsaved edits", async () => {
  const opened = await openWorkbookBytes(smallWorkbook([{ rows: rows.join("") }]), "long.xlsx");
  const lazy = createLazyWorkbook(opened.file, false);
  const readWorkbookRange = vi.fn(async ({ sessionId: _, ...request }: WorkbookRangeRequest) =>
    opened.readRange(request),
  );
  vi.stubGlobal("window", { workbookHost: { readWorkbookRange } });
  const sheetId = "sheet-1";
  lazy.loadedRanges.set(sheetId, { startRow: 0, endRow: 9, startColumn: 0, endColumn: 25 });
  lazy.editJournal.cells.set(
    sheetId,
    new CellEdits([[cellKey(19999, 0), { row: 19_999, column: 0, hasValue: true, value: null }]]),
  );
  const runtime = createGrid();
  installFormulaEngine(runtime, { current: lazy });
  const cellData = Object.fromEntries(Array.from({ length: 10 }, (_, row) => [row, { 0: { v: row + 1, t: 2 } }]));
  const workbook = runtime.api.createWorkbook({
    id: unitIdOf(opened.file),
    sheetOrder: [sheetId],
    sheets: { [sheetId]: { id: sheetId, name: "Sheet1", rowCount: COUNT, columnCount: 26, cellData } },
  });
  const sheet = workbook.getActiveSheet();
  const shownIn = (address: string) => sheet.getRange(address).getValue();

  sheet.getRange("C1").setValue({ f: "=SUM(A1:A10)" });
  await expect.poll(() => shownIn("C1")).toBe(55);
  expect(readWorkbookRange).not.toHaveBeenCalled();

  sheet.getRange("C2").setValue({ f: "=SUM(A:A)" });
  sheet.getRange("C3").setValue({ f: '=INDIRECT("A25000")' });
  const shown: unknown[] = [];
  await expect
    .poll(() => {
      shown.push(shownIn("C2"));
      return shownIn("C3");
    })
    .toBe(25_000);
  expect(shownIn("C2")).toBe((COUNT * (COUNT + 1)) / 2 - 20_000);
  // The sum of only some of the cells was never displayed.
  expect(new Set(shown).size).toBeLessThanOrEqual(2);

  // The first missing cell refers to another one, which is also missing.
  sheet.getRange("C4").setValue({ f: '=INDIRECT("A"&(A29000-100))' });
  await expect.poll(() => shownIn("C4")).toBe(28_900);
  runtime.univer.dispose();
});
