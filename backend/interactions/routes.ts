import { type Handlers, refuse } from "../base/index.ts";
import { stopCountdown, withServerTime } from "./questions.ts";

export const INTERACTION_ROUTES = {
  pendingAuthorizations: ({ authorizations }) => ({
    pending: Array.from(authorizations.values(), ({ request }) => request),
  }),
  pendingQuestions: ({ questions }) => ({ pending: Array.from(questions.values(), withServerTime) }),
  answerAuthorization({ authorizations }, { body }) {
    stillWaiting(authorizations, body).settle(body);
    return { ok: true };
  },
  answerQuestions({ questions }, { body }) {
    stillWaiting(questions, body).settle({ answers: body.answers });
    return { ok: true };
  },
  touchQuestions(backend, { body }) {
    const record = stopCountdown(backend, stillWaiting(backend.questions, body));
    return { record, serverNow: record.serverNow };
  },
} satisfies Partial<Handlers>;

function stillWaiting<Waiting>(list: Map<string, Waiting>, { requestId }: { requestId: string }): Waiting {
  return list.get(requestId) ?? refuse("ALREADY_RESOLVED");
}
