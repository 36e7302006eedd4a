/** Builds replies from events, as the page does. */
import { type AgentEventBody, applyAgentEvent, type ChatMessage } from "../../../../shared/conversation/index.ts";

export const text = (content: string): AgentEventBody => ({ type: "text", content });
export const thinking = (content: string): AgentEventBody => ({ type: "thinking", content });
export const done = (outcome: "completed" | "stopped" | "failed"): AgentEventBody => ({ type: "done", outcome });

export function call(toolCallId: string, toolName = "read"): AgentEventBody {
  return { type: "tool_use", toolCallId, toolName, detail: "{}" };
}

export function result(toolCallId: string, detail = "ok"): AgentEventBody {
  return { type: "tool_result", toolCallId, toolName: "read", detail };
}

/** The reply that results from these events, which come 25 seconds apart. */
export function replyOf(first: AgentEventBody, ...rest: AgentEventBody[]): ChatMessage {
  const head = { threadId: "t", agentId: "opus", invocationId: "i", messageId: "m" };
  const event = (body: AgentEventBody, seq: number) => ({ ...head, seq, timestamp: seq * 25_000, ...body });
  return rest.reduce(
    (message, body, index) => applyAgentEvent(message, event(body, index + 2)),
    applyAgentEvent(undefined, event(first, 1)),
  );
}
