import { areaHolds, boundedArea, isInOrder } from "../../../../shared/workbook/index.ts";
import type { GridRuntime } from "../../grid/index.ts";
import { loadRangeIntoGrid } from "../../loader/index.ts";
import { holdInputForNow, type LazyWorkbook, type MessageSink, type Ref, sheetExtent } from "../../view/index.ts";

/**
 * Loads the selected cells before a command of the grid works on them: in a large file, the grid only has those that
 * were in sight. Input that arrives meanwhile waits for the command. Returns "refused" if the cells can't be loaded.
 */
export async function prepareActiveRangeForGrid(
  runtime: GridRuntime,
  lazyWorkbookRef: Ref<LazyWorkbook>,
  setMessage: MessageSink,
): Promise<"grid" | "refused"> {
  const state = lazyWorkbookRef.current;
  const sheet = runtime.api.getActiveWorkbook()?.getActiveSheet();
  const range = sheet?.getActiveRange()?.getRange();
  const extent = sheet && state && sheetExtent(state, sheet.getSheetId());
  if (!state || state.formulaMode || !range || !extent) return "grid";
  const area = boundedArea(range, extent.rows, extent.columns);
  if (!isInOrder(area)) return "grid";
  const loaded = state.loadedRanges.get(sheet.getSheetId());
  if (loaded && areaHolds(loaded, area)) return "grid";
  const release = holdInputForNow();
  try {
    return (await loadRangeIntoGrid(runtime, lazyWorkbookRef, sheet, area, setMessage)) ? "grid" : "refused";
  } finally {
    release();
  }
}
