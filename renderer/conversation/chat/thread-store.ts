/**
 * Holds the state of the threads that this page follows. Changes are available immediately, but those of a stream are
 * rendered together after a short delay.
 */
import { create } from "zustand";
import { type ThreadState, UNREAD_THREAD } from "./thread-state.ts";

const STREAM_BATCH_MS = 32;

const threadStates = new Map<string, ThreadState>();
const useShown = create<ReadonlyMap<string, ThreadState>>(() => new Map());
let batch: ReturnType<typeof setTimeout> | undefined;

export function useThreadState<Part>(threadId: string, select: (state: ThreadState) => Part): Part {
  return useShown((shown) => select(shown.get(threadId) ?? UNREAD_THREAD));
}

export const onThreadStatesShown = useShown.subscribe;

export function getThreadState(threadId: string): ThreadState | undefined {
  return threadStates.get(threadId);
}

/** The ids of the followed threads. The last one is the one that was opened most recently. */
export function followedThreadIds(): string[] {
  return [...threadStates.keys()];
}

export function keepThread(threadId: string): void {
  const state = threadStates.get(threadId) ?? UNREAD_THREAD;
  threadStates.delete(threadId);
  threadStates.set(threadId, state);
}

export function forgetThread(threadId: string): void {
  threadStates.delete(threadId);
  show();
}

/** Changes a thread's state if the thread is followed. */
export function changeThreadState(
  threadId: string,
  change: (state: ThreadState) => ThreadState,
  shown: "now" | "soon" = "now",
): void {
  const state = threadStates.get(threadId);
  if (!state) return;
  threadStates.set(threadId, change(state));
  if (shown === "now") show();
  else batch ??= setTimeout(show, STREAM_BATCH_MS);
}

function show(): void {
  clearTimeout(batch);
  batch = undefined;
  useShown.setState(new Map(threadStates), true);
}
