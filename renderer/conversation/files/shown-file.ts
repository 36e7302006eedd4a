import { type PreviewTab, usePanel } from "../panel/index.ts";
import { useShownDeckPath } from "../slides/index.ts";

export function useShownTab(threadId: string): PreviewTab | undefined {
  return usePanel(threadId, ({ rightPanelMode, previewTabs, activePreviewTabId }) =>
    rightPanelMode === "fileBrowser" ? previewTabs.find(({ id }) => id === activePreviewTabId) : undefined,
  );
}

/** The path of the file that the panel shows in a preview or an editor. Empty if it shows none. */
export function useShownPath(threadId: string): string {
  const tab = useShownTab(threadId);
  return useShownDeckPath(threadId) ?? (tab?.type === "local" ? tab.path : "");
}
