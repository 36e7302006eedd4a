import type { SocketEvent } from "../../../shared/conversation/index.ts";
import { toast } from "../../ui-kit/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { stopAll } from "../base/index.ts";
import { notifyAuthorizationRequest, notifyQuestionRequest } from "../notices/index.ts";
import { onSocketEvent, registerReconnectCallback } from "../socket/index.ts";
import { fetchPendingInteractions, type PendingLists } from "./pending-lists.ts";
import { mergeAskUserRecord, resolve, upsertAuthorization, upsertQuestion, useInteractions } from "./store.ts";
import { t } from "./texts.ts";

const LISTS: PendingLists = {
  authorizations: () => callBackend("pendingAuthorizations"),
  questions: () => callBackend("pendingQuestions"),
};

function onAuthorization(request: SocketEvent<"authorization:request">): void {
  upsertAuthorization(request);
  notifyAuthorizationRequest({ ...request, catId: request.agentId, reason: `${request.action}。${request.reason}` });
}

function onQuestions(request: SocketEvent<"ask_user_question:request">): void {
  upsertQuestion(request);
  notifyQuestionRequest({ ...request, question: request.questions[0]?.question });
}

function onQuestionsEnded({ requestId, resolutionReason }: SocketEvent<"ask_user_question:response">): void {
  resolve(requestId);
  if (resolutionReason === "timed_out") toast(t.expiredText(), { title: t.expired(), duration: 5000 });
}

/** Runs while someone is signed in. */
export function followInteractions(): () => void {
  let isAlive = true;
  return stopAll([
    registerReconnectCallback(() => void fetchPendingInteractions(LISTS, () => isAlive)),
    onSocketEvent("authorization:request", onAuthorization),
    onSocketEvent("authorization:response", ({ requestId }) => resolve(requestId)),
    onSocketEvent("ask_user_question:request", onQuestions),
    onSocketEvent("ask_user_question:countdown", mergeAskUserRecord),
    onSocketEvent("ask_user_question:response", onQuestionsEnded),
    () => {
      isAlive = false;
      useInteractions.setState({ pending: [] });
    },
  ]);
}
