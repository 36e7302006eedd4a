import { useEffect } from "react";
import { PreviewLoading } from "../../previews/index.ts";
import { EmptyState } from "../../ui-kit/index.ts";
import { loadOlderMessages, useThreadState } from "../chat/index.ts";
import type { PreviewTab } from "../panel/index.ts";
import styles from "./previews.module.css";
import { t } from "./texts.ts";
import { ThreadFilePreview } from "./thread-host.tsx";

interface AttachmentPreviewProps {
  readonly threadId: string;
  readonly tab: Extract<PreviewTab, { type: "attachment" }>;
}

/** A tab that comes back with its thread may belong to a message before the newest page. */
export function AttachmentPreview({ threadId, tab }: AttachmentPreviewProps) {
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
