import { cellKeyOf } from "../../journal/index.ts";
import type { LazyWorkbook } from "../../view/index.ts";

/** Where the cell leads: as edited since the file was opened, else as the file has it. */
export function linkOfCell(state: LazyWorkbook, sheetId: string, row: number, column: number): string | null {
  const key = cellKeyOf(row, column);
  const edited = state.editJournal.hyperlinks.get(sheetId)?.get(key);
  return edited !== undefined ? edited : (state.hyperlinkTargets.get(sheetId)?.get(key) ?? null);
}
