import { pause } from "../../../shared/index.ts";
import { areaHolds } from "../../../shared/workbook/index.ts";
import { type LazyWorkbook, type MessageSink, sheetExtent } from "../view/index.ts";
import { readingTexts as t } from "./texts.ts";

const LOOK_MS = 50;

/** Whether all of the sheet is in the grid. */
export function isSheetWhole(lazy: LazyWorkbook, sheetId: string): boolean {
  const extent = sheetExtent(lazy, sheetId);
  if (lazy.flags.preloadComplete || !extent || extent.rows === 0 || extent.columns === 0) return true;
  const loaded = lazy.loadedRanges.get(sheetId);
  const whole = { startRow: 0, startColumn: 0, endRow: extent.rows - 1, endColumn: extent.columns - 1 };
  return lazy.formulaMode && loaded !== undefined && areaHolds(loaded, whole);
}

/** Of a workbook that is too large for the grid, no more comes by itself than what is in sight. */
export function isSheetComing(lazy: LazyWorkbook, sheetId: string): boolean {
  return lazy.formulaMode && !lazy.disposed && !isSheetWhole(lazy, sheetId);
}

/** For what works on a list as far as it goes: a part of it would be sorted, filtered or summed by itself. */
export async function untilSheetIsWhole(
  lazy: LazyWorkbook | undefined,
  sheetId: string,
  setMessage: MessageSink,
): Promise<void> {
  if (!lazy || !isSheetComing(lazy, sheetId)) return;
  setMessage(t.appListComing());
  while (isSheetComing(lazy, sheetId)) await pause(LOOK_MS);
  setMessage("");
}
