import { defineMessages, type RibbonItem } from "../../../ui-kit/index.ts";
import { changePageSetup, drawPageBreakOverlay, effectivePageBreaks, pageTexts } from "../../panels/index.ts";
import { type GridTarget, onSelection, type ViewCommandContext } from "../../view/index.ts";
import { defineCommand } from "../command.ts";
import { type RibbonState, ribbonStore, WITH_FILE } from "../state.ts";

const t = defineMessages({
  breaks: ["分隔符", "Breaks"],
  breakInsert: ["插入分页符", "Insert Page Break"],
  breakRemove: ["删除分页符", "Remove Page Break"],
  breakReset: ["重设所有分页符", "Reset All Page Breaks"],
  breakPreview: ["分页预览", "Page Break Preview"],
});

/** For each sheet with a preview of its page breaks, the function that removes the lines. */
const overlays = new Map<string, () => void>();

function togglePageBreakPreview({ runtime, sheet }: GridTarget, _: string, context: ViewCommandContext) {
  const sheetId = sheet.getSheetId();
  const remove = overlays.get(sheetId);
  if (remove) {
    remove();
    overlays.delete(sheetId);
    context.setMessage(pageTexts.appPageBreakPreviewOff());
  } else {
    const state = context.lazyWorkbookRef.current;
    if (!state) return context.setMessage(pageTexts.appPageSetupNeedsFile());
    if (!effectivePageBreaks(state, sheetId)) return context.setMessage(pageTexts.appBreaksNeedIndexed());
    overlays.set(sheetId, drawPageBreakOverlay(runtime, sheet, state, context));
    context.setMessage(pageTexts.appPageBreakPreviewOn());
  }
  ribbonStore.setState({ breakPreviews: new Set(overlays.keys()) });
}

/** Forgets the previews when another workbook is shown. */
export function forgetPageBreakPreviews(): void {
  for (const remove of overlays.values()) remove();
  overlays.clear();
  ribbonStore.setState({ breakPreviews: new Set() });
}

const withIndex = (breaks: readonly number[], index: number) =>
  index > 0 ? [...new Set([...breaks, index])].sort((a, b) => a - b) : [...breaks];

/** Changes the page breaks above the active cell's row and left of its column. */
function changePageBreaks(kind: "insert" | "remove" | "reset") {
  return ({ sheet, range }: GridTarget, _: string, context: ViewCommandContext) => {
    const state = context.lazyWorkbookRef.current;
    if (!state) return context.setMessage(pageTexts.appPageSetupNeedsFile());
    const breaks = effectivePageBreaks(state, sheet.getSheetId());
    if (!breaks) return context.setMessage(pageTexts.appBreaksNeedIndexed());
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

export const pageBreaksMenu: RibbonItem<RibbonState> = {
  kind: "menu",
  label: t.breaks,
  icon: "pageBreak",
  ...WITH_FILE,
  items: [
    defineCommand("page-break-insert", {
      ...WITH_FILE,
      label: t.breakInsert,
      run: onSelection(changePageBreaks("insert")),
    }),
    defineCommand("page-break-remove", {
      ...WITH_FILE,
      label: t.breakRemove,
      run: onSelection(changePageBreaks("remove")),
    }),
    defineCommand("page-break-reset", {
      ...WITH_FILE,
      label: t.breakReset,
      run: onSelection(changePageBreaks("reset")),
    }),
  ],
};

export const previewPageBreaks = defineCommand("toggle-page-break-preview", {
  ...WITH_FILE,
  label: t.breakPreview,
  icon: "pageBreak",
  checked: ({ breakPreviews, sheetId }) => breakPreviews.has(sheetId),
  run: onSelection(togglePageBreakPreview),
});
