import { defineMessages } from "../../../ui-kit/index.ts";
import { countPendingEdits } from "../../journal/index.ts";
import { isWorkbookBusy, type ProtectedRange, type ViewCommandContext } from "../../view/index.ts";

const t = defineMessages({
  appApplyTxFailed: ["工作簿正忙，请稍后再试。", "The workbook is busy. Try again in a moment."],
  appProtectionNeedsFile: [
    "请先打开一个工作簿文件，再更改保护。",
    "Open a workbook file before changing its protection.",
  ],
  appProtectionNeedsIndexed: [
    "这张工作表还在读取，请稍后再试。",
    "This sheet is still being read. Try again in a moment.",
  ],
  appRangesPasswordBlocked: [
    "这张工作表有带密码的可编辑区域，无法在这里更改。",
    "This sheet has editable ranges with a password, which can't be changed here.",
  ],
  appRangesRecorded: ["已记录 {count} 个可编辑区域。", "{count} editable ranges are recorded."],
});

export interface AllowEditRanges {
  readonly ranges: readonly ProtectedRange[];
  /** The reason why the ranges can't be edited. */
  readonly error: string | null;
}

const activeSheetId = ({ gridRef }: ViewCommandContext) =>
  gridRef.current?.api.getActiveWorkbook()?.getActiveSheet()?.getSheetId();

export function readAllowEditRanges(context: ViewCommandContext): AllowEditRanges {
  const state = context.lazyWorkbookRef.current;
  const sheetId = activeSheetId(context);
  if (!state || !sheetId) return { ranges: [], error: t.appProtectionNeedsFile() };
  const ranges = state.sheetProtectedRanges.get(sheetId);
  if (!ranges && !state.editJournal.sheets.added.has(sheetId))
    return { ranges: [], error: t.appProtectionNeedsIndexed() };
  return { ranges: ranges ?? [], error: null };
}

/** Sets the ranges that people may edit on a protected sheet. Returns an error message, or null. */
export function setAllowEditRanges(
  context: ViewCommandContext,
  list: readonly Pick<ProtectedRange, "name" | "sqref">[],
): string | null {
  if (isWorkbookBusy(context)) return t.appApplyTxFailed();
  const state = context.lazyWorkbookRef.current;
  const sheetId = activeSheetId(context);
  if (!state || !sheetId) return t.appProtectionNeedsFile();
  const { ranges, error } = readAllowEditRanges(context);
  if (error) return error;
  if (ranges.some(({ hasPassword }) => hasPassword)) return t.appRangesPasswordBlocked();
  state.sheetProtectedRanges.set(
    sheetId,
    list.map(({ name, sqref }) => ({ name, sqref, hasPassword: false })),
  );
  state.editJournal.protectedRangesDirty.add(sheetId);
  context.setPendingEdits(countPendingEdits(state.editJournal));
  context.setMessage(t.appRangesRecorded({ count: list.length }));
  return null;
}
