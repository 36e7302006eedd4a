/** A thread with its panel and everything else beside it. */
import { type ReactNode, useEffect, useLayoutEffect } from "react";
import { ended, waitForAll } from "../../../shared/index.ts";
import { hasUnfinishedAttachments } from "../attachments/index.ts";
import { useBrowserTabs } from "../browser/index.ts";
import { useThreadState } from "../chat/index.ts";
import { saveDraftsForReload } from "../composer/index.ts";
import { invokeDesktopChannel } from "../desktop/index.ts";
import { FilePane, FilesButton, useAutoOpenDeliveredFile } from "../files/index.ts";
import { useOutlineTab } from "../outline/index.ts";
import { PanelLayout, usePanel } from "../panel/index.ts";
import { ShareToggle } from "../picked-messages/index.ts";
import { usePreviewTabs } from "../previews/index.ts";
import { makeRoomForEditor } from "../sidebar/index.ts";
import { useDeckTabs, useIsControlLost } from "../slides/index.ts";
import { VoiceModeButton } from "../speech/index.ts";
import { OverviewButton, useOverviewTab } from "../teams/index.ts";
import { useIsWorkbookControlLost } from "../workbooks/index.ts";
import { TaskPanel, TaskPanelButton } from "./task-panel.tsx";

const LAST_RELOAD_KEY = "quorvel:recovery-reload-at";

/** The minimum time between two reloads, in case they don't help. */
const PAUSE_MS = 5 * 60_000;
const LOG_MS = 1000;

interface ThreadWorkspaceProps {
  readonly threadId: string;
  /** The thread is shown beside the open one, without a panel of its own. */
  readonly isAside: boolean;
  /** Renders the conversation. `tools` are the buttons for its header. */
  readonly children: (tools: ReactNode) => ReactNode;
}

export function ThreadWorkspace({ threadId, isAside, children }: ThreadWorkspaceProps) {
  const mode = usePanel(threadId, (panel) => panel.rightPanelMode);
  const FixedPane = usePanel(threadId, (panel) => (panel.fixedRightPanel === "files" ? FilePane : TaskPanel));
  const hasMessages = useThreadState(threadId, ({ messages }) => messages.length > 0);
  useAutoOpenDeliveredFile(threadId);
  const byMode = {
    fileBrowser: usePreviewTabs(threadId),
    pptEditor: useDeckTabs(threadId),
    browser: useBrowserTabs(threadId),
    teamOverview: useOverviewTab(threadId),
    outlinePreview: useOutlineTab(threadId),
  };
  const shown = Object.entries(byMode).find(([name]) => name === mode)?.[1];
  const tabs = Object.values(byMode).flatMap((each) => each.tabs);
  useRecoveryReload(threadId, shown?.tabs.find(({ id }) => id === shown.activeId)?.isEditor ?? false);
  const hasEditor = !isAside && tabs.some(({ isEditor, isWide }) => isEditor || isWide) && mode !== "status";
  useLayoutEffect(() => (hasEditor ? makeRoomForEditor() : undefined), [hasEditor]);
  return (
    <PanelLayout
      threadId={threadId}
      isAside={isAside}
      tabs={tabs}
      activeId={shown?.activeId}
      fixedPane={() => <FixedPane threadId={threadId} />}
    >
      {(showPanel) =>
        children(
          <>
            <VoiceModeButton threadId={threadId} />
            {hasMessages && <ShareToggle threadId={threadId} />}
            <OverviewButton threadId={threadId} />
            <TaskPanelButton threadId={threadId} />
            <FilesButton threadId={threadId} />
            {showPanel}
          </>,
        )
      }
    </PanelLayout>
  );
}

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

/**
 * Reloads the page when it has lost its connection to the editors, since a new page gets a new connection. The address, the
 * panel and the tabs are stored, so the same document is shown afterwards.
 */
function useRecoveryReload(threadId: string, showsEditor: boolean): void {
  const isLost = [useIsControlLost(), useIsWorkbookControlLost()].includes(true);
  useEffect(() => {
    let isNeeded = isLost && showsEditor;
    if (isNeeded) void reloadForAutoRecovery(threadId, () => isNeeded);
    return () => {
      isNeeded = false;
    };
  }, [threadId, isLost, showsEditor]);
}
