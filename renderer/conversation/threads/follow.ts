/** Keeps the list of threads up to date, and marks threads as read. */
import type { Thread } from "../../../shared/conversation/index.ts";
import { ended } from "../../../shared/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { stopAll, usePath } from "../base/index.ts";
import { notifyUser } from "../notices/index.ts";
import { onSocketEvent, registerReconnectCallback } from "../socket/index.ts";
import { shownThreadIds, useSplitView } from "./split-view.ts";
import { t } from "./texts.ts";
import { findThread, keepAnswer, loadThreads, updateThread, useThreadList } from "./thread-list.ts";
import { threadTitle } from "./title.ts";

const marked = new WeakSet<Thread>();

function markShownThreadsRead(): void {
  if (document.hidden) return;
  for (const thread of shownThreadIds().map(findThread)) {
    if (!thread?.unreadCount || marked.has(thread)) continue;
    marked.add(thread);
    void ended(keepAnswer(callBackend("markThreadRead", { params: { id: thread.id } })));
  }
}

function onThreadUpdated({ thread }: { readonly thread: Thread }): void {
  const hasNewReply = thread.unreadCount > (findThread(thread.id)?.unreadCount ?? thread.unreadCount);
  updateThread(thread.id, thread);
  // A turn that is still running has asked a question, for which there is a separate notification.
  if (!hasNewReply || thread.runStatus === "running" || thread.deletedAt !== undefined) return;
  const failed = thread.runStatus === "error";
  const notice = {
    title: threadTitle(thread),
    body: failed ? t.replyFailed() : t.replyDone(),
    type: failed ? "error" : "success",
    threadId: thread.id,
  } as const;
  notifyUser(notice, shownThreadIds().includes(thread.id));
}

export function followThreads(): () => void {
  void loadThreads();
  document.addEventListener("visibilitychange", markShownThreadsRead);
  return stopAll([
    () => document.removeEventListener("visibilitychange", markShownThreadsRead),
    registerReconnectCallback(loadThreads),
    onSocketEvent("thread_updated", onThreadUpdated),
    onSocketEvent("thread_purged", ({ threadId }) => updateThread(threadId, undefined)),
    useThreadList.subscribe(markShownThreadsRead),
    usePath.subscribe(markShownThreadsRead),
    useSplitView.subscribe(markShownThreadsRead),
  ]);
}
