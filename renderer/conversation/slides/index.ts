/**
 * Presentations beside the thread. The editors belong to the main process; the page has their tabs, and reserves the
 * space for them.
 */
export { CoWriteButton } from "./co-write-button.tsx";
export { copyPagedDeck, copySourceArtifact, openThreadPresentationLink } from "./copies.ts";
export { deckEditors } from "./deck-editors.tsx";
export { DeckSelector } from "./deck-selector.tsx";
export { showDeckTab, useShownDeckPath } from "./deck-tabs.ts";
export { followSlides } from "./follow.ts";
export { PickedSelection, sendAboutSelection } from "./picked-selection.tsx";
export { askAgain, sendBesideDeck } from "./sending.ts";
export { surfaceControl, useIsControlLost } from "./surface-control.ts";
export { useDeckTabs } from "./thread-decks.tsx";
export { TranslateMenu } from "./translate-menu.tsx";
