/** What is picked of a thread, against all that it holds. */
import { useCallback, useEffect, useState } from "react";
import type { ChatMessage } from "../../../shared/conversation/index.ts";
import { toast } from "../../ui-kit/index.ts";
import { getThreadState, useThreadState } from "../chat/index.ts";
import { pickGroups, useShareSelection } from "../picked-messages/index.ts";
import { t } from "./texts.ts";
import { loadWholeThread } from "./whole-thread.ts";

const idsOf = (messages: readonly ChatMessage[]) => messages.filter((one) => !one.isStreaming).map(({ id }) => id);

interface Picked {
  readonly messages: readonly ChatMessage[];
  readonly isWhole: boolean;
  /** Earlier messages are on their way. */
  readonly isLoading: boolean;
  readonly pickAll: (checked: boolean) => void;
}

export function usePicked(threadId: string): Picked {
  const { messages, hasMore, historyStatus } = useThreadState(threadId, (state) => state);
  const { selectedGroupIds, isWholeWanted } = useShareSelection();
  const [isLoading, setLoading] = useState(false);

  const pickAll = useCallback(
    async (checked: boolean) => {
      setLoading(checked);
      if (checked && !(await loadWholeThread(threadId))) toast(t.allFailed(), { tone: "error" });
      setLoading(false);
      // Meanwhile the person may have gone elsewhere.
      if (useShareSelection.getState().threadId === threadId)
        pickGroups(idsOf(getThreadState(threadId)?.messages ?? []), checked);
    },
    [threadId],
  );
  const isDue = isWholeWanted && historyStatus === "ready";
  useEffect(() => {
    if (isDue) void pickAll(true);
  }, [isDue, pickAll]);

  const picked = messages.filter(({ id }) => selectedGroupIds.has(id));
  const isWhole = !hasMore && picked.length > 0 && picked.length === idsOf(messages).length;
  return { messages: picked, isWhole, isLoading, pickAll };
}
