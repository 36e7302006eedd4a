/**
 * A page that has lost its line to the editors gets a new one by loading again. The address, the panel and its tabs
 * are stored as they change, so it comes back to the same document.
 */
import { useEffect } from "react";
import { ended, waitForAll } from "../../../shared/index.ts";
import { hasUnfinishedAttachments } from "../attachments/index.ts";
import { saveDraftsForReload } from "../composer/index.ts";
import { invokeDesktopChannel } from "../desktop/index.ts";
import { useIsControlLost } from "../slides/index.ts";
import { useIsWorkbookControlLost } from "../workbooks/index.ts";

const LAST_RELOAD_KEY = "quorvel:recovery-reload-at";

/** A reload that did not help is not repeated at once. The record lapses, so that it blocks no later recovery. */
const PAUSE_MS = 5 * 60_000;
const LOG_MS = 1000;

function log(event: string, threadId: string): Promise<void> {
  return ended(invokeDesktopChannel("diagnostics.log", { kind: "error", message: `${event} thread=${threadId}` }));
}

async function reloadForAutoRecovery(threadId: string, isNeeded: () => boolean): Promise<void> {
  try {
    if (Date.now() - Number(sessionStorage.getItem(LAST_RELOAD_KEY)) < PAUSE_MS) return;
    await saveDraftsForReload();
    if (hasUnfinishedAttachments()) throw new Error("An attachment would be lost");
    if (!isNeeded()) return;
    sessionStorage.setItem(LAST_RELOAD_KEY, String(Date.now()));
    await waitForAll([log("auto-recovery-requested", threadId)], LOG_MS);
    location.reload();
  } catch {
    await log("auto-recovery-backup-failed", threadId);
  }
}

export function useRecoveryReload(threadId: string, showsEditor: boolean): void {
  const isLost = [useIsControlLost(), useIsWorkbookControlLost()].includes(true);
  useEffect(() => {
    let isNeeded = isLost && showsEditor;
    if (isNeeded) void reloadForAutoRecovery(threadId, () => isNeeded);
    return () => {
      isNeeded = false;
    };
  }, [threadId, isLost, showsEditor]);
}
