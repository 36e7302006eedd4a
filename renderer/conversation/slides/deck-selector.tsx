import { fileNameOf, isSamePath, runUnobserved } from "../../../shared/index.ts";
import { Button, type Command, Icon, Menu } from "../../ui-kit/index.ts";
import { NO_DECKS, showDeckTab, usePptEditors, useShownDeckPath } from "./deck-tabs.ts";
import styles from "./slides.module.css";
import { refreshSurfaces } from "./surface-control.ts";
import { t } from "./texts.ts";
import { DECK_ICON } from "./thread-decks.tsx";

/** Shows which of the open presentations the next message is about, and lets the person choose another one. */
export function DeckSelector({ threadId }: { readonly threadId: string }) {
  const tabs = usePptEditors((editors) => editors[threadId] ?? NO_DECKS).tabs;
  const shown = useShownDeckPath(threadId);
  if (tabs.length === 0 || (tabs.length === 1 && shown)) return null;
  const name = shown ? fileNameOf(shown) : t.chooseDeck();
  const items = tabs.map(
    ({ path }): Command<unknown> => ({
      id: `deck.${path}`,
      label: fileNameOf(path),
      checked: () => shown !== undefined && isSamePath(path, shown),
      run: () => showDeckTab(threadId, path, { userInitiated: true }),
    }),
  );
  const trigger = (
    <Button
      variant="ghost"
      className={styles.deckSelector}
      aria-label={t.deckOfMessage({ name })}
      onFocus={() => runUnobserved(refreshSurfaces)}
    >
      {DECK_ICON}
      <span>{name}</span>
      <Icon name="chevronDown" size={12} />
    </Button>
  );
  return <Menu items={items} side="top" trigger={trigger} />;
}
