import { getThreadState, loadOlderMessages } from "../chat/index.ts";

/** False when some of its messages can't be had. */
export async function loadWholeThread(threadId: string): Promise<boolean> {
  for (;;) {
    const state = getThreadState(threadId);
    if (!state?.hasMore) return state !== undefined;
    const before = state.messages.length;
    await loadOlderMessages(threadId);
    const after = getThreadState(threadId);
    if (after?.olderStatus === "failed") return false;
    // Another load of the same page may have been under way.
    if (after?.messages.length === before) await new Promise((next) => setTimeout(next, 50));
  }
}
