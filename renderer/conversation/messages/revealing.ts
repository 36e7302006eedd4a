/** Scrolls the list to a place: to what a search has found, or to a message or task that was picked elsewhere. */
import type { Virtualizer } from "@tanstack/react-virtual";
import { useEffect, useRef, useState } from "react";
import { create } from "zustand";
import type { ChatMessage } from "../../../shared/conversation/index.ts";
import { loadOlderMessages, messageKey, useThreadState } from "../chat/index.ts";
import { useFinding, useSoughtHere } from "../threads/index.ts";
import { disclose, suppressFollowing, taskFoldKey } from "./disclosure.ts";

interface Place {
  readonly messageId: string;
  /** Selects an element in the message's bubble. If there is no such element, the list scrolls to the bubble's top. */
  readonly selector: string;
}

const STEADY_FRAMES = 3;
const MAX_FRAMES = 60;

const lists = new Set<(place: Place) => void>();

function reveal(place: Place): void {
  suppressFollowing();
  for (const show of lists) show(place);
}

export function revealTask(messageId: string, taskId: string): void {
  const foldKey = taskFoldKey(messageId, taskId);
  disclose(messageId, foldKey);
  reveal({ messageId, selector: `[data-fold="${CSS.escape(foldKey)}"]` });
}

interface Awaited {
  readonly threadId?: string;
  readonly key?: string;
}

const useAwaited = create<Awaited>(() => ({}));

/** Has the thread scroll to a message when it opens, however far back that message is. */
export function awaitMessage(threadId: string, key: string): void {
  useAwaited.setState({ threadId, key });
}

/** Scrolls towards a place. Returns the place's position on screen before that, or NaN while it isn't rendered. */
function approach(place: Place, rows: readonly ChatMessage[], list: Virtualizer<HTMLElement, Element>): number {
  const scroller = list.scrollElement;
  const row = scroller?.querySelector(`[data-message-id="${CSS.escape(place.messageId)}"]`);
  if (!scroller || !row) {
    const index = rows.findIndex(({ id }) => id === place.messageId);
    if (index >= 0) list.scrollToIndex(index, { align: "start" });
    return Number.NaN;
  }
  const below = (row.querySelector(place.selector) ?? row).getBoundingClientRect().top;
  const { top, height } = scroller.getBoundingClientRect();
  list.scrollToOffset(scroller.scrollTop + below - top - height / 3);
  return below;
}

export function useRevealing(
  threadId: string,
  rows: readonly ChatMessage[],
  list: Virtualizer<HTMLElement, Element>,
): void {
  const [place, setPlace] = useState<Place>();
  useEffect(() => {
    lists.add(setPlace);
    return () => void lists.delete(setPlace);
  }, []);
  const latestRows = useRef(rows);
  useEffect(() => {
    latestRows.current = rows;
  });
  // Scrolling takes several frames: a row out of sight has no elements yet, rows move as they are measured, and a
  // scroll that was under way can take the list back to its end.
  useEffect(() => {
    if (!place) return;
    let [frames, steadyFrames, lastTop] = [0, 0, Number.NaN];
    const step = () => {
      suppressFollowing();
      const top = approach(place, latestRows.current, list);
      steadyFrames = Math.abs(top - lastTop) < 1 ? steadyFrames + 1 : 0;
      lastTop = top;
      if (steadyFrames < STEADY_FRAMES && ++frames < MAX_FRAMES) request = requestAnimationFrame(step);
    };
    let request = requestAnimationFrame(step);
    return () => cancelAnimationFrame(request);
  }, [place, list]);
  useSoughtMessage(threadId, rows);
  useAwaitedMessage(threadId, rows);
}

function useAwaitedMessage(threadId: string, rows: readonly ChatMessage[]): void {
  const key = useAwaited((awaited) => (awaited.threadId === threadId ? awaited.key : undefined));
  const { historyStatus, hasMore, olderStatus } = useThreadState(threadId, (state) => state);
  useEffect(() => {
    if (!key || historyStatus !== "ready") return;
    const found = rows.find((row) => messageKey(row) === key);
    if (found) reveal({ messageId: found.id, selector: ":scope" });
    else if (hasMore) {
      if (olderStatus === "idle") void loadOlderMessages(threadId);
      return;
    }
    useAwaited.setState({}, true);
  }, [threadId, key, rows, historyStatus, hasMore, olderStatus]);
}

/**
 * Scrolls to the latest message with the words of the search, however far back it is. Each further step goes to the
 * match before, and from the first match back to the latest.
 */
function useSoughtMessage(threadId: string, rows: readonly ChatMessage[]): void {
  const sought = useSoughtHere()?.toLowerCase();
  const step = useFinding((finding) => finding.step);
  const { hasMore, olderStatus } = useThreadState(threadId, (state) => state);
  const reached = useRef<{ readonly sought: string; readonly step: number; readonly messageId: string }>(undefined);
  useEffect(() => {
    const before = reached.current?.sought === sought ? reached.current : undefined;
    if (!sought) reached.current = undefined;
    if (!sought || before?.step === step) return;
    const end = before ? rows.findIndex(({ id }) => id === before.messageId) : rows.length;
    const hasWords = ({ content }: ChatMessage) => content.toLowerCase().includes(sought);
    const next = rows.slice(0, Math.max(end, 0)).findLast(hasWords);
    if (!next && hasMore && olderStatus !== "failed") {
      if (olderStatus === "idle") void loadOlderMessages(threadId);
      return;
    }
    const found = next ?? rows.findLast(hasWords);
    if (!found) return;
    reached.current = { sought, step, messageId: found.id };
    if (found.type === "user") disclose(messageKey(found));
    reveal({ messageId: found.id, selector: "mark" });
  }, [threadId, sought, step, rows, hasMore, olderStatus]);
}
