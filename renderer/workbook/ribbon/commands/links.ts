import { linkOfCell, setCellLink } from "../../features/index.ts";
import { countPendingEdits, normalizeLinkTarget } from "../../journal/index.ts";
import { activeCellOf, type GridTarget, type ViewCommandContext } from "../../view/index.ts";
import { t } from "./messages.ts";

/** The active cell's link; null takes it away. */
export function linkActiveCell(grid: GridTarget, text: string | null, context: ViewCommandContext) {
  const state = context.lazyWorkbookRef.current;
  if (!state) return context.setMessage(t.appLinkNeedsFile());
  const target = text === null ? null : normalizeLinkTarget(text);
  if (target === undefined) return context.setMessage(t.appLinkInvalid());
  const cell = activeCellOf(grid);
  const [row, column] = [cell.getRow(), cell.getColumn()];
  if (linkOfCell(state, grid.sheet.getSheetId(), row, column) === target) return;
  setCellLink(grid.runtime, state, grid.sheet, { row, column }, target, () =>
    context.setPendingEdits(countPendingEdits(state.editJournal)),
  );
}
