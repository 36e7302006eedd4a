import type { ChatMessage } from "../../../shared/conversation/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { useSocketStatus } from "../socket/index.ts";
import { withMessage, withNewestPage, withOlderPage } from "./thread-state.ts";
import { changeThreadState, getThreadState } from "./thread-store.ts";

/** Of two reads under way, only the later may count: the earlier knows less of what is at the end. */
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
    // Without a connection, the next one brings another read.
    const hasFailed = state.historyStatus !== "ready" && useSocketStatus.getState() === "connected";
    return hasFailed ? { ...state, historyStatus: "failed" } : state;
  });
}

/** A follow-up that the backend has answered with. The socket may have brought a newer copy, which then stays. */
export function upsertSteeringMessage(id: string, message: ChatMessage): void {
  changeThreadState(id, (state) => withMessage(state, message));
}

export function forgetMessages(id: string, gone: readonly string[]): void {
  changeThreadState(id, (state) => ({ ...state, messages: state.messages.filter((one) => !gone.includes(one.id)) }));
  // A read that is under way would bring them back, and none may be left to page back from.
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
