/** Presentations from the person's own disk, which belong to no thread: opened by the system, or by the picker. */
import { create } from "zustand";
import { Button, EmptyState } from "../../ui-kit/index.ts";
import { navigateTo, PATHS, threadPath, usePath } from "../base/index.ts";
import { invokeDesktopChannel } from "../desktop/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { HeaderButton, type PanelTab, TabbedPanel } from "../panel/index.ts";
import { ListScreen } from "../screen-kit/index.ts";
import { closeSurface } from "./closing.ts";
import { deckPathOf, showDeckTab, threadOfSurface } from "./deck-tabs.ts";
import { DeckView } from "./deck-view.tsx";
import { useAttempts } from "./opening.ts";
import { RecentDecks, useRecentDecks } from "./recent-decks.tsx";
import styles from "./slides.module.css";
import { isResident, useSurfaceHost } from "./surface-control.ts";
import { t } from "./texts.ts";
import { DECK_ICON } from "./thread-decks.tsx";

const useOwnFiles = create<{ readonly ids: readonly string[]; readonly shownId?: string }>(() => ({ ids: [] }));
let hasLooked = false;

/**
 * The page learns of such a file only from the snapshot: a surface that no thread has asked for. A new one is shown at
 * once. While a thread's file is being opened, its surface can't be told from one.
 */
export function adoptOwnFiles(): void {
  const host = useSurfaceHost.getState();
  const isOpening = Object.values(useAttempts.getState()).some((attempt) => attempt?.status === "opening");
  if (!host || isOpening) return;
  const ids = host.surfaces
    .filter((surface) => isResident(surface) && surface.lifecycle !== "opening-access")
    .map(({ surfaceId }) => surfaceId)
    .filter((id) => !threadOfSurface(id));
  const added = ids.findLast((id) => !useOwnFiles.getState().ids.includes(id));
  useOwnFiles.setState({ ids, ...(added && { shownId: added }) });
  // After a reload they are new only to the page.
  const isElsewhere = !hasLooked && usePath.getState() !== PATHS.home;
  hasLooked = true;
  if (added && !isElsewhere && usePath.getState() !== PATHS.slides) navigateTo(PATHS.slides);
}

/** Wherever that is: alone, or beside a thread. */
export function showOpenDeck(surfaceId: string): void {
  const threadId = threadOfSurface(surfaceId);
  const path = deckPathOf(surfaceId);
  if (threadId && path) showDeckTab(threadId, path, { userInitiated: true });
  else useOwnFiles.setState({ shownId: surfaceId });
  navigateTo(threadId ? threadPath(threadId) : PATHS.slides);
}

function openPresentationSurface(): void {
  invokeDesktopChannel("pptx.open").catch((error) => reportErrorToast(error, { fallbackTitle: t.cannotOpen() }));
}

function NoneOpen() {
  const recent = useRecentDecks();
  if (!recent) return null;
  const open = (
    <Button variant="primary" icon="open" onClick={openPresentationSurface}>
      {t.openFile()}
    </Button>
  );
  if (recent.length > 0) {
    return (
      <ListScreen title={t.untitled()} description={t.noDecksHint()} actions={open}>
        <RecentDecks decks={recent} />
      </ListScreen>
    );
  }
  return (
    <EmptyState
      icon="fileSlides"
      title={t.noDecks()}
      description={t.noDecksHint()}
      action={open}
      className={styles.instead}
    />
  );
}

export function NativeSlidesPage() {
  const { ids, shownId } = useOwnFiles();
  const host = useSurfaceHost();
  const surfaces = host?.surfaces.filter((surface) => ids.includes(surface.surfaceId) && isResident(surface)) ?? [];
  if (surfaces.length === 0) return <NoneOpen />;
  const tabs = surfaces.map(
    (surface): PanelTab => ({
      id: surface.surfaceId,
      title: surface.title,
      icon: DECK_ICON,
      dirty: surface.dirty,
      activate: () => useOwnFiles.setState({ shownId: surface.surfaceId }),
      close: async () => (await closeSurface(surface.surfaceId)) && surfaces.length === 1 && navigateTo(PATHS.home),
      content: () => <DeckView surface={surface} />,
    }),
  );
  const actions = <HeaderButton icon="open" label={t.openFile()} onClick={openPresentationSurface} />;
  return <TabbedPanel tabs={tabs} activeId={shownId} actions={actions} className={styles.alone} />;
}
