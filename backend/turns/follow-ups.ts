/**
 * Handles messages that the person adds while a turn runs. They join the history at once, and reach the model with its
 * next request.
 */
import { randomUUID } from "node:crypto";
import {
  type ChatMessage,
  type FollowUp,
  type QuestionAnswer,
  type Steering,
  type TurnOutcome,
  threadRoom,
} from "../../shared/conversation/index.ts";
import { compact } from "../../shared/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import { answerByMessage } from "../interactions/index.ts";
import { attach } from "../office/index.ts";
import { findMessage, saveMessage, threadById, userMessage } from "../threads/index.ts";
import { instructionOf } from "./instruction.ts";
import { announceQueue, messageSentWith, recordSend, removeWaiting, waitingMessages } from "./queue.ts";

/** Sends a follow-up. With `answers`, it replies to questions for which the turn is waiting. */
export async function sendFollowUp(
  backend: Backend,
  threadId: string,
  invocationId: string,
  body: FollowUp,
  answers?: readonly QuestionAnswer[],
): Promise<ChatMessage> {
  const { clientMessageId, content, attachments = [], inView, queueEntryId } = body;
  const thread = threadById(backend, threadId);
  const queued = waitingMessages(backend, threadId).find(({ id }) => id === queueEntryId);
  const said = queued ?? { id: randomUUID(), content, inView, inputs: await attach(backend, threadId, attachments) };
  const instruction = await instructionOf(backend, thread, said);

  // From here on the code is synchronous, so the turn can't end between the check and the hand-over.
  const earlier = findFollowUp(backend, threadId, clientMessageId);
  if (earlier) return earlier;
  if (!queueEntryId && !instruction.text.trim()) refuse("INVALID_REQUEST");
  const turn = backend.turns.get(threadId);
  if (turn?.reply.invocationId !== invocationId || !turn.takesFollowUps) return refuse("TURN_ENDED");
  const { agentId } = turn.request;
  const steering = {
    inputId: said.id,
    clientMessageId,
    invocationId,
    agentId,
    status: "accepted",
    updatedAt: Date.now(),
  } as const;
  const { idempotencyKey, agentContent } = queued ?? {};
  const message = userMessage(said, compact({ targetAgents: [agentId], steering, idempotencyKey, agentContent }));
  backend.store.transaction(() => {
    if (queueEntryId && !removeWaiting(backend, threadId, queueEntryId)) refuse("ALREADY_STARTED");
    recordSend(backend, threadId, sendKey(clientMessageId), message.id);
    publish(backend, threadId, message);
  });
  turn.addFollowUp(message.id, instruction);
  if (answers) answerByMessage(backend, threadId, answers);
  if (queueEntryId) announceQueue(backend, threadId, { action: "removed" });
  return message;
}

export function findFollowUp(backend: Backend, threadId: string, clientMessageId: string): ChatMessage | undefined {
  const id = messageSentWith(backend, threadId, sendKey(clientMessageId));
  return id === undefined ? undefined : findMessage(backend.store, id);
}

export function markApplied(backend: Backend, threadId: string, inputId: string): void {
  settle(backend, threadId, findMessage(backend.store, inputId), { status: "applied" });
}

/** Marks the follow-ups that an ended turn hasn't read as not applied. */
export function closeFollowUps(backend: Backend, threadId: string, replyId: string, reason: TurnOutcome): void {
  const later = backend.store.records<ChatMessage>(
    "SELECT record FROM messages WHERE thread_id = ? AND position > (SELECT position FROM messages WHERE id = ?)",
    threadId,
    replyId,
  );
  for (const message of later) settle(backend, threadId, message, { status: "not_applied", reason });
}

function settle(
  backend: Backend,
  threadId: string,
  message: ChatMessage | undefined,
  outcome: Pick<Steering, "status" | "reason">,
): void {
  const before = message?.extra?.steering;
  if (!message || before?.status !== "accepted") return;
  const steering = compact({ ...before, ...outcome, updatedAt: Math.max(Date.now(), before.updatedAt + 1) });
  publish(backend, threadId, { ...message, extra: { ...message.extra, steering } });
}

function publish({ store, pages }: Backend, threadId: string, message: ChatMessage): void {
  saveMessage(store, threadId, message);
  pages.to(threadRoom(threadId)).emit("user_message", { threadId, message });
}

function sendKey(clientMessageId: string): string {
  return `follow-up:${clientMessageId}`;
}
