/** Holds the person's votes on the replies of the threads on screen. */
import { useEffect } from "react";
import { create } from "zustand";
import type { FeedbackEntry, Vote } from "../../../../shared/conversation/index.ts";
import { callBackend } from "../../backend-access/index.ts";

type FeedbackByMessageId = Readonly<Record<string, FeedbackEntry>>;

const useFeedback = create<ReadonlyMap<string, FeedbackByMessageId>>(() => new Map());

function change(threadId: string, next: (feedbackByMessageId: FeedbackByMessageId) => FeedbackByMessageId): void {
  const threads = useFeedback.getState();
  const before = threads.get(threadId);
  if (before) useFeedback.setState(new Map([...threads, [threadId, next(before)]]), true);
}

/** Loads a thread's votes, and keeps them while the thread is on screen. */
export function useThreadFeedback(threadId: string): void {
  useEffect(() => {
    const none: FeedbackByMessageId = {};
    useFeedback.setState(new Map([...useFeedback.getState(), [threadId, none]]), true);
    // If the votes can't be loaded, replies look as if nobody had voted. A vote that was cast while they were loading
    // is newer, and stays.
    callBackend("feedbackByThread", { params: { threadId } }).then(
      (stored) => change(threadId, (given) => ({ ...stored, ...given })),
      () => {},
    );
    return () => {
      const others = [...useFeedback.getState()].filter(([id]) => id !== threadId);
      useFeedback.setState(new Map(others), true);
    };
  }, [threadId]);
}

export function useVote(threadId: string, messageId: string): Vote | undefined {
  return useFeedback((threads) => threads.get(threadId)?.[messageId]?.vote);
}

export async function submitFeedback(threadId: string, messageId: string, vote: Vote, reason?: string): Promise<void> {
  const entry = await callBackend("submitFeedback", { body: { messageId, vote, reason } });
  change(threadId, (given) => ({ ...given, [messageId]: entry }));
}

export async function clearFeedback(threadId: string, messageId: string): Promise<void> {
  await callBackend("clearFeedback", { params: { messageId } });
  change(threadId, ({ [messageId]: _, ...others }) => others);
}
