/**
 * Applies the events of a turn to its message. Both the page and the backend use this, so the history equals what was
 * seen.
 */
import { compact } from "../../index.ts";
import type { AgentEvent, AgentEventOf } from "../wire/agent-events.ts";
import type { ChatMessage, MessageExtra, ToolEvent } from "../wire/messages.ts";
import { NO_TASK_RUNS, withBoundary, withTaskList, withToolEvent, withWords } from "./task-runs.ts";
import { withTeamEnded, withTeamEvent } from "./team-runs.ts";

type Change = Partial<ChatMessage>;

/**
 * Returns the message with the event. `message` is the one with the event's `messageId`, and is returned unchanged if
 * it already has the event.
 */
export function applyAgentEvent(message: ChatMessage | undefined, event: AgentEvent): ChatMessage {
  if (message && event.seq <= streamSeq(message)) return message;
  const before = message ?? emptyReply(event);
  const { extra, ...change } = changeBy(event, before);
  const stream = { ...before.extra?.stream, ...extra?.stream, invocationId: event.invocationId, seq: event.seq };
  return { ...before, ...change, extra: { ...before.extra, ...extra, stream } };
}

/** The number of the last event that a message holds. Of two copies, the one with the higher number is newer. */
export function streamSeq(message: ChatMessage | undefined): number {
  return message?.extra?.stream?.seq ?? 0;
}

/**
 * Tells whether events before this one were missed. Then it must not be applied: joining the room again brings the
 * whole message.
 */
export function followsGap(message: ChatMessage | undefined, event: AgentEvent): boolean {
  return event.seq > streamSeq(message) + 1;
}

function emptyReply({ messageId: id, agentId, timestamp }: AgentEvent): ChatMessage {
  return { id, type: "assistant", agentId, content: "", timestamp, origin: "stream", isStreaming: true };
}

function changeBy(event: AgentEvent, message: ChatMessage): Change {
  const { taskRuns = NO_TASK_RUNS, notices = [], sendFileReady, steeringSegments } = message.extra ?? {};
  switch (event.type) {
    case "text":
      return { content: message.content + event.content, extra: { taskRuns: withWords(taskRuns, event) } };
    case "thinking":
      return { thinking: (message.thinking ?? "") + event.content, extra: { taskRuns: withWords(taskRuns, event) } };
    case "tool_use":
    case "tool_result": {
      const { type, toolName: label, detail, timestamp, toolCallId } = event;
      const names = event.type === "tool_use" ? compact({ title: event.title, document: event.document }) : {};
      const id = `${event.messageId}:${event.seq}`;
      const tool: ToolEvent = { id, type, label, ...names, detail, timestamp, toolCallId };
      return { toolEvents: [...(message.toolEvents ?? []), tool], extra: { taskRuns: withToolEvent(taskRuns, tool) } };
    }
    case "task_boundary":
      return { extra: { taskRuns: withBoundary(taskRuns, event) } };
    case "task_list": {
      const { tasks, invocationId } = event;
      const taskProgress = { v: 1, tasks, snapshotStatus: "running", invocationId } as const;
      return { extra: { taskRuns: withTaskList(taskRuns, tasks), taskProgress } };
    }
    case "outline":
      return { extra: { outline: event.outline } };
    case "system_info":
      return compact({
        metadata: event.metadata && { ...message.metadata, ...event.metadata },
        extra: event.notice && { notices: [...notices, event.notice] },
      });
    case "send_file_ready": {
      const { timestamp, paths, metadata } = event;
      const delivery = compact({ id: `${event.messageId}:${event.seq}`, timestamp, paths, metadata });
      return { extra: { sendFileReady: { events: [...(sendFileReady?.events ?? []), delivery] } } };
    }
    case "site_ready": {
      const { site, timestamp } = event;
      const others = message.extra?.siteDelivery?.filter(({ appId }) => appId !== site.appId) ?? [];
      return { extra: { siteDelivery: [...others, { ...site, timestamp }] } };
    }
    case "follow_up": {
      const boundary = { inputId: event.inputId, contentOffset: message.content.length, timestamp: event.timestamp };
      return { extra: { steeringSegments: { v: 1, boundaries: [...(steeringSegments?.boundaries ?? []), boundary] } } };
    }
    case "team_ready":
    case "team_member":
    case "team_event":
    case "team_message":
    case "team_panorama":
      return { extra: withTeamEvent(message.extra ?? {}, event) };
    case "error":
      return { variant: "error", extra: { errorFallback: event.error } };
    case "done":
      return { isStreaming: false, extra: endedExtra(event, message) };
  }
}

function endedExtra(event: AgentEventOf<"done">, message: ChatMessage): MessageExtra {
  const { outcome, timestamp, invocationId, seq } = event;
  const { taskProgress: progress, teamRun } = message.extra ?? {};
  return {
    stream: {
      invocationId,
      seq,
      completedAt: timestamp,
      durationMs: timestamp - message.timestamp,
      ...(outcome === "stopped" && { userStopped: true }),
      ...(outcome === "interrupted" && { interrupted: true }),
    },
    ...(teamRun && { teamRun: withTeamEnded(teamRun, event) }),
    ...(progress && {
      taskProgress: { ...progress, snapshotStatus: outcome === "completed" ? "completed" : "interrupted" },
    }),
  };
}
