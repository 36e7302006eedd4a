import type { DesktopPage, Sender } from "@quorvel/desktop";
import type { WorkbookHost } from "../state/host.ts";
import { findByPage, isReady, type XlsxHostedWorkbook } from "../state/hosted.ts";

/** Only the page of an open workbook is served, and what is private only to the one that its user is at. */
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
