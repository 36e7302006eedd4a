/** The queue of messages that wait for their turn. It is in the store, so a restart loses none. */
import type { QueueEntry, QueuePauseReason, QueueState, Send, SocketEvent } from "../../shared/conversation/index.ts";
import { compact } from "../../shared/index.ts";
import type { Backend } from "../base/index.ts";
import type { Input } from "../files/index.ts";
import type { Turn } from "./turn.ts";

declare module "../base/state.ts" {
  interface Backend {
    /** The running turns and the queues, both by thread. */
    readonly turns: Map<string, Turn>;
    readonly pauseReasons: Map<string, QueuePauseReason>;
  }
}

export interface WaitingMessage
  extends Omit<
    Send,
    "attachments" | "targetAgentId" | "model" | "accountRef" | "secrets" | "replaces" | "rewords" | "answers"
  > {
  readonly id: string;
  readonly agentId: string;
  readonly inputs?: readonly Input[] | undefined;
  readonly createdAt: number;
  /** The name of the scheduled task that has sent the message, if not the person. */
  readonly scheduledTask?: string;
}

/** The id of the message that was sent with this key. */
export function messageSentWith({ store }: Backend, threadId: string, key: string): string | undefined {
  const [id] = store.values("SELECT message_id FROM sends WHERE thread_id = ? AND idempotency_key = ?", threadId, key);
  return typeof id === "string" ? id : undefined;
}

export function recordSend({ store }: Backend, threadId: string, key: string, messageId: string): void {
  store.run("INSERT INTO sends VALUES (?, ?, ?)", threadId, key, messageId);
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

/** Withdraws a waiting message. It has reached nobody, so its key can be used again. */
export function withdrawWaiting(backend: Backend, threadId: string, id: string): boolean {
  backend.secrets.delete(id);
  return backend.store.transaction(() => {
    const wasWaiting = removeWaiting(backend, threadId, id);
    if (wasWaiting) backend.store.run("DELETE FROM sends WHERE message_id = ?", id);
    return wasWaiting;
  });
}

export function clearQueue(backend: Backend, threadId: string): void {
  for (const { id } of waitingMessages(backend, threadId)) withdrawWaiting(backend, threadId, id);
  announceQueue(backend, threadId, { action: "cleared" });
}

/**
 * Withdraws the messages of scheduled tasks from a thread that is moved to the trash. The person's messages come back
 * with the thread; a task finds another one.
 */
export function withdrawScheduled(backend: Backend, threadId: string): void {
  for (const { id, scheduledTask } of waitingMessages(backend, threadId)) {
    if (scheduledTask) withdrawWaiting(backend, threadId, id);
  }
  announceQueue(backend, threadId, { action: "removed" });
}

/** The state of a queue. It is paused if messages wait in it while no turn runs. */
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

function entryOf(
  { id, content, inputs, idempotencyKey, agentContent, agentId, createdAt }: WaitingMessage,
  status: QueueEntry["status"],
): QueueEntry {
  const attachments = inputs?.map(({ attachment }) => attachment);
  const hasAgentContent = agentContent !== undefined || undefined;
  return compact({
    id,
    content,
    attachments,
    idempotencyKey,
    hasAgentContent,
    status,
    targetAgents: [agentId],
    createdAt,
  });
}
