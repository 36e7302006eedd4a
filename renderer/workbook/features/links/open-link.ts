import { errorMessage } from "../../../../shared/index.ts";
import { jumpToInternalLink } from "../../loader/index.ts";
import type { ViewCommandContext } from "../../window/index.ts";
import { linkOfCell } from "./cell-link.ts";

/** Where the active cell leads: to a place in the workbook, or out of it. */
export async function openCellLink(context: ViewCommandContext): Promise<void> {
  const runtime = context.gridRef.current;
  const state = context.lazyWorkbookRef.current;
  const sheet = runtime?.api.getActiveWorkbook()?.getActiveSheet();
  const cell = sheet?.getActiveCell() ?? sheet?.getActiveRange();
  const target = state && sheet && cell && linkOfCell(state, sheet.getSheetId(), cell.getRow(), cell.getColumn());
  if (!runtime || !target) return;
  if (target.startsWith("#")) await jumpToInternalLink(runtime, target.slice(1), context.setMessage);
  else await window.workbookHost.openExternalLink(target);
}

/** A click with Ctrl (Cmd on macOS) opens the cell's link. */
export function followLinkClicks(grid: HTMLElement, context: () => ViewCommandContext): () => void {
  function onClick({ ctrlKey, metaKey }: MouseEvent): void {
    if (ctrlKey || metaKey)
      openCellLink(context()).catch((error: unknown) => context().setMessage(errorMessage(error)));
  }
  grid.addEventListener("click", onClick);
  return () => grid.removeEventListener("click", onClick);
}
