/** Releases a workbook's page, and everything that is kept for it. */
import { emitHosted, type HostedEditorIdentity } from "../../../editor-surface/index.ts";
import { invalidateAgentRuntime } from "../agents/fence.ts";
import { requireSupervisor, type WorkbookHost } from "../state/host.ts";
import { isRegistered, requireHosted, type XlsxHostedWorkbook } from "../state/hosted.ts";

/** Destroys an editor. One that has gone already is no error. */
export async function destroyHostedEditor(host: WorkbookHost, identity: HostedEditorIdentity): Promise<void> {
  if (!host.hosted.has(identity.handle)) return;
  const hosted = requireHosted(host, identity);
  const { page, view, window, reclaiming } = hosted;
  hosted.accessClosed = true;
  if (reclaiming) reclaiming.revoked = true;
  invalidateAgentRuntime(host, hosted, "Xlsx renderer was destroyed while request was in flight");
  forget(host, hosted);
  if (view) page.close();
  else window.destroy();
}

/** Cleans up after a page that has gone by itself: its window was closed, or the browser ended it. */
export function onPageGone(host: WorkbookHost, hosted: XlsxHostedWorkbook): void {
  if (!isRegistered(host, hosted)) return;
  invalidateAgentRuntime(host, hosted, "Xlsx renderer closed while request was in flight");
  forget(host, hosted);
  emitHosted(hosted, { kind: "editor-closed" });
}

function forget(host: WorkbookHost, { identity, workbookSessionId, subscriptions }: XlsxHostedWorkbook): void {
  for (const unsubscribe of subscriptions.splice(0)) unsubscribe();
  const { capabilities, threadBindings } = host.agents;
  capabilities.revokeForWorkbook(workbookSessionId);
  for (const [thread, handle] of threadBindings) if (handle === identity.handle) threadBindings.delete(thread);
  host.hosted.delete(identity.handle);
  requireSupervisor(host).unregisterWorkbookSession(workbookSessionId);
}
