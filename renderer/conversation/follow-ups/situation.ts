import { getThreadState, isRunning, type ThreadState, useThreadState } from "../chat/index.ts";
import type { FollowUpSituation } from "./block-reason.ts";
import { type PendingFollowUp, usePendingFollowUps } from "./pending.ts";

function runningReply(state: ThreadState | undefined) {
  const reply = state?.messages.findLast(({ type }) => type === "assistant");
  return reply?.isStreaming ? reply : undefined;
}

export function runningInvocationId(threadId: string): string | undefined {
  return runningReply(getThreadState(threadId))?.extra?.stream?.invocationId;
}

export function isUnderWay(pending: PendingFollowUp | undefined): boolean {
  return pending?.status === "sending" || pending?.status === "querying";
}

export function useFollowUpSituation(threadId: string): FollowUpSituation {
  const pending = usePendingFollowUps((all) => all[threadId]);
  const active = useThreadState(threadId, isRunning);
  const invocationId = useThreadState(threadId, (state) => runningReply(state)?.extra?.stream?.invocationId);
  const agentId = useThreadState(threadId, (state) => runningReply(state)?.agentId);
  return {
    busy: isUnderWay(pending),
    unresolved: pending?.status === "unknown",
    active,
    selected: invocationId ? { invocationId, agentId } : undefined,
  };
}
