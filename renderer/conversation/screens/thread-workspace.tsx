/** A thread with all that stands beside it. */

import { type ReactNode, useLayoutEffect } from "react";
import { useBrowserTabs } from "../browser/index.ts";
import { useThreadState } from "../chat/index.ts";
import { FilePane, FilesButton, useAutoOpenDeliveredFile } from "../files/index.ts";
import { useOutlineTab } from "../outline/index.ts";
import { PanelLayout, usePanel } from "../panel/index.ts";
import { ShareToggle } from "../picked-messages/index.ts";
import { usePreviewTabs } from "../previews/index.ts";
import { makeRoomForEditor } from "../sidebar/index.ts";
import { useDeckTabs } from "../slides/index.ts";
import { VoiceModeButton } from "../speech/index.ts";
import { OverviewButton, useOverviewTab } from "../teams/index.ts";
import { useRecoveryReload } from "./recovery-reload.ts";
import { TaskPanel, TaskPanelButton } from "./task-panel.tsx";

interface ThreadWorkspaceProps {
  readonly threadId: string;
  readonly isAside: boolean;
  /** The conversation, given the buttons for its header. */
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
