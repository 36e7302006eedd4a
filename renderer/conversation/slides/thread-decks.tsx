/** Shows a thread's presentations as tabs of its panel. */
import { useEffect } from "react";
import { ended, errorCode, fileNameOf, normalizePath } from "../../../shared/index.ts";
import { fileIconForName } from "../../rich-content/index.ts";
import { Button, EmptyState } from "../../ui-kit/index.ts";
import { ErrorText, reportErrorToast } from "../notices/index.ts";
import { ShareButton } from "../online-shares/index.ts";
import type { PanelTab } from "../panel/index.ts";
import { EDITOR_TEXTS, fileKey, OpenElsewhere } from "../surfaces/index.ts";
import { closePptEditorTab } from "./closing.ts";
import { baseCopyAt, restoreBaseCopy } from "./copies.ts";
import { isNowhere, NO_DECKS, type PptEditorTab, showDeckTab, usePptEditors } from "./deck-tabs.ts";
import { DeckView, Opening } from "./deck-view.tsx";
import { ensureSurface, useAttempts } from "./opening.ts";
import styles from "./slides.module.css";
import { findSurface, isResident, useIsControlLost, useSurfaceHost } from "./surface-control.ts";
import { t } from "./texts.ts";

export const DECK_ICON = <img src={fileIconForName(".pptx")} alt="" width={16} height={16} />;

const tabId = (path: string) => `deck:${normalizePath(path)}`;

export function useDeckTabs(threadId: string): { readonly tabs: PanelTab[]; readonly activeId: string | undefined } {
  const { tabs, filePath } = usePptEditors((editors) => editors[threadId] ?? NO_DECKS);
  const host = useSurfaceHost();
  return {
    activeId: filePath && tabId(filePath),
    tabs: tabs.flatMap((tab) => {
      const found = findSurface(tab.surfaceId, host);
      const surface = found && isResident(found) ? found : undefined;
      if (isNowhere(tab) && !surface) return [];
      return {
        id: tabId(tab.path),
        title: tab.isOwn && surface ? surface.title : fileNameOf(tab.path),
        hint: tab.path,
        icon: DECK_ICON,
        dirty: surface?.dirty,
        isEditor: true,
        activate: () => showDeckTab(threadId, tab.path),
        close: () => closePptEditorTab(threadId, tab.path),
        content: () => <NativePptSurfacePanel threadId={threadId} tab={tab} />,
        actions: () => !tab.isOwn && <ShareButton threadId={threadId} path={tab.path} />,
      };
    }),
  };
}

function NativePptSurfacePanel({ threadId, tab }: { readonly threadId: string; readonly tab: PptEditorTab }) {
  const { path, surfaceId } = tab;
  const surface = useSurfaceHost((host) => findSurface(surfaceId, host));
  const attempt = useAttempts((attempts) => attempts[fileKey(threadId, path)]);
  const isHostRunning = useSurfaceHost((host) => host?.suspended === false);
  const isControlLost = useIsControlLost();
  const open = () => void ended(ensureSurface(threadId, path));
  // The effect must not depend on `open`. Otherwise, a visible presentation whose editor was closed to free memory
  // would be opened again immediately.
  // biome-ignore lint/correctness/useExhaustiveDependencies: `open` is made of these
  useEffect(() => void (isHostRunning && open()), [threadId, path, isHostRunning]);

  if (surface && isResident(surface) && !isControlLost) return <DeckView surface={surface} />;
  const elsewhere = !tab.isOwn && <OpenElsewhere threadId={threadId} path={path} />;
  const error = attempt?.status === "failed" ? attempt.error : undefined;
  if (isControlLost || error) {
    const isMissing = !isControlLost && errorCode(error) === "NOT_FOUND";
    const copy = isMissing ? baseCopyAt(threadId, path) : undefined;
    const restore = (requestId: string) => restoreBaseCopy(threadId, requestId).then(open, reportErrorToast);
    const action = copy ? (
      <Button onClick={() => restore(copy.requestId)}>{t.restoreCopy()}</Button>
    ) : (
      <>
        <Button onClick={open}>{EDITOR_TEXTS.retry()}</Button>
        {!isControlLost && !isMissing && elsewhere}
      </>
    );
    return (
      <EmptyState
        icon="fileError"
        title={t.cannotOpen()}
        description={
          isControlLost ? EDITOR_TEXTS.controlLost() : <ErrorText error={error} fallback={EDITOR_TEXTS.unreadable()} />
        }
        action={action}
        className={styles.instead}
      />
    );
  }
  if (attempt || !surface) return <Opening />;
  const hasFailed = surface.lifecycle === "failed-terminal";
  return (
    <EmptyState
      icon={hasFailed ? "fileError" : "fileSlides"}
      title={hasFailed ? t.cannotOpen() : t.released()}
      description={hasFailed ? t.notStarted() : surface.reclaimed && EDITOR_TEXTS.reclaimed()}
      action={
        <>
          <Button onClick={open}>{EDITOR_TEXTS.reopen()}</Button>
          {hasFailed && elsewhere}
        </>
      }
      className={styles.instead}
    />
  );
}
