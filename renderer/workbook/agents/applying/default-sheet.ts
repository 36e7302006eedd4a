import type { WorkbookOperation } from "../../../../shared/workbook/index.ts";
import { countPendingEdits } from "../../journal/index.ts";
import { sheetIdOf } from "../../plans/index.ts";
import type { LazyWorkbook } from "../../view/index.ts";

const DEFAULT_NAME = "Sheet1";

/** Finds the empty sheet of a new file, which is removed if the plan only uses sheets that it creates. */
export function unusedDefaultSheet(
  { file, editJournal }: Pick<LazyWorkbook, "file" | "editJournal">,
  operations: readonly WorkbookOperation[],
): string | undefined {
  const [sheet, ...others] = file.sheets;
  const isNew = others.length === 0 && sheet?.name === DEFAULT_NAME && sheet.storedCellCount === 0;
  if (!isNew || file.visuals.length > 0 || countPendingEdits(editJournal) > 0) return undefined;
  const has = (name: WorkbookOperation["op"]) => operations.some(({ op }) => op === name);
  // A workbook needs at least one visible sheet.
  if (!has("add_sheet") || has("set_sheet_hidden")) return undefined;
  // A formula, a chart or a defined name of the plan may refer to the sheet.
  const isNamed = JSON.stringify(operations).includes(DEFAULT_NAME);
  const isChanged = operations.some((op) => "sheetId" in op && sheetIdOf([sheet], op.sheetId) === sheet.id);
  return isNamed || isChanged ? undefined : sheet.id;
}
