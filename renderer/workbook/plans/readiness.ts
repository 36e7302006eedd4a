import type { WorkbookOperation } from "../../../shared/workbook/index.ts";
import { sheetInFile } from "../journal/index.ts";
import { isWithoutCells, pivotObjection } from "../protection/index.ts";
import { type LazyWorkbook, touchesPivot } from "../view/index.ts";
import { replacedArea } from "./places-after.ts";

const SHIFTS_OR_MERGES: ReadonlySet<string> = new Set([
  "insert_rows",
  "delete_rows",
  "insert_cols",
  "delete_cols",
  "merge_cells",
] satisfies WorkbookOperation["op"][]);
const FILTERS: ReadonlySet<string> = new Set([
  "set_filter",
  "clear_filter",
  "set_filter_criteria",
] satisfies WorkbookOperation["op"][]);

export const TABLE_FILTER = "This sheet's auto-filter belongs to a table — table filters cannot be edited yet.";

const OF_WHOLE_SHEETS: ReadonlySet<string> = new Set([
  "rename_sheet",
  "move_sheet",
  "delete_sheet",
  "duplicate_sheet",
  "set_sheet_hidden",
  "protect_sheet",
  "set_page_setup",
  "edit_chart",
  "edit_shape",
  "delete_visual",
] satisfies WorkbookOperation["op"][]);

const nameOf = (workbook: LazyWorkbook, sheetId: string) => {
  const { renamed, added } = workbook.editJournal.sheets;
  return renamed.get(sheetId) ?? added.get(sheetId)?.name ?? sheetInFile(workbook, sheetId)?.name ?? sheetId;
};

/** The objection to an operation on cells of a chart sheet or of its copy, which no save could write. */
export function chartSheetObjection(workbook: LazyWorkbook, op: WorkbookOperation): string | undefined {
  if (!("sheetId" in op) || OF_WHOLE_SHEETS.has(op.op)) return undefined;
  const changed =
    "targetSheetId" in op && op.targetSheetId !== undefined ? [op.sheetId, op.targetSheetId] : [op.sheetId];
  const chart = changed.find((sheetId) => isWithoutCells(workbook, sheetId));
  return chart && `Sheet "${nameOf(workbook, chart)}" is a chart and has no cells. Use another sheet.`;
}

/** Why an operation can't be applied to the workbook now, or at all. The text is for the agent. */
export function planReadinessObjection(workbook: LazyWorkbook, op: WorkbookOperation): string | undefined {
  if (!("sheetId" in op)) return undefined;
  const { sheetId } = op;
  const ofChart = chartSheetObjection(workbook, op);
  if (ofChart) return ofChart;
  if (SHIFTS_OR_MERGES.has(op.op)) {
    const { pivotAdds } = workbook.editJournal;
    const sheet = workbook.file.sheets.find(({ id }) => id === sheetId);
    const hasPivot = (sheet?.pivotRanges.length ?? 0) > 0 || pivotAdds.some((pivot) => pivot.sheetId === sheetId);
    return hasPivot
      ? `Sheet "${nameOf(workbook, sheetId)}" contains a PivotTable — row/column inserts, deletions, and merges are blocked there because a shift would desync the baked pivot output. Make the change on a sheet without pivot tables.`
      : undefined;
  }
  const replaced = replacedArea(op);
  if (replaced && touchesPivot(workbook, sheetId, replaced)) return pivotObjection(workbook, sheetId);
  const isOfFile = !workbook.editJournal.sheets.added.has(sheetId);
  return FILTERS.has(op.op) && isOfFile ? filterObjection(workbook, sheetId) : undefined;
}

function filterObjection({ formulaMode, flags, filterOrigins }: LazyWorkbook, sheetId: string): string | undefined {
  if (!formulaMode)
    return "Filter changes need the fully-loaded mode — this workbook is too large and streams partially, so filters cannot be edited.";
  if (!flags.preloadComplete)
    return "Filter changes need the workbook fully loaded — it is still loading; retry after loading completes.";
  return filterOrigins.get(sheetId)?.origin === "table" ? TABLE_FILTER : undefined;
}
