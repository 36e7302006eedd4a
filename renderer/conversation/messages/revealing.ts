/** Leading the list to a place: to what a search has found, or to a task that was picked beside it. */
import type { Virtualizer } from "@tanstack/react-virtual";
import { useEffect, useRef, useState } from "react";
import type { ChatMessage } from "../../../shared/conversation/index.ts";
import { loadOlderMessages, messageKey, useThreadState } from "../chat/index.ts";
import { useSoughtHere } from "../threads/index.ts";
import { disclose, suppressFollowing, taskFoldKey } from "./disclosure.ts";

interface Place {
  readonly messageId: string;
  /** Of an element in its bubble. Without such a one, the bubble's top is meant. */
  readonly selector: string;
}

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
  // In two steps, since a row that is out of sight has no elements yet.
  useEffect(() => {
    const scroller = list.scrollElement;
    if (!place || !scroller) return;
    const index = rows.findIndex(({ id }) => id === place.messageId);
    const row = scroller.querySelector(`[data-message-id="${CSS.escape(place.messageId)}"]`);
    if (index >= 0 && !row) return list.scrollToIndex(index, { align: "start" });
    setPlace(undefined);
    if (!row) return;
    const below = (row.querySelector(place.selector) ?? row).getBoundingClientRect().top;
    const { top, height } = scroller.getBoundingClientRect();
    list.scrollToOffset(scroller.scrollTop + below - top - height / 3);
  });
  useSoughtMessage(threadId, rows);
}

/** A thread that a search has found opens at the latest message with those words, however far back that is. */
function useSoughtMessage(threadId: string, rows: readonly ChatMessage[]): void {
  const sought = useSoughtHere()?.toLowerCase();
  const mayPageBack = useThreadState(threadId, ({ hasMore, olderStatus }) => hasMore && olderStatus === "idle");
  const reached = useRef<string>(undefined);
  useEffect(() => {
    if (!sought) reached.current = undefined;
    if (!sought || sought === reached.current) return;
    const found = rows.findLast(({ content }) => content.toLowerCase().includes(sought));
    if (found) {
      reached.current = sought;
      if (found.type === "user") disclose(messageKey(found));
      reveal({ messageId: found.id, selector: "mark" });
    } else if (mayPageBack) void loadOlderMessages(threadId);
  }, [threadId, sought, rows, mayPageBack]);
}
