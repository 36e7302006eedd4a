import type { DesktopPage, Sender } from "@quorvel/desktop";
import type { WorkbookHost } from "../state/host.ts";
import { findByPage, isReady, type XlsxHostedWorkbook } from "../state/hosted.ts";

/**
 * Checks a page's access to the clipboard. Only pages of open workbooks have it, and private content is only for the
 * one in which the person is working.
 */
export function authorizePage(
  host: WorkbookHost,
  { page }: Sender<DesktopPage>,
  needs: { readonly focus: boolean },
): XlsxHostedWorkbook {
  const hosted = findByPage(host, page.id);
  const isOpen = hosted && !host.quitPaused && !hosted.reclaiming && !hosted.accessClosed && isReady(hosted);
  if (!isOpen || (needs.focus && !page.isFocused)) {
    throw new Error("Clipboard access requires an active XLSX editor main frame");
  }
  return hosted;
}
