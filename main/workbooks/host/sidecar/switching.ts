/** Makes agents wait while a page opens another workbook, until it has confirmed that it shows that one. */
import type { DesktopPage } from "@quorvel/desktop";
import { emitHosted } from "../../../editor-surface/index.ts";
import { invalidateAgentRuntime } from "../agents/fence.ts";
import type { WorkbookHost } from "../state/host.ts";
import { findByPage } from "../state/hosted.ts";
import { sendAgentHandshake } from "../surface/handshake.ts";

export function onWorkbookSessionOpened(host: WorkbookHost, page: DesktopPage, sessionId: string): void {
  const hosted = findByPage(host, page.id);
  if (!hosted) return;
  hosted.pendingFileSessionId = sessionId;
  invalidateAgentRuntime(host, hosted, "XLSX_WORKBOOK_SWITCHED", true);
  hosted.rendererState = "loading";
  hosted.revision = 0;
  // The page tells its changes only when it shows the workbook, which can take long.
  hosted.display = { ...hosted.display, dirty: host.sheets.hasReportedSheetsChanges(page) };
  const { handle, generation: oldGeneration } = hosted.identity;
  const newGeneration = oldGeneration + 1;
  hosted.identity = { handle, generation: newGeneration };
  emitHosted(hosted, { kind: "binding-changed", oldGeneration, newGeneration, display: hosted.display });
}

export function confirmWorkbookOpened(host: WorkbookHost, pageId: number, sessionId: unknown): void {
  const hosted = findByPage(host, pageId);
  const isAwaited = typeof sessionId === "string" && sessionId === hosted?.pendingFileSessionId;
  if (!hosted || !isAwaited || hosted.rendererState !== "loading") {
    throw new Error("XLSX_WORKBOOK_BINDING_UNAVAILABLE");
  }
  hosted.pendingFileSessionId = undefined;
  sendAgentHandshake(hosted);
}
