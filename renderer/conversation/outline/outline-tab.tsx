import { useEffect, useLayoutEffect } from "react";
import { outlineIntroduction } from "../../../shared/conversation/index.ts";
import { EmptyState, Icon, Spinner } from "../../ui-kit/index.ts";
import { isRunning, useThreadState } from "../chat/index.ts";
import { type PanelTab, usePanel } from "../panel/index.ts";
import { closeIfAgreed, closeOutline, openOutline, useOutlineInSight } from "./opening.ts";
import styles from "./outline.module.css";
import { outlineIn } from "./outline-in.ts";
import { OutlinePane } from "./outline-pane.tsx";
import { t } from "./texts.ts";

const TAB_ID = "outline-preview";

export function useOutlineTab(threadId: string): { readonly tabs: PanelTab[]; readonly activeId: string } {
  const messageId = usePanel(threadId, ({ activeOutlinePreview }) => activeOutlinePreview);
  const outline = useThreadState(threadId, outlineIn(messageId));
  if (!messageId) return { tabs: [], activeId: TAB_ID };
  const name = outline && outlineIntroduction(outline.text).name;
  const tab: PanelTab = {
    id: TAB_ID,
    title: t.outline(),
    hint: name ? t.outlineOf({ name }) : undefined,
    icon: <Icon name="outline" />,
    isWide: true,
    activate: () => openOutline(threadId, messageId),
    close: () => closeOutline(threadId),
    content: () => <OutlinePreview key={messageId} threadId={threadId} messageId={messageId} />,
  };
  return { tabs: [tab], activeId: TAB_ID };
}

function OutlinePreview({ threadId, messageId }: { readonly threadId: string; readonly messageId: string }) {
  const outline = useThreadState(threadId, outlineIn(messageId));
  const isLoading = useThreadState(threadId, ({ historyStatus }) => historyStatus === "loading");
  const isAtWork = useThreadState(threadId, isRunning);
  useEffect(() => (isAtWork ? () => closeIfAgreed(threadId, messageId) : undefined), [isAtWork, threadId, messageId]);
  useLayoutEffect(() => {
    useOutlineInSight.setState({ messageId });
    return () => useOutlineInSight.setState({ messageId: undefined });
  }, [messageId]);
  if (outline) return <OutlinePane key={outline.text} threadId={threadId} messageId={messageId} outline={outline} />;
  if (isLoading) return <Spinner size={20} className={styles.loading} />;
  return <EmptyState icon="outline" title={t.gone()} description={t.goneHint()} className={styles.loading} />;
}
