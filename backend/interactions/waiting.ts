/**
 * Manages requests to the person that are waiting for an answer. They are only in memory, so they survive a reload of
 * the page, and end with their turn.
 */
import { randomUUID } from "node:crypto";
import type { Thread } from "../../shared/conversation/index.ts";
import { deferred } from "../../shared/index.ts";
import type { Backend } from "../base/index.ts";
import type { Reply } from "../threads/index.ts";

/** The turn that makes the request. */
export interface Asker {
  readonly backend: Backend;
  readonly thread: Thread;
  /** The reply during which the tool runs. */
  readonly reply: Reply;
  /** Lets the person edit the presentation while the agent waits. */
  readonly slides: { pause(): Promise<void> };
  /** The person's decisions since their last message, so that they aren't asked the same again. */
  readonly decisions: Map<string, "allowed" | "refused">;
  /** A signal that is aborted when the person stops the turn. */
  readonly signal: AbortSignal;
}

export interface Waiting<Request, Answer> {
  request: Request;
  /** Answers the request. Only the first call has an effect, and it removes the request from its list. */
  settle(answer: Answer | undefined): void;
}

export function newRequestFrom({ thread, reply: { agentId, invocationId } }: Asker) {
  return { requestId: randomUUID(), threadId: thread.id, agentId, invocationId, createdAt: Date.now() };
}

/** Waits for an answer. Undefined if the turn is stopped. */
export function waitFor<Request extends { requestId: string }, Answer>(
  list: Map<string, Waiting<Request, Answer>>,
  request: Request,
  signal: AbortSignal,
): Promise<Answer | undefined> {
  signal.throwIfAborted();
  const answered = deferred<Answer | undefined>();
  const settle = (answer: Answer | undefined) => {
    list.delete(request.requestId);
    signal.removeEventListener("abort", withdraw);
    answered.resolve(answer);
  };
  const withdraw = () => settle(undefined);
  signal.addEventListener("abort", withdraw);
  list.set(request.requestId, { request, settle });
  return answered.promise;
}
