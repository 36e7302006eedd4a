import type { WorkbookOperation } from "../../../shared/workbook/index.ts";
import { pivotObjection } from "../protection/index.ts";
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

/** Why an operation can't be applied to the workbook now, or at all. The text is for the agent. */
export function planReadinessObjection(workbook: LazyWorkbook, op: WorkbookOperation): string | undefined {
  if (!("sheetId" in op)) return undefined;
  const { sheetId } = op;
  const withoutCells = workbook.file.sheets.find(
    ({ id, hasNoCells }) => hasNoCells && (id === sheetId || ("targetSheetId" in op && id === op.targetSheetId)),
  );
  if (withoutCells && !OF_WHOLE_SHEETS.has(op.op))
    return `Sheet "${withoutCells.name}" is a chart and has no cells. Use another sheet.`;
  if (SHIFTS_OR_MERGES.has(op.op)) {
    const { sheets, pivotAdds } = workbook.editJournal;
    const sheet = workbook.file.sheets.find(({ id }) => id === sheetId);
    const hasPivot = (sheet?.pivotRanges.length ?? 0) > 0 || pivotAdds.some((pivot) => pivot.sheetId === sheetId);
    const name = sheets.renamed.get(sheetId) ?? sheets.added.get(sheetId)?.name ?? sheet?.name ?? sheetId;
    return hasPivot
      ? `Sheet "${name}" contains a PivotTable — row/column inserts, deletions, and merges are blocked there because a shift would desync the baked pivot output. Make the change on a sheet without pivot tables.`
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
