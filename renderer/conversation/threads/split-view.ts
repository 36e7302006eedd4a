/** Several threads side by side. The open one is the target: it has its panel, and what is picked in the list shows there. */
import { useEffect } from "react";
import { create } from "zustand";
import { isComposing } from "../../ui-kit/index.ts";
import { navigateTo, openThreadId, threadPath } from "../base/index.ts";
import { findThread, useThreadList } from "./thread-list.ts";

const MOST_PANES = 4;

interface SplitView {
  readonly viewMode: "single" | "split";
  readonly splitPaneThreadIds: readonly string[];
}

export const useSplitView = create<SplitView>(() => ({ viewMode: "single", splitPaneThreadIds: [] }));

/** A thread that has no pane yet takes that of the one that was open before it. */
export function panesShowing(panes: readonly string[], threadId: string, before: string | undefined): string[] {
  if (panes.includes(threadId)) return [...panes];
  const place = panes.indexOf(before ?? "");
  return place < 0 ? [...panes, threadId].slice(-MOST_PANES) : panes.with(place, threadId);
}

export function setSplitPaneTarget(threadId: string): void {
  if (openThreadId() !== threadId) navigateTo(threadPath(threadId));
}

/** The open thread is joined by the last other one that is at hand. */
function setViewMode(viewMode: SplitView["viewMode"]): void {
  const open = openThreadId();
  if (viewMode === "single" || !open) {
    useSplitView.setState({ viewMode: "single", splitPaneThreadIds: [] });
    return;
  }
  const others = [...useThreadList.getState().threads.values()]
    .filter(({ id, archived, deletedAt }) => id !== open && !archived && deletedAt === undefined)
    .sort((one, other) => other.lastActiveAt - one.lastActiveAt);
  if (others[0]) useSplitView.setState({ viewMode, splitPaneThreadIds: [open, others[0].id] });
}

export function openBeside(threadId: string): void {
  const open = openThreadId();
  const { viewMode, splitPaneThreadIds } = useSplitView.getState();
  const panes = viewMode === "split" ? splitPaneThreadIds : [open].filter((id) => id !== undefined);
  if (panes.length > 0 && !panes.includes(threadId)) {
    // With all panes taken, the last that is not the open one gives way.
    const kept =
      panes.length < MOST_PANES
        ? panes
        : panes.toSpliced(
            panes.findLastIndex((id) => id !== open),
            1,
          );
    useSplitView.setState({ viewMode: "split", splitPaneThreadIds: [...kept, threadId] });
  }
  setSplitPaneTarget(threadId);
}

export function closePane(threadId: string): void {
  const rest = useSplitView.getState().splitPaneThreadIds.filter((id) => id !== threadId);
  const [next] = rest;
  useSplitView.setState(
    rest.length > 1 ? { splitPaneThreadIds: rest } : { viewMode: "single", splitPaneThreadIds: [] },
  );
  if (next && openThreadId() === threadId) setSplitPaneTarget(next);
}

/** Those that are on screen. */
export function shownThreadIds(): readonly string[] {
  const open = openThreadId();
  const { viewMode, splitPaneThreadIds } = useSplitView.getState();
  if (!open) return [];
  return viewMode === "split" ? [...new Set([open, ...splitPaneThreadIds])] : [open];
}

export function useSplitViewShortcuts(): void {
  useEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      if (!(event.ctrlKey || event.metaKey) || event.altKey || isComposing(event)) return;
      const { viewMode, splitPaneThreadIds } = useSplitView.getState();
      const isDigit = viewMode === "split" && /^[1-4]$/.test(event.key);
      if (event.key !== "\\" && !isDigit) return;
      event.preventDefault();
      if (!isDigit) return setViewMode(viewMode === "split" ? "single" : "split");
      const threadId = splitPaneThreadIds[Number(event.key) - 1];
      if (threadId && findThread(threadId)) setSplitPaneTarget(threadId);
    }
    window.addEventListener("keydown", onKeyDown);
    return () => window.removeEventListener("keydown", onKeyDown);
  }, []);
}
