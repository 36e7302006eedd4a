/** Updates the followed threads by the events of the socket. */
import { type AgentEvent, applyAgentEvent, followsGap, type SocketEvent } from "../../../shared/conversation/index.ts";
import { ended } from "../../../shared/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { stopAll } from "../base/index.ts";
import { hasPending } from "../interactions/index.ts";
import { onSocketEvent, useSocketStatus } from "../socket/index.ts";
import { forgetMessages } from "./history.ts";
import { relayedMessage } from "./relayed-message.ts";
import { catchUp, readWhileCutOff, unfollowThread } from "./rooms.ts";
import { findMessage, withMessage, withQueue, withTimeout } from "./thread-state.ts";
import { changeThreadState, followedThreadIds, getThreadState } from "./thread-store.ts";

const RESPONSE_TIMEOUT_MS = 120_000;

const continuing = new Set<string>();

/**
 * Starts updating the threads. This happens when someone logs in. Returns a function that stops it and removes all
 * messages.
 */
export function followConversations(): () => void {
  return stopAll([
    onSocketEvent("agent_message", handleAgentMessage),
    onSocketEvent("user_message", ({ threadId, message }) =>
      changeThreadState(threadId, (state) => withMessage(state, message)),
    ),
    onSocketEvent("connector_message", (event) =>
      changeThreadState(event.threadId, (state) => withMessage(state, relayedMessage(event))),
    ),
    onSocketEvent("messages_deleted", ({ threadId, messageIds }) => forgetMessages(threadId, messageIds)),
    onSocketEvent("queue_updated", ({ threadId, queue }) =>
      changeThreadState(threadId, (state) => withQueue(state, queue)),
    ),
    onSocketEvent("queue_paused", handleQueuePaused),
    onSocketEvent("thread_purged", ({ threadId }) =>
      changeThreadState(threadId, (state) => ({ ...state, messages: [], historyStatus: "missing" })),
    ),
    useSocketStatus.subscribe(readWhileCutOff),
    armResponseTimeout(),
    () => followedThreadIds().forEach(unfollowThread),
  ]);
}

function handleAgentMessage(event: AgentEvent): void {
  const { threadId, messageId } = event;
  const held = getThreadState(threadId);
  if (!held) return;
  const message = findMessage(held, messageId);
  if (followsGap(message, event)) catchUp(threadId);
  else changeThreadState(threadId, (state) => withMessage(state, applyAgentEvent(message, event)), "soon");
}

/** Continues the queue, which is paused after a turn was stopped or has failed. The person only meant that one turn. */
async function handleQueuePaused({ threadId, queue, reason }: SocketEvent<"queue_paused">): Promise<void> {
  changeThreadState(threadId, (state) => withQueue(state, queue, reason));
  if (continuing.has(threadId) || !queue.some(({ status }) => status === "queued")) return;
  continuing.add(threadId);
  await ended(callBackend("continueQueue", { params: { id: threadId } }));
  continuing.delete(threadId);
}

/**
 * Ends running turns on this page if there was no connection to the backend for a while. With a connection, the backend
 * ends each turn itself, however long it takes.
 */
function armResponseTimeout(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  function timeOut() {
    // In the excluded threads, an agent is waiting for the person.
    const silent = followedThreadIds().filter((threadId) => !hasPending(threadId));
    for (const threadId of silent) changeThreadState(threadId, (state) => withTimeout(state, Date.now()));
  }
  const unsubscribe = useSocketStatus.subscribe((status) => {
    if (status === "connected") {
      clearTimeout(timer);
      timer = undefined;
    } else timer ??= setTimeout(timeOut, RESPONSE_TIMEOUT_MS);
  });
  return () => {
    unsubscribe();
    clearTimeout(timer);
  };
}
