import { SheetsSelectionsService } from "@univerjs/sheets";
import { ISheetClipboardService } from "@univerjs/sheets-ui";
import { IClipboardInterfaceService } from "@univerjs/ui";
import { toast } from "../../../ui-kit/index.ts";
import { areResultsPending, holdsResults, untilResultsAreThere } from "../../formulas/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";
import { setMessage, type ViewContext } from "../../view/index.ts";
import { t } from "../texts.ts";
import { keepSelectedCells } from "./selected-cells.ts";

/**
 * While formulas are being computed, their cells show old results. So copies wait for the new ones, and pastes for the
 * copy.
 */
export function installComputedCopies(runtime: GridRuntime, { lazyWorkbookRef }: ViewContext): Disposer {
  const injector = runtime.univer.__getInjector();
  const selections = injector.get(SheetsSelectionsService);
  let latest: Promise<unknown> = Promise.resolve();

  return inReverse([
    wrapMethod(injector.get(ISheetClipboardService), "copy", (copy) => async (options) => {
      const workbook = runtime.api.getActiveWorkbook()?.getWorkbook();
      const sheet = workbook?.getActiveSheet();
      const selection = selections.getCurrentLastSelection();
      const lazy = lazyWorkbookRef.current ?? undefined;
      if (!workbook || !sheet || !selection || !areResultsPending(runtime, lazy, sheet.getSheetId()))
        return copy(options);
      if (!holdsResults(runtime, sheet, selection.range)) return copy(options);
      const copySelected = keepSelectedCells(runtime);
      const copying = untilResultsAreThere(runtime, lazy, sheet.getSheetId(), setMessage).then(() => {
        if (lazyWorkbookRef.current === lazy) return copySelected(() => copy(options));
        // Another workbook was opened meanwhile, so the selected cells are no longer those that should be copied.
        toast(t.notCopied(), { tone: "warning" });
        return false;
      });
      latest = copying.catch(() => {});
      return copying;
    }),
    wrapMethod(injector.get(IClipboardInterfaceService), "read", (read) => async () => {
      await latest;
      return read();
    }),
  ]);
}
