/** Sends the person's answers to agents' requests to the backend. */
import type { AuthorizationAnswer, QuestionAnswer } from "../../../shared/conversation/index.ts";
import { ended } from "../../../shared/index.ts";
import { BackendError, callBackend } from "../backend-access/index.ts";
import { findInteraction, mergeAskUserRecord, resolve } from "./store.ts";
import { t } from "./texts.ts";

export type InteractionAction =
  | ({ readonly type: "authorization" } & AuthorizationAnswer)
  | { readonly type: "ask-user-question"; readonly requestId: string; readonly answers: QuestionAnswer[] };

type ActionResult =
  { readonly status: "success" | "already-resolved" } | { readonly status: "error"; readonly message: string };

export async function submitInteractionAction(action: InteractionAction): Promise<ActionResult> {
  try {
    if (action.type === "authorization") await callBackend("answerAuthorization", { body: action });
    else await callBackend("answerQuestions", { body: action });
    resolve(action.requestId);
    return { status: "success" };
  } catch (error) {
    const status = error instanceof BackendError ? error.status : 0;
    if (status !== 404) return { status: "error", message: status ? t.refused({ status }) : t.failed() };
    resolve(action.requestId);
    return { status: "already-resolved" };
  }
}

const reporting = new Set<string>();

/**
 * Tells the backend that the person has begun to answer, which stops the countdown. It stays visible until the backend
 * confirms that. If this fails, the next input tries again.
 */
export async function reportAskUserInteraction(requestId: string): Promise<void> {
  const request = findInteraction(requestId);
  if (request?.kind !== "ask-user-question" || request.record.timerState === "stopped") return;
  if (reporting.has(requestId)) return;
  reporting.add(requestId);
  await ended(callBackend("touchQuestions", { body: { requestId } }).then(({ record }) => mergeAskUserRecord(record)));
  reporting.delete(requestId);
}
