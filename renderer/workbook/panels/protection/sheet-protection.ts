import type { LazyWorkbook } from "../../loader/index.ts";

/** As wanted since the file was opened, else as the file has it. */
export function isSheetProtected(state: LazyWorkbook | undefined, sheetId: string): boolean {
  const wanted = state?.editJournal.sheetProtection.get(sheetId);
  return (wanted ?? state?.sheetProtections.get(sheetId))?.protected ?? false;
}
