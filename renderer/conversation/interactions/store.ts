/** The open requests of all threads' agents. The backend has the original; this is the page's copy. */
import { create } from "zustand";
import type {
  AskUserQuestionRecord,
  AuthorizationRequest,
  QuestionRequest,
} from "../../../shared/conversation/index.ts";

export interface PendingAuthorization extends AuthorizationRequest {
  readonly kind: "authorization";
}

export interface PendingQuestions extends QuestionRequest {
  readonly kind: "ask-user-question";
  /** When `record` arrived, by the page's clock. */
  readonly receivedAt: number;
}

export type Interaction = PendingAuthorization | PendingQuestions;

interface Interactions {
  /** The open requests, the oldest first. */
  readonly pending: readonly Interaction[];
  /** Increases with all news, even about unknown requests: a list that is being loaded may lack them. */
  readonly revision: number;
}

export const useInteractions = create<Interactions>(() => ({ pending: [], revision: 0 }));

function change(next: (pending: readonly Interaction[]) => readonly Interaction[]): void {
  useInteractions.setState(({ pending, revision }) => ({
    pending: next(pending).toSorted((one, other) => one.createdAt - other.createdAt),
    revision: revision + 1,
  }));
}

function asAuthorization(request: AuthorizationRequest): Interaction {
  return { ...request, kind: "authorization" };
}

function asQuestions(request: QuestionRequest): Interaction {
  return { ...request, kind: "ask-user-question", receivedAt: Date.now() };
}

function upsert(request: Interaction): void {
  change((pending) => [...pending.filter(({ requestId }) => requestId !== request.requestId), request]);
}

export function upsertAuthorization(request: AuthorizationRequest): void {
  upsert(asAuthorization(request));
}

export function upsertQuestion(request: QuestionRequest): void {
  upsert(asQuestions(request));
}

export function syncAuthorizations(requests: readonly AuthorizationRequest[]): void {
  change((pending) => [...pending.filter(({ kind }) => kind !== "authorization"), ...requests.map(asAuthorization)]);
}

export function syncQuestions(requests: readonly QuestionRequest[]): void {
  change((pending) => [...pending.filter(({ kind }) => kind !== "ask-user-question"), ...requests.map(asQuestions)]);
}

export function resolve(requestId: string): void {
  change((pending) => pending.filter((request) => request.requestId !== requestId));
}

export function mergeAskUserRecord(record: AskUserQuestionRecord): void {
  change((pending) =>
    pending.map((request) => {
      if (request.kind !== "ask-user-question" || request.requestId !== record.requestId) return request;
      return request.record.revision > record.revision ? request : { ...request, record, receivedAt: Date.now() };
    }),
  );
}

export function findInteraction(requestId: string): Interaction | undefined {
  return useInteractions.getState().pending.find((request) => request.requestId === requestId);
}

export function oldestOf({ pending }: Interactions, threadId: string): Interaction | undefined {
  return pending.find((request) => request.threadId === threadId);
}

export function useOpenQuestion(threadId: string): PendingQuestions | undefined {
  return useInteractions(({ pending }) =>
    pending.find((one): one is PendingQuestions => one.kind === "ask-user-question" && one.threadId === threadId),
  );
}

export function hasPending(threadId: string): boolean {
  return oldestOf(useInteractions.getState(), threadId) !== undefined;
}

export function usePendingKind(threadId: string): Interaction["kind"] | undefined {
  return useInteractions((state) => oldestOf(state, threadId)?.kind);
}
