import { type Handlers, refuse } from "../base/index.ts";
import { findMessage, threadById } from "../threads/index.ts";
import { deleteFeedback, feedbackOf, saveFeedback } from "./votes.ts";

export const FEEDBACK_ROUTES = {
  feedbackByThread(backend, { params }) {
    const voted = feedbackOf(backend, threadById(backend, params.threadId).id);
    return Object.fromEntries(
      voted.map(({ messageId, vote, reason, timestamp }) => [messageId, { vote, reason, timestamp }]),
    );
  },
  submitFeedback(backend, { body: { messageId, vote, reason = null } }) {
    if (findMessage(backend.store, messageId)?.type !== "assistant") refuse("NOT_FOUND");
    const entry = { vote, reason, timestamp: Date.now() };
    saveFeedback(backend, messageId, entry);
    return entry;
  },
  clearFeedback(backend, { params }) {
    deleteFeedback(backend, params.messageId);
    return { ok: true };
  },
} satisfies Partial<Handlers>;
