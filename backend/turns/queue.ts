/** The messages that wait for their turn. They are in the store, so a restart loses none. */
import type { QueueEntry, QueueState, SocketEvent } from "../../shared/conversation/index.ts";
import type { Backend } from "../state.ts";

export interface WaitingMessage {
  readonly id: string;
  readonly content: string;
  readonly agentContent?: string | undefined;
  readonly agentId: string;
  readonly idempotencyKey: string;
  readonly createdAt: number;
}

export function waitingMessages({ store }: Backend, threadId: string): WaitingMessage[] {
  return store.records("SELECT record FROM waiting_messages WHERE thread_id = ? ORDER BY position", threadId);
}

export function addWaiting({ store }: Backend, threadId: string, message: WaitingMessage): void {
  store.run(
    "INSERT INTO waiting_messages (id, thread_id, record) VALUES (?, ?, ?)",
    message.id,
    threadId,
    JSON.stringify(message),
  );
}

export function removeWaiting({ store }: Backend, threadId: string, id: string): boolean {
  return store.run("DELETE FROM waiting_messages WHERE thread_id = ? AND id = ?", threadId, id) > 0;
}

export function clearQueue(backend: Backend, threadId: string): void {
  backend.store.run("DELETE FROM waiting_messages WHERE thread_id = ?", threadId);
  announceQueue(backend, threadId, { action: "cleared" });
}

/** Paused is a queue in which messages wait while no turn runs. */
export function queueState(backend: Backend, threadId: string): QueueState {
  const running = backend.turns.get(threadId)?.request;
  const waiting = waitingMessages(backend, threadId).map((message) => entryOf(message, "queued"));
  if (running)
    return { queue: [entryOf(running, "processing"), ...waiting], paused: false, activeInvocations: [running.agentId] };
  const paused = waiting.length > 0;
  const pauseReason = backend.pauseReasons.get(threadId) ?? "restarted";
  return { queue: waiting, paused, ...(paused && { pauseReason }), activeInvocations: [] };
}

export function announceQueue(
  backend: Backend,
  threadId: string,
  event: Omit<SocketEvent<"queue_updated">, "threadId" | "queue">,
): void {
  backend.pages.emit("queue_updated", { threadId, queue: queueState(backend, threadId).queue, ...event });
}

function entryOf({ id, content, agentId, createdAt }: WaitingMessage, status: QueueEntry["status"]): QueueEntry {
  return { id, content, status, targetAgents: [agentId], createdAt };
}
