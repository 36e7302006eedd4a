import { fileNameOf } from "../../../shared/index.ts";
import { previewKindOf } from "../../previews/index.ts";
import { fileIconForName } from "../../rich-content/index.ts";
import { closePreviewTab, openPreviewTab, type PanelTab, usePanel } from "../panel/index.ts";
import { AttachmentPreview } from "./attachment-preview.tsx";
import { ThreadFilePreview } from "./thread-host.tsx";

export function usePreviewTabs(threadId: string): { readonly tabs: PanelTab[]; readonly activeId: string | undefined } {
  return {
    activeId: usePanel(threadId, (panel) => panel.activePreviewTabId),
    tabs: usePanel(threadId, (panel) => panel.previewTabs).map((tab) => ({
      id: tab.id,
      title: tab.title,
      hint: tab.type === "local" ? tab.path : undefined,
      icon: <img src={fileIconForName(tab.type === "local" ? tab.path : tab.title)} alt="" width={16} height={16} />,
      activate: () => openPreviewTab(threadId, tab),
      close: () => closePreviewTab(threadId, tab.id),
      playsOn: /^(audio|video)$/.test(previewKindOf(tab.type === "local" ? tab.path : tab.title)),
      content: () =>
        tab.type === "local" ? (
          <ThreadFilePreview threadId={threadId} path={tab.path} name={fileNameOf(tab.path)} />
        ) : (
          <AttachmentPreview threadId={threadId} tab={tab} />
        ),
    })),
  };
}
