import type { ChatMessage } from "../../../shared/conversation/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { useSocketStatus } from "../socket/index.ts";
import { withMessage, withNewestPage, withOlderPage } from "./thread-state.ts";
import { changeThreadState, getThreadState } from "./thread-store.ts";

/**
 * The latest request for each thread's newest messages. If two run at the same time, the result of the earlier one is
 * ignored, since it may lack the latest messages.
 */
const latestReads = new Map<string, object>();

export async function loadNewestMessages(id: string): Promise<void> {
  const known = getThreadState(id)?.messages ?? [];
  const read = {};
  latestReads.set(id, read);
  const page = await callBackend("listMessages", { params: { id } }).catch(() => undefined);
  if (latestReads.get(id) !== read) return;
  latestReads.delete(id);
  changeThreadState(id, (state) => {
    if (page) return withNewestPage(state, page, known);
    // Without a connection, this isn't an error yet: the history is read again after reconnecting.
    const hasFailed = state.historyStatus !== "ready" && useSocketStatus.getState() === "connected";
    return hasFailed ? { ...state, historyStatus: "failed" } : state;
  });
}

/**
 * Adds a follow-up message from the backend's response, unless the socket has already delivered a newer version of it.
 */
export function upsertSteeringMessage(id: string, message: ChatMessage): void {
  changeThreadState(id, (state) => withMessage(state, message));
}

export function forgetMessages(id: string, gone: readonly string[]): void {
  changeThreadState(id, (state) => ({ ...state, messages: state.messages.filter((one) => !gone.includes(one.id)) }));
  // The history is read again, because a request that is still running would restore the deleted messages, and because
  // there may be no message left from which older ones can be requested.
  if (getThreadState(id)) void loadNewestMessages(id);
}

export async function loadOlderMessages(id: string): Promise<void> {
  const { messages = [], hasMore, olderStatus } = getThreadState(id) ?? {};
  const before = messages[0]?.id;
  if (!before || !hasMore || olderStatus === "loading") return;
  changeThreadState(id, (state) => ({ ...state, olderStatus: "loading" }));
  const page = await callBackend("listMessages", { params: { id }, query: { before } }).catch(() => undefined);
  changeThreadState(id, (state) => (page ? withOlderPage(state, page, before) : { ...state, olderStatus: "failed" }));
}
