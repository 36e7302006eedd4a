import type { DocumentEditors } from "../surfaces/index.ts";
import { closeSurface } from "./closing.ts";
import { threadOfSurface } from "./deck-tabs.ts";
import { DeckView } from "./deck-view.tsx";
import { useAttempts } from "./opening.ts";
import { slides } from "./surface-control.ts";
import { DECK_ICON } from "./thread-decks.tsx";

export const deckEditors: DocumentEditors = {
  kind: "pptx",
  client: slides,
  icon: DECK_ICON,
  View: DeckView,
  isOpening: () => Object.values(useAttempts.getState()).some((attempt) => attempt?.status === "opening"),
  onOpenings: useAttempts.subscribe,
  threadOf: threadOfSurface,
  close: closeSurface,
};
