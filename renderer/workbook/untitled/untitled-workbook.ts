/** Shows an untitled workbook while no file is open. Agents can change it by plans. */
import { parseCell } from "../../../shared/workbook/index.ts";
import { view } from "../view/index.ts";
import { createSessionEngine } from "./create-session-engine.ts";
import type { WorkbookSessionEngine } from "./session-engine.ts";
import { createSnapshotWorkbook } from "./snapshot-workbook.ts";

const UNTITLED_UNIT = "new-workbook";

/** The untitled workbook. The results of its formulas come from the grid. */
export const engine: WorkbookSessionEngine = createSessionEngine((sheetId, address) => {
  const sheet = view.gridRef.current?.api.getWorkbook(UNTITLED_UNIT)?.getSheetBySheetId(sheetId);
  const cell = parseCell(address);
  return (cell && sheet?.getRange(cell.row, cell.column).getRawValue()) ?? null;
});

export function showUntitledWorkbook(): void {
  const runtime = view.gridRef.current;
  if (runtime) createSnapshotWorkbook(runtime, engine.getSnapshot(), UNTITLED_UNIT, "Untitled");
}
