import type { ChatMessage } from "../../../shared/conversation/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { useSocketStatus } from "../socket/index.ts";
import { withMessage, withNewestPage, withOlderPage } from "./thread-state.ts";
import { changeThreadState, getThreadState } from "./thread-store.ts";

/**
 * The latest read of each thread. Of two reads at the same time only the later one counts, since it knows more of the
 * thread's end.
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
    // Without a connection this is no failure yet: the history is read again when the connection is back.
    const hasFailed = state.historyStatus !== "ready" && useSocketStatus.getState() === "connected";
    return hasFailed ? { ...state, historyStatus: "failed" } : state;
  });
}

/** Adds a follow-up from the backend's answer, unless the socket has already brought a newer copy of it. */
export function upsertSteeringMessage(id: string, message: ChatMessage): void {
  changeThreadState(id, (state) => withMessage(state, message));
}

export function forgetMessages(id: string, gone: readonly string[]): void {
  changeThreadState(id, (state) => ({ ...state, messages: state.messages.filter((one) => !gone.includes(one.id)) }));
  // The history is read again, because a read that is under way would bring the deleted messages back, and because
  // there may be no message left from which to page back.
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
