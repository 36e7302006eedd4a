import { pause } from "../../../shared/index.ts";
import { areaHolds } from "../../../shared/workbook/index.ts";
import { UserError } from "../../ui-kit/index.ts";
import { type LazyWorkbook, type MessageSink, sheetExtent } from "../view/index.ts";
import { readingTexts as t } from "./texts.ts";

const LOOK_MS = 50;

/** Whether the sheet is loaded completely. */
export function isSheetWhole(lazy: LazyWorkbook, sheetId: string): boolean {
  const extent = sheetExtent(lazy, sheetId);
  if (lazy.flags.preloadComplete || !extent || extent.rows === 0 || extent.columns === 0) return true;
  const loaded = lazy.loadedRanges.get(sheetId);
  const whole = { startRow: 0, startColumn: 0, endRow: extent.rows - 1, endColumn: extent.columns - 1 };
  return lazy.formulaMode && loaded !== undefined && areaHolds(loaded, whole);
}

/**
 * Whether the rest of the sheet is still being loaded. A workbook that is too large for the grid is never loaded
 * completely.
 */
export function isSheetLoading(lazy: LazyWorkbook, sheetId: string): boolean {
  return lazy.formulaMode && !lazy.disposed && !isSheetWhole(lazy, sheetId);
}

/**
 * Waits until the sheet is loaded, for commands that need a complete list, such as sorting and filtering. Throws a
 * `UserError` if the rest can't be loaded.
 */
export async function untilSheetIsWhole(
  lazy: LazyWorkbook | undefined,
  sheetId: string,
  setMessage: MessageSink,
): Promise<void> {
  if (!lazy || !isSheetLoading(lazy, sheetId)) return;
  setMessage(t.appListComing());
  while (isSheetLoading(lazy, sheetId)) {
    if (lazy.flags.preloadFailed) throw new UserError(t.appRestUnread());
    await pause(LOOK_MS);
  }
  setMessage("");
}
