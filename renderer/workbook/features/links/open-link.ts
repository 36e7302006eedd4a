import { errorMessage } from "../../../../shared/index.ts";
import { normalizeLinkTarget } from "../../journal/index.ts";
import type { ViewCommandContext } from "../../view/index.ts";
import { t } from "../messages.ts";
import { linkOfCell } from "./cell-link.ts";
import { jumpToInternalLink } from "./internal-links.ts";

const WEB_OR_MAIL = /^(https?:\/\/|mailto:)/i;

/** Where the active cell leads: to a place in the workbook, or out of it. */
export async function openCellLink(context: ViewCommandContext): Promise<void> {
  const runtime = context.gridRef.current;
  const state = context.lazyWorkbookRef.current;
  const sheet = runtime?.api.getActiveWorkbook()?.getActiveSheet();
  const cell = sheet?.getActiveCell() ?? sheet?.getActiveRange();
  const target = state && sheet && cell && linkOfCell(state, sheet.getSheetId(), cell.getRow(), cell.getColumn());
  if (!runtime || !target) return;
  if (target.startsWith("#")) await jumpToInternalLink(runtime, target.slice(1), context.setMessage);
  else {
    // Files also have links such as "www.example.com".
    const address = WEB_OR_MAIL.test(target) ? target : (normalizeLinkTarget(target) ?? "");
    if (!WEB_OR_MAIL.test(address) || !URL.canParse(address)) return context.setMessage(t.appLinkNotOpened({ target }));
    // The host knows the schemes in small letters, as this writes them.
    await window.workbookHost.openExternalLink(new URL(address).href);
  }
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
