import { useEffect } from "react";
import { fileNameOf } from "../../../shared/index.ts";
import { PreviewLoading, previewKindOf, readableName } from "../../previews/index.ts";
import { EmptyState, Icon } from "../../ui-kit/index.ts";
import { openLinkInBrowserTab } from "../browser/index.ts";
import { describeViews, loadOlderMessages, useThreadState } from "../chat/index.ts";
import { fileIconOf } from "../file-face/index.ts";
import {
  closePreviewTab,
  LastingContent,
  openPreviewTab,
  type PanelTab,
  type PreviewTab,
  usePanel,
} from "../panel/index.ts";
import { SitePreview, useKnownSites } from "../sites/index.ts";
import { DocumentPreview, isCloudDocument } from "../spaces/index.ts";
import { closeWorkbook, opensInEditor, useOpenWorkbooks, WorkbookEditor } from "../workbooks/index.ts";
import { describeFile } from "./in-view.ts";
import styles from "./previews.module.css";
import { t } from "./texts.ts";
import { ThreadFilePreview } from "./thread-host.tsx";

describeViews(describeFile);

export function usePreviewTabs(threadId: string): { readonly tabs: PanelTab[]; readonly activeId: string | undefined } {
  const editorOf = useOpenWorkbooks(threadId);
  const { sites } = useKnownSites();
  function panelTab(tab: PreviewTab): PanelTab {
    const { id, title } = tab;
    const path = tab.type === "local" ? tab.path : undefined;
    const common = { id, title, hint: path, activate: () => openPreviewTab(threadId, tab) };
    if (path !== undefined && opensInEditor(path)) {
      const editor = editorOf(path);
      return {
        ...common,
        title: editor?.title ?? title,
        icon: <FileIcon name={path} />,
        dirty: editor?.dirty,
        isEditor: true,
        close: async () => (await closeWorkbook(threadId, path)) && closePreviewTab(threadId, id),
        content: () => <WorkbookEditor threadId={threadId} path={path} />,
      };
    }
    if (tab.type === "site") {
      const { appId, revision } = tab;
      const openLink = (url: string, linkTitle?: string) => openLinkInBrowserTab(threadId, url, linkTitle);
      return {
        ...common,
        title: sites.find((site) => site.id === appId)?.name ?? title,
        icon: <FileIcon name=".html" />,
        close: () => closePreviewTab(threadId, id),
        content: () => (
          <LastingContent threadId={threadId} tabId={id}>
            <SitePreview appId={appId} revision={revision} openLink={openLink} />
          </LastingContent>
        ),
      };
    }
    if (tab.type === "cloudDoc") {
      return {
        ...common,
        hint: tab.url,
        icon: <Icon name="cloud" />,
        close: () => closePreviewTab(threadId, id),
        content: () => <DocumentPreview url={tab.url} />,
      };
    }
    const kind = previewKindOf(path ?? title);
    const preview =
      tab.type === "attachment" ? (
        <AttachmentPreview threadId={threadId} tab={tab} />
      ) : (
        <ThreadFilePreview threadId={threadId} path={tab.path} name={fileNameOf(tab.path)} />
      );
    return {
      ...common,
      title: readableName(title),
      icon: <FileIcon name={path ?? title} />,
      close: () => closePreviewTab(threadId, id),
      goesOn: kind === "audio" || kind === "video",
      content: () =>
        kind === "html" ? (
          <LastingContent threadId={threadId} tabId={id}>
            {preview}
          </LastingContent>
        ) : (
          preview
        ),
    };
  }
  return {
    activeId: usePanel(threadId, (panel) => panel.activePreviewTabId),
    tabs: usePanel(threadId, (panel) => panel.previewTabs)
      // Such a tab may have been stored by another edition, which has cloud documents.
      .filter((tab) => tab.type !== "cloudDoc" || isCloudDocument(tab.url))
      .map(panelTab),
  };
}

function FileIcon({ name }: { readonly name: string }) {
  return <img src={fileIconOf(name)} alt="" width={16} height={16} />;
}

interface AttachmentPreviewProps {
  readonly threadId: string;
  readonly tab: Extract<PreviewTab, { type: "attachment" }>;
}

/** Shows an attachment. The message of a restored tab may be older than the loaded ones. */
function AttachmentPreview({ threadId, tab }: AttachmentPreviewProps) {
  const message = useThreadState(threadId, ({ messages }) => messages.find(({ id }) => id === tab.messageId));
  const isLoading = useThreadState(threadId, ({ historyStatus }) => historyStatus === "loading");
  const searchedTo = useThreadState(threadId, ({ messages, hasMore, olderStatus }) =>
    !message && hasMore && olderStatus !== "failed" ? messages[0]?.id : undefined,
  );
  useEffect(() => {
    if (searchedTo) void loadOlderMessages(threadId);
  }, [threadId, searchedTo]);
  const block = message?.contentBlocks?.[tab.blockIndex];
  if (block && "url" in block && block.type === tab.attachmentKind) {
    return <ThreadFilePreview threadId={threadId} path={block.url} name={block.fileName ?? tab.title} />;
  }
  if (isLoading || searchedTo) return <PreviewLoading text={t.findingAttachment()} />;
  return <EmptyState icon="fileError" title={t.attachmentGone()} className={styles.notice} />;
}
