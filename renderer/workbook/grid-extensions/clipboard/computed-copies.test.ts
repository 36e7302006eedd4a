import { SheetsSelectionsService } from "@univerjs/sheets";
import { ISheetClipboardService } from "@univerjs/sheets-ui";
import { IClipboardInterfaceService } from "@univerjs/ui";
import { afterAll, expect, test, vi } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { installFormulaEngine } from "../../formulas/index.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { installComputedCopies } from "./computed-copies.ts";

afterAll(() => void vi.unstubAllGlobals());

test("a copy waits for formulas that are being computed, and a paste for the copy", async () => {
  const rows = '<row r="1"><c r="A1"><v>1</v></c><c r="B1"><f>A1*2</f><v>2</v></c></row>';
  const { runtime, state, workbook, sheet } = await openLoaded(smallWorkbook([{ rows }]), installFormulaEngine);
  const injector = runtime.univer.__getInjector();
  const selections = injector.get(SheetsSelectionsService);
  const done: unknown[] = [];
  const clipboard = {
    async copy() {
      const { startRow = 0, startColumn = 0 } = selections.getCurrentLastSelection()?.range ?? {};
      const cell = workbook.getActiveSheet().getRange(startRow, startColumn);
      done.push([cell.getA1Notation(), cell.getValue()]);
      return true;
    },
  };
  const read = async () => {
    done.push("read");
    return [];
  };
  injector.add([ISheetClipboardService, { useValue: clipboard as never }]);
  injector.add([IClipboardInterfaceService, { useValue: { read } as never }]);
  const shown = { current: state };
  installComputedCopies(runtime, { gridRef: { current: runtime }, lazyWorkbookRef: shown });

  sheet.getRange("B1").activate();
  sheet.getRange("A1").setValue(5);
  const copying = clipboard.copy();
  sheet.getRange("A1").activate();
  await injector.get(IClipboardInterfaceService).read();
  expect(await copying).toBe(true);
  expect(done).toEqual([["B1", 10], "read"]);
  // The copied cell has no formula.
  sheet.getRange("B1").setValue({ f: "=A1*3" });
  await clipboard.copy();
  expect(done.at(-1)).toEqual(["A1", 5]);

  sheet.getRange("B1").activate();
  sheet.getRange("A1").setValue(6);
  const late = clipboard.copy();
  shown.current = { ...state };
  expect(await late).toBe(false);
  expect(done.at(-1)).toEqual(["A1", 5]);
});
