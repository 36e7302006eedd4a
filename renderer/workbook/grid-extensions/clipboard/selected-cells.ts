import { SheetsSelectionsService } from "@univerjs/sheets";
import { type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";

/**
 * Remembers the selected cells for a copy that runs later. The returned function runs the copy with this selection,
 * since the grid copies what is selected at that moment.
 */
export function keepSelectedCells({ univer, api }: GridRuntime): <Result>(copy: () => Result) => Result {
  const selections = univer.__getInjector().get(SheetsSelectionsService);
  const workbook = api.getActiveWorkbook()?.getWorkbook();
  const sheet = workbook?.getActiveSheet();
  const selection = selections.getCurrentLastSelection();
  return (copy) => {
    if (!workbook || !sheet) return copy();
    const restore = inReverse([
      wrapMethod(selections, "getCurrentLastSelection", () => () => selection),
      wrapMethod(workbook, "getActiveSheet", () => () => sheet),
    ]);
    try {
      return copy();
    } finally {
      restore();
    }
  };
}
