import { type Handlers, refuse } from "../server/handlers.ts";
import { findMessage } from "../threads/messages.ts";
import { threadById } from "../threads/threads.ts";
import { announceQueue, clearQueue, queueState, removeWaiting } from "./queue.ts";
import { beginNextTurn, send } from "./sending.ts";

export const TURN_ROUTES = {
  sendMessage: (backend, { params, body }) => send(backend, params.id, body),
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
    if (!removeWaiting(backend, id, entryId))
      refuse(findMessage(backend.store, entryId) ? "ALREADY_STARTED" : "NOT_FOUND");
    announceQueue(backend, id, { action: "removed" });
    return queueState(backend, id);
  },
} satisfies Partial<Handlers>;
