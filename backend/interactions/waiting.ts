/** A request waits in memory: it outlives a reload of the page, and ends with its turn. */
import { randomUUID } from "node:crypto";
import { deferred } from "../../shared/index.ts";
import type { ToolContext } from "../agents/tools/tool.ts";

export interface Waiting<Request, Answer> {
  request: Request;
  /** The first call decides, and takes the request off its list. */
  settle(answer: Answer | undefined): void;
}

export function askedBy({ thread, reply: { agentId, invocationId } }: ToolContext) {
  return { requestId: randomUUID(), threadId: thread.id, agentId, invocationId, createdAt: Date.now() };
}

/** Answers nothing when the turn is stopped. */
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
