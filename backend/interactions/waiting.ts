/** A request waits in memory: it outlives a reload of the page, and ends with its turn. */
import { randomUUID } from "node:crypto";
import type { Thread } from "../../shared/conversation/index.ts";
import { deferred } from "../../shared/index.ts";
import type { Backend } from "../base/index.ts";
import type { Reply } from "../threads/index.ts";

/** The turn that asks. */
export interface Asker {
  readonly backend: Backend;
  readonly thread: Thread;
  /** The reply that the tool runs for. */
  readonly reply: Reply;
  /** The person can edit while the agent waits. */
  readonly slides: { pause(): Promise<void> };
  /** The person's decisions since their last message, so that they aren't asked the same again. */
  readonly decisions: Map<string, "allowed" | "refused">;
  /** Raised when the person stops the turn. */
  readonly signal: AbortSignal;
}

export interface Waiting<Request, Answer> {
  request: Request;
  /** The first call decides, and takes the request off its list. */
  settle(answer: Answer | undefined): void;
}

export function askedBy({ thread, reply: { agentId, invocationId } }: Asker) {
  return { requestId: randomUUID(), threadId: thread.id, agentId, invocationId, createdAt: Date.now() };
}

/** Returns nothing when the turn is stopped. */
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
