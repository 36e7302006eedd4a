/** The presentations that the person had open last, to go on with. Those of a thread open beside it. */
import { useEffect, useState } from "react";
import type { Thread } from "../../../shared/conversation/index.ts";
import type { DesktopData } from "../../../shared/desktop/index.ts";
import { toast } from "../../ui-kit/index.ts";
import { navigateTo, threadPath } from "../base/index.ts";
import { invokeDesktopChannel } from "../desktop/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { formatMoment } from "../screen-kit/index.ts";
import { threadTitle, useThreadList } from "../threads/index.ts";
import { showDeckTab } from "./deck-tabs.ts";
import styles from "./slides.module.css";
import { t } from "./texts.ts";
import { DECK_ICON } from "./thread-decks.tsx";

type RecentDeck = DesktopData<"pptx.listRecent">[number];

/** Absent until they are known. */
export function useRecentDecks(): readonly RecentDeck[] | undefined {
  const [decks, setDecks] = useState<readonly RecentDeck[]>();
  const threads = useThreadList((list) => list.threads);
  useEffect(() => void invokeDesktopChannel("pptx.listRecent").then(setDecks, () => setDecks([])), []);
  return decks?.filter((deck) => "id" in deck || isThere(threads.get(deck.threadId)));
}

function isThere(thread: Thread | undefined): boolean {
  return thread !== undefined && thread.deletedAt === undefined;
}

async function openDeck(deck: RecentDeck): Promise<void> {
  if ("threadId" in deck) {
    showDeckTab(deck.threadId, deck.path, { userInitiated: true });
    navigateTo(threadPath(deck.threadId));
    return;
  }
  try {
    if (!(await invokeDesktopChannel("pptx.openRecent", { id: deck.id }))) toast(t.deckGone(), { tone: "warning" });
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.cannotOpen() });
  }
}

export function RecentDecks({ decks }: { readonly decks: readonly RecentDeck[] }) {
  const threads = useThreadList((list) => list.threads);
  const placeOf = (deck: RecentDeck) => {
    if ("folder" in deck) return deck.folder;
    const thread = threads.get(deck.threadId);
    return thread ? threadTitle(thread) : "";
  };
  return (
    <section aria-label={t.recent()} className={styles.recent}>
      <h2>{t.recent()}</h2>
      <ul>
        {decks.map((deck) => (
          <li key={"id" in deck ? deck.id : deck.path}>
            <button type="button" onClick={() => openDeck(deck)}>
              {DECK_ICON}
              <span title={deck.name}>{deck.name}</span>
              <span title={placeOf(deck)}>{placeOf(deck)}</span>
              <time>{formatMoment(deck.modifiedAt)}</time>
            </button>
          </li>
        ))}
      </ul>
    </section>
  );
}
