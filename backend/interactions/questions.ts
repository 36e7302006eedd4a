/**
 * Asks the person questions. Without an answer, they are skipped after a while, so that the work continues if nobody is
 * there.
 */
import {
  type AskUserQuestionRecord,
  QUESTION_COUNTDOWN_MS,
  type Question,
  type QuestionAnswer,
  type QuestionRequest,
} from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";
import { changeThread, threadById } from "../threads/index.ts";
import { type Asker, newRequestFrom, type Waiting, waitFor } from "./waiting.ts";

declare module "../base/state.ts" {
  interface Backend {
    /** The questions that are waiting, by request. */
    readonly questions: Map<string, WaitingQuestions>;
  }
}

interface Answered {
  readonly answers: readonly QuestionAnswer[];
  /** Whether the person has answered by a message, which the agent gets next. */
  readonly isByMessage?: boolean;
}

type Outcome = Answered | "timed_out";
type WaitingQuestions = Waiting<QuestionRequest, Outcome>;

/** Asks questions. `outlineOf` is the reply whose outline a single question is about. */
export async function askQuestions(asker: Asker, questions: Question[], outlineOf?: string): Promise<Outcome> {
  const { backend, signal } = asker;
  const { questionCountdownMs = QUESTION_COUNTDOWN_MS } = backend.settings;
  await asker.slides.pause();
  const asked = newRequestFrom(asker);
  const { requestId, threadId, createdAt } = asked;
  const countdown = { requestId, revision: 1, deadlineAt: createdAt + questionCountdownMs, serverNow: createdAt };
  const request: QuestionRequest = {
    ...asked,
    questions,
    ...(outlineOf && { outlineOf }),
    record: { ...countdown, timerState: "running", status: "pending" },
  };

  const answer = waitFor(backend.questions, request, signal);
  backend.pages.emit("ask_user_question:request", request);
  changeThread(backend, threadId, { unreadCount: threadById(backend, threadId).unreadCount + 1 });
  const timer = setTimeout(() => {
    const waiting = backend.questions.get(requestId);
    if (waiting?.request.record.timerState === "running") waiting.settle("timed_out");
  }, questionCountdownMs);
  const outcome = await answer;
  clearTimeout(timer);
  const resolutionReason = typeof outcome === "object" ? "answered" : (outcome ?? "cancelled");
  backend.pages.emit("ask_user_question:response", { requestId, threadId, resolutionReason });
  signal.throwIfAborted();
  return outcome ?? { answers: [] };
}

/** Answers questions by a message. `answers` has the options that the person selected before. */
export function answerByMessage({ questions }: Backend, threadId: string, answers: readonly QuestionAnswer[]): void {
  for (const { request, settle } of questions.values()) {
    if (request.threadId === threadId) settle({ answers, isByMessage: true });
  }
}

export function withServerTime({ request }: WaitingQuestions): QuestionRequest {
  return { ...request, record: { ...request.record, serverNow: Date.now() } };
}

export function stopCountdown({ pages }: Backend, waiting: WaitingQuestions): AskUserQuestionRecord {
  const { record } = withServerTime(waiting);
  if (record.timerState === "stopped") return record;
  const stopped = { ...record, revision: record.revision + 1, timerState: "stopped" } as const;
  waiting.request = { ...waiting.request, record: stopped };
  pages.emit("ask_user_question:countdown", stopped);
  return stopped;
}
