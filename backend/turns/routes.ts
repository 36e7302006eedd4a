import { type Handlers, refuse } from "../base/index.ts";
import { findMessage, threadById } from "../threads/index.ts";
import { deleteExchange } from "./deleting.ts";
import { findFollowUp, sendFollowUp } from "./follow-ups.ts";
import { announceQueue, clearQueue, queueState, withdrawWaiting } from "./queue.ts";
import { beginNextTurn, send } from "./sending.ts";

export const TURN_ROUTES = {
  sendMessage: (backend, { params, body }) => send(backend, params.id, body),
  sendFollowUp: (backend, { params, body }) => sendFollowUp(backend, params.id, params.invocationId, body),
  getFollowUp: (backend, { params }) => findFollowUp(backend, params.id, params.clientMessageId) ?? refuse("NOT_FOUND"),
  deleteExchange: (backend, { params }) => ({ messageIds: deleteExchange(backend, params.id, params.messageId) }),
  async stopTurn(backend, { params }) {
    const turn = backend.turns.get(threadById(backend, params.id).id);
    await turn?.stop();
    return { stopped: turn !== undefined };
  },
  getQueue: (backend, { params }) => queueState(backend, threadById(backend, params.id).id),
  continueQueue(backend, { params }) {
    beginNextTurn(backend, threadById(backend, params.id).id);
    return queueState(backend, params.id);
  },
  clearQueue(backend, { params }) {
    clearQueue(backend, threadById(backend, params.id).id);
    return queueState(backend, params.id);
  },
  removeQueued(backend, { params: { id, entryId } }) {
    if (!withdrawWaiting(backend, id, entryId))
      refuse(findMessage(backend.store, entryId) ? "ALREADY_STARTED" : "NOT_FOUND");
    announceQueue(backend, id, { action: "removed" });
    return queueState(backend, id);
  },
} satisfies Partial<Handlers>;
