import type { ReactNode } from "react";

/** A tab in the panel: a presentation, a file or a web page. */
export interface PanelTab {
  readonly id: string;
  readonly title: string;
  /** The full path or address, which is shown in a tooltip. */
  readonly hint?: string | undefined;
  readonly icon: ReactNode;
  readonly dirty?: boolean | undefined;
  /** The tab shows an editor, for which the panel is wider. */
  readonly isEditor?: boolean | undefined;
  /** The panel is as wide as for an editor, since one will open in this tab. */
  readonly isWide?: boolean | undefined;
  readonly activate: () => void;
  /**
   * Closes the tab, perhaps after a question to the person, who can keep it open. Without this function, the tab can't
   * be closed.
   */
  readonly close?: () => unknown;
  readonly content: () => ReactNode;
  /** Buttons for the panel's header while the tab is in front. */
  readonly actions?: () => ReactNode;
  /** Keeps the contents alive while another tab is in front, for instance because music is playing. */
  readonly goesOn?: boolean | undefined;
}

export const PANEL = "data-tabbed-panel";

/** Whether the person is working in the panel, for instance in a page with a form. */
export function isPanelInUse(): boolean {
  return document.activeElement?.matches(`[${PANEL}] :is(iframe, input, textarea, [contenteditable])`) ?? false;
}

/** Chooses the tab to show after one was closed: the next one, or else the nearest before it. */
export function pickTabAfterClose<Tab extends { readonly id: string }>(
  before: readonly Tab[],
  closedId: string | undefined,
  left: readonly Tab[],
): Tab | undefined {
  const place = before.findIndex(({ id }) => id === closedId);
  const nearest = [...before.slice(place + 1), ...before.slice(0, Math.max(place, 0)).reverse()];
  return nearest.flatMap(({ id }) => left.find((tab) => tab.id === id) ?? [])[0] ?? left.at(-1);
}
