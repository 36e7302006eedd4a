import { afterEach, expect, test } from "vitest";
import type { AuthorizationRequest, Question, QuestionRequest } from "../../../shared/conversation/index.ts";
import { deferred } from "../../../shared/index.ts";
import { answersOf, NO_CHOICE, withPick, withTypedAnswer } from "./choices.ts";
import { interactionCountdown } from "./countdown.ts";
import { fetchPendingInteractions } from "./pending-lists.ts";
import {
  findInteraction,
  mergeAskUserRecord,
  resolve,
  upsertAuthorization,
  upsertQuestion,
  useInteractions,
} from "./store.ts";

afterEach(() => useInteractions.setState({ pending: [] }));

const asked = { threadId: "t", agentId: "a", invocationId: "i", createdAt: 1 };
const leave = (requestId: string): AuthorizationRequest => ({ ...asked, requestId, action: "写", reason: "因" });
const record = { requestId: "q", revision: 5, deadlineAt: 70_000, serverNow: 10_000, status: "pending" } as const;
const questions: QuestionRequest = {
  ...asked,
  requestId: "q",
  questions: [],
  record: { ...record, timerState: "running" },
};
const pendingIds = () => useInteractions.getState().pending.map(({ requestId }) => requestId);
const unreadable = () => Promise.reject(new Error("down"));

test("the countdown begins with the arrival of its record, whatever the backend's clock is, and older records are ignored", () => {
  const secondsAfter = (ms: number) => {
    const request = findInteraction("q");
    return request?.kind === "ask-user-question" ? interactionCountdown(request, request.receivedAt + ms) : NaN;
  };
  upsertQuestion(questions);
  expect([0, 999, 1000, 59_999, 90_000].map(secondsAfter)).toEqual([60, 60, 59, 1, 0]);
  mergeAskUserRecord({ ...record, revision: 3, timerState: "stopped" });
  expect(secondsAfter(0)).toBe(60);
  mergeAskUserRecord({ ...record, timerState: "stopped" });
  expect(secondsAfter(0)).toBeUndefined();
});

test("a list is read again if events have arrived meanwhile, and a list that can't be read doesn't remove requests", async () => {
  upsertQuestion(questions);
  const reads = [
    { meanwhile: () => resolve("answered"), pending: [leave("answered"), leave("missed")] },
    { meanwhile: () => upsertAuthorization(leave("new")), pending: [leave("missed")] },
    { meanwhile: () => {}, pending: [leave("missed"), leave("new")] },
  ];
  async function authorizations() {
    const read = reads.shift();
    read?.meanwhile();
    return { pending: read?.pending ?? [] };
  }
  await fetchPendingInteractions({ authorizations, questions: unreadable }, () => true);
  expect(pendingIds()).toEqual(["q", "missed", "new"]);
});

test("the result of an earlier read is ignored after a later one", async () => {
  const slow = deferred<{ pending: AuthorizationRequest[] }>();
  const earlier = fetchPendingInteractions({ authorizations: () => slow.promise, questions: unreadable }, () => true);
  await fetchPendingInteractions({ authorizations: unreadable, questions: unreadable }, () => true);
  slow.resolve({ pending: [leave("stale")] });
  await earlier;
  expect(pendingIds()).toEqual([]);
});

test("a single choice replaces the previous one, multiple choices are collected, and open questions aren't sent", () => {
  const one: Question = { header: "", question: "一", options: [{ label: "甲" }, { label: "乙" }, { label: "丙" }] };
  const many = { ...one, question: "多", multi_select: true };
  const picking = (question: Question, places: number[], typed = "") =>
    places.reduce((choice, place) => withPick(question, choice, place), { ...NO_CHOICE, typed });
  const choices = [
    picking(one, [0, 1], "先写的"),
    withTypedAnswer(one, picking(one, [2]), " 自己的 "),
    withTypedAnswer(one, NO_CHOICE, " "),
    picking(many, [2, 1, 0, 1], "还有"),
  ];
  expect(answersOf([one, one, one, many, one], choices)).toEqual([
    { question: "一", selected_options: ["乙"] },
    { question: "一", selected_options: [], custom_input: "自己的" },
    { question: "多", selected_options: ["甲", "丙"], custom_input: "还有" },
  ]);
});
