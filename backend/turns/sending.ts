/**
 * Sends messages and begins their turns. Once a message's attachments are stored, the code is synchronous, so two sends
 * can't both find a thread idle.
 */
import { randomUUID } from "node:crypto";
import {
  DEFAULT_AGENT_ID,
  QUEUE_MAX_LENGTH,
  type Send,
  type SendAnswer,
  type TurnOutcome,
  threadRoom,
} from "../../shared/conversation/index.ts";
import { compact, ended } from "../../shared/index.ts";
import { addressee, agentName, findAgent } from "../agents/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import { allModels } from "../models/index.ts";
import { attach } from "../office/index.ts";
import { endRun } from "../schedules/index.ts";
import {
  byThePerson,
  changeThread,
  findMessage,
  findThread,
  saveMessage,
  threadById,
  titleWith,
  userMessage,
} from "../threads/index.ts";
import { deleteIfFutile, deleteIfIdle } from "./deleting.ts";
import { sendFollowUp } from "./follow-ups.ts";
import {
  addWaiting,
  announceQueue,
  messageSentWith,
  queueState,
  recordSend,
  removeWaiting,
  type WaitingMessage,
  waitingMessages,
} from "./queue.ts";
import { Turn } from "./turn.ts";

export async function send(
  backend: Backend,
  threadId: string,
  body: Send & Pick<WaitingMessage, "scheduledTask">,
): Promise<SendAnswer> {
  const { store } = backend;
  const { attachments, targetAgentId: _, model, accountRef, secrets, replaces, rewords, answers, ...said } = body;
  const inputs = attachments?.length ? await attach(backend, threadId, attachments) : undefined;
  const thread = threadById(backend, threadId);
  if (thread.deletedAt !== undefined) refuse("THREAD_NOT_FOUND");
  const answer = (status: SendAnswer["status"], userMessageId: string) =>
    compact({ status, userMessageId, message: findMessage(store, userMessageId) });

  const earlier = messageSentWith(backend, threadId, said.idempotencyKey);
  if (earlier) return answer("duplicate", earlier);
  if (allModels(backend).length === 0) refuse("NO_MODEL");
  if (waitingMessages(backend, threadId).length >= QUEUE_MAX_LENGTH) refuse("QUEUE_FULL");

  const id = randomUUID();
  const agentId = addressee(backend, thread, body);
  if (replaces) deleteIfFutile(backend, threadId, replaces);
  if (rewords) deleteIfIdle(backend, threadId, rewords);
  store.transaction(() => {
    recordSend(backend, threadId, said.idempotencyKey, id);
    addWaiting(backend, threadId, { ...said, id, agentId, inputs, createdAt: Date.now() });
    if (model)
      changeThread(backend, threadId, byThePerson({ preferredModel: model, preferredModelAccountRef: accountRef }));
    if (said.slides) changeThread(backend, threadId, { slideStyle: said.slides.style });
  });
  if (secrets) backend.secrets.set(id, secrets);
  const begun = said.scheduledTask
    ? beginScheduledTurn(backend, threadId, said.idempotencyKey)
    : beginNextTurn(backend, threadId, replaces || rewords ? id : undefined);
  if (begun?.id === id) return answer("processing", id);
  const turn = backend.turns.get(threadId);
  if (answers && turn?.request.agentId === agentId) {
    const followUp = { clientMessageId: said.idempotencyKey, content: said.content, queueEntryId: id };
    // If the turn ends meanwhile, the message waits like any other.
    await ended(sendFollowUp(backend, threadId, turn.reply.invocationId, followUp, answers));
    if (findMessage(store, id)) return answer("processing", id);
  }
  announceQueue(backend, threadId, { action: "enqueued" });
  return answer("queued", id);
}

/**
 * Begins the next turn, and returns its message. Undefined while a turn runs or no message waits. A question that is
 * asked again comes before the messages that were to follow its answer.
 */
export function beginNextTurn(backend: Backend, threadId: string, askedAgain?: string): WaitingMessage | undefined {
  const queue = waitingMessages(backend, threadId);
  const waiting = queue.find(({ id }) => id === askedAgain) ?? queue[0];
  return waiting && beginTurn(backend, threadId, waiting, []);
}

/** Begins the turn of a scheduled task's message. A paused queue stays paused: only the person resumes it. */
export function beginScheduledTurn(
  backend: Backend,
  threadId: string,
  idempotencyKey: string,
): WaitingMessage | undefined {
  const queue = waitingMessages(backend, threadId);
  const waiting = queue.find((message) => message.idempotencyKey === idempotencyKey);
  return waiting && beginTurn(backend, threadId, waiting, queue);
}

/** Begins a turn. `paused` are messages that don't follow automatically. */
function beginTurn(
  backend: Backend,
  threadId: string,
  waiting: WaitingMessage,
  paused: readonly WaitingMessage[],
): WaitingMessage | undefined {
  if (backend.turns.has(threadId) || backend.isStopping) return undefined;
  const thread = threadById(backend, threadId);
  if (thread.deletedAt !== undefined) return undefined;
  // The expert to whom the message was sent may have been deleted since.
  const agentId = findAgent(backend, waiting.agentId)?.id ?? addressee(backend, thread, { content: waiting.content });
  const request = { ...waiting, agentId };
  const turn = new Turn(backend, thread, request, (outcome) => {
    endRun(backend, request.idempotencyKey, outcome);
    afterTurn(backend, threadId, outcome, paused);
  });
  const invocation = { invocationId: turn.reply.invocationId, mode: "execute", targetAgents: [request.agentId] };
  const { idempotencyKey, agentContent, scheduledTask } = request;
  const message = userMessage(
    request,
    compact({ targetAgents: [request.agentId], idempotencyKey, agentContent, scheduledTask }),
  );
  backend.store.transaction(() => {
    removeWaiting(backend, threadId, request.id);
    saveMessage(backend.store, threadId, message);
    changeThread(backend, threadId, {
      title: titleWith(backend, thread, message),
      // The participants are in the order of their last answers.
      participants: [...thread.participants.filter((id) => id !== request.agentId), request.agentId],
      lastActiveAt: message.timestamp,
      runStatus: "running",
    });
    backend.pages.to(threadRoom(threadId)).emit("user_message", { threadId, message });
    backend.pages.emit("intent_mode", { threadId, ...invocation });
    turn.open();
    if (agentId !== waiting.agentId && agentId === DEFAULT_AGENT_ID) {
      const content = `已召唤的专家「${agentName(backend, waiting.agentId)}」当前不可用（可能正在安装或同步中），本条消息已由默认助手回复。`;
      turn.reply.add({ type: "system_info", notice: { variant: "warning", content } });
    }
  });
  backend.turns.set(threadId, turn);
  announceQueue(backend, threadId, { action: "processing", ...invocation });
  void turn.run();
  return request;
}

function afterTurn(
  backend: Backend,
  threadId: string,
  outcome: TurnOutcome,
  pausedBefore: readonly WaitingMessage[],
): void {
  // The thread may have been deleted for good meanwhile.
  const thread = findThread(backend, threadId);
  if (thread)
    changeThread(backend, threadId, {
      lastActiveAt: Date.now(),
      runStatus: outcome === "failed" ? "error" : "executing",
      unreadCount: thread.unreadCount + (outcome === "stopped" ? 0 : 1),
    });
  // The turn is removed only now: a turn that can't end because the disk is full must not overlap with the next one.
  backend.turns.delete(threadId);
  announceQueue(backend, threadId, { action: "completed" });
  const next = waitingMessages(backend, threadId).find(({ id }) => pausedBefore.every((one) => one.id !== id));
  if (!next) return;
  if (pausedBefore.length > 0 && next.scheduledTask) {
    beginScheduledTurn(backend, threadId, next.idempotencyKey);
  } else if (outcome === "completed") {
    beginNextTurn(backend, threadId);
  } else {
    const reason = outcome === "stopped" ? "canceled" : "failed";
    backend.pauseReasons.set(threadId, reason);
    backend.pages.emit("queue_paused", { threadId, queue: queueState(backend, threadId).queue, reason });
  }
}
