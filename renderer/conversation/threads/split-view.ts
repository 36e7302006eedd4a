/**
 * Shows several threads side by side. The open one has the panel, and a thread that is picked in the list takes its
 * pane.
 */
import { useEffect } from "react";
import { create } from "zustand";
import { isComposing } from "../../ui-kit/index.ts";
import { navigateTo, openThreadId, threadPath } from "../base/index.ts";
import { findThread, useThreadList } from "./thread-list.ts";

const MAX_PANES = 4;

interface SplitView {
  readonly viewMode: "single" | "split";
  readonly splitPaneThreadIds: readonly string[];
}

export const useSplitView = create<SplitView>(() => ({ viewMode: "single", splitPaneThreadIds: [] }));

/** The panes after a thread was opened. If it has no pane yet, it takes that of the previously open thread. */
export function panesShowing(panes: readonly string[], threadId: string, before: string | undefined): string[] {
  if (panes.includes(threadId)) return [...panes];
  const place = panes.indexOf(before ?? "");
  return place < 0 ? [...panes, threadId].slice(-MAX_PANES) : panes.with(place, threadId);
}

export function setSplitPaneTarget(threadId: string): void {
  if (openThreadId() !== threadId) navigateTo(threadPath(threadId));
}

/** Switches between one pane and several. The second pane gets the thread that was active last. */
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
    // If all panes are taken, the last one is replaced, unless that is the open thread.
    const kept =
      panes.length < MAX_PANES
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

/** The ids of the threads that are on screen. */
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
