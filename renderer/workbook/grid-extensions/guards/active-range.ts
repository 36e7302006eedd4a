import { areaAddress, cellCountOf } from "../../../../shared/workbook/index.ts";
import type { GridRuntime } from "../../grid/index.ts";
import { type LazyWorkbook, loadRangeIntoGrid, sheetExtent } from "../../loader/index.ts";
import { t } from "../../loader/messages.ts";
import type { MessageSink, Ref } from "../../window/view-context.ts";

const MOST_CELLS = 200_000;

/**
 * Of a large file, only what was looked at is in the grid. Before the grid works on the selected cells, this brings in
 * the others. "refused" when they can't come.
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
  const within = (end: number, count: number) => (Number.isNaN(end) ? count - 1 : Math.min(end, count - 1));
  const area = {
    startRow: range.startRow || 0,
    startColumn: range.startColumn || 0,
    endRow: within(range.endRow, extent.rows),
    endColumn: within(range.endColumn, extent.columns),
  };
  if (area.endRow < area.startRow || area.endColumn < area.startColumn) return "grid";
  if (cellCountOf(area) > MOST_CELLS && !state.flags.preloadComplete) {
    setMessage(t.appRangeTooManyCells({ range: areaAddress(area), max: MOST_CELLS }));
    return "refused";
  }
  const isLoaded = await loadRangeIntoGrid(runtime, lazyWorkbookRef, sheet, area, setMessage).catch(() => false);
  return isLoaded ? "grid" : "refused";
}
