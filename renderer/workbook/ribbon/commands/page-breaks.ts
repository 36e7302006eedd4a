import { changePageSetup, drawPageBreakOverlay, effectivePageBreaks, pageTexts as t } from "../../panels/index.ts";
import type { GridTarget, ViewCommandContext } from "../../view/index.ts";
import { ribbonStore } from "../state.ts";

/** By sheet: what takes the lines away. */
const overlays = new Map<string, () => void>();

export function togglePageBreakPreview({ runtime, sheet }: GridTarget, _: string, context: ViewCommandContext) {
  const sheetId = sheet.getSheetId();
  const remove = overlays.get(sheetId);
  if (remove) {
    remove();
    overlays.delete(sheetId);
    context.setMessage(t.appPageBreakPreviewOff());
  } else {
    const state = context.lazyWorkbookRef.current;
    if (!state) return context.setMessage(t.appPageSetupNeedsFile());
    if (!effectivePageBreaks(state, sheetId)) return context.setMessage(t.appBreaksNeedIndexed());
    overlays.set(sheetId, drawPageBreakOverlay(runtime, sheet, state));
    context.setMessage(t.appPageBreakPreviewOn());
  }
  ribbonStore.setState({ breakPreviews: new Set(overlays.keys()) });
}

/** For another workbook: the lines went with the one before. */
export function forgetPageBreakPreviews(): void {
  overlays.clear();
  ribbonStore.setState({ breakPreviews: new Set() });
}

const withIndex = (breaks: readonly number[], index: number) =>
  index > 0 ? [...new Set([...breaks, index])].sort((a, b) => a - b) : [...breaks];

/** Breaks stand above the active cell's row and left of its column. */
export function changePageBreaks(kind: "insert" | "remove" | "reset") {
  return ({ sheet, range }: GridTarget, _: string, context: ViewCommandContext) => {
    const state = context.lazyWorkbookRef.current;
    if (!state) return context.setMessage(t.appPageSetupNeedsFile());
    const breaks = effectivePageBreaks(state, sheet.getSheetId());
    if (!breaks) return context.setMessage(t.appBreaksNeedIndexed());
    const [row, column] = [range.getRow(), range.getColumn()];
    const edit =
      kind === "reset"
        ? { rowBreaks: [], colBreaks: [] }
        : kind === "insert"
          ? { rowBreaks: withIndex(breaks.rowBreaks, row), colBreaks: withIndex(breaks.colBreaks, column) }
          : {
              rowBreaks: breaks.rowBreaks.filter((index) => index !== row),
              colBreaks: breaks.colBreaks.filter((index) => index !== column),
            };
    const failure = changePageSetup(context, edit);
    if (failure !== null) context.setMessage(failure);
    sheet.refreshCanvas();
  };
}
