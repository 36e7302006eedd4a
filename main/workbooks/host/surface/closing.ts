/** Closes workbooks, at the person's request or, if they aren't in use, without a question. */
import {
  emitHosted,
  type HostedCloseResult,
  type HostedEditorIdentity,
  type HostedFlushResult,
  hostedSnapshot,
} from "../../../editor-surface/index.ts";
import { flushForReclaim } from "../reclaim/attempt.ts";
import { beginCloseForReclaim } from "../reclaim/finishing.ts";
import type { WorkbookHost } from "../state/host.ts";
import { requireHosted } from "../state/hosted.ts";
import { destroyHostedEditor } from "./release.ts";

const CLOSED: HostedCloseResult = { kind: "closed", documentRetained: false };

/** Commits the text that is being typed. The close guard saves it, except in a close without a question. */
export async function flushHostedEditor(
  host: WorkbookHost,
  identity: HostedEditorIdentity,
): Promise<HostedFlushResult> {
  const hosted = requireHosted(host, identity);
  const { recovery, reclaiming } = hosted;
  if (recovery !== undefined) return { kind: "crash-contained", recovery };
  return reclaiming ? flushForReclaim(host, hosted, reclaiming) : { kind: "flushed" };
}

export async function beginClose(host: WorkbookHost, identity: HostedEditorIdentity): Promise<HostedCloseResult> {
  const hosted = requireHosted(host, identity);
  const { accessClosed, reclaiming, page, window } = hosted;
  if (accessClosed) return CLOSED;
  if (reclaiming) return beginCloseForReclaim(host, hosted, reclaiming);
  if (!page.isDestroyed && !(await host.sheets.requestSheetsClose(page, window))) {
    return { kind: "cancelled", snapshot: hostedSnapshot(hosted) };
  }
  hosted.accessClosed = true;
  // The surface manager releases the page, unless the save has read the file again: then the manager follows a new
  // binding.
  if (hosted.identity.generation !== identity.generation) {
    await destroyHostedEditor(host, hosted.identity);
    emitHosted(hosted, { kind: "editor-closed" });
  }
  return CLOSED;
}
