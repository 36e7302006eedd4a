/** Turns what a team's members wrote into messages, so that they look like those of any agent. */
import {
  type AgentEventBody,
  applyAgentEvent,
  type ChatMessage,
  type MemberEvent,
  type PanoramaTask,
  type TeamMemberProfile,
} from "../../../shared/conversation/index.ts";
import { groupBy } from "../../../shared/index.ts";
import { hasEnded, type TeamRun, type TeamRunMember } from "./team-run.ts";

/** Everything that a member wrote during one task. */
export interface MemberWork {
  /** The id by which the person can delete this work. */
  readonly messageId: string;
  readonly events: readonly MemberEvent[];
  readonly task: PanoramaTask | undefined;
}

interface GroupChatMessage {
  readonly speaker: TeamMemberProfile;
  /** The name of the member to whom the message was sent. Undefined if it was sent to all. */
  readonly to: string | undefined;
  readonly message: ChatMessage;
}

/** A member's work, task by task. A task that has failed before anything was written is included. */
export function worksOf({ profile, executionEvents }: TeamRunMember, tasks: readonly PanoramaTask[]): MemberWork[] {
  const byMessage = groupBy(executionEvents, ({ displayMessageId, id }) => displayMessageId ?? id);
  const works = [...byMessage].map(([messageId, events]) => {
    const taskId = events[0]?.taskId;
    return { messageId, events, task: tasks.find((task) => task.taskId === taskId) };
  });
  const silent = tasks.filter(
    (task) =>
      task.status === "failed" && task.assignee === profile.memberName && !works.some((work) => work.task === task),
  );
  return [...works, ...silent.map((task) => ({ messageId: `failed-${task.taskId}`, events: [], task }))];
}

/** Builds a message from a member's events, in the same way as for an agent's own reply. */
export function messageOfWork({ messageId, events, task }: MemberWork): ChatMessage | undefined {
  const bodies = events.flatMap(({ timestamp, ...event }) => {
    const body = agentEventOf(event);
    return body ? { timestamp, ...body } : [];
  });
  if (bodies.at(-1)?.type !== "done" && task && hasEnded(task)) {
    const timestamp = events.at(-1)?.timestamp ?? task.completedAt ?? 0;
    bodies.push(...brokenOff(task).map((body) => ({ timestamp, ...body })));
  }
  const head = { threadId: "", agentId: events[0]?.memberName ?? "", invocationId: messageId, messageId };
  return bodies.reduce<ChatMessage | undefined>((message, body, at) => {
    // Each text event becomes a paragraph of its own.
    const paragraph = body.type === "text" && message?.content ? { ...body, content: `\n\n${body.content}` } : body;
    return applyAgentEvent(message, { ...head, seq: at + 1, ...paragraph });
  }, undefined);
}

function agentEventOf(event: Omit<MemberEvent, "timestamp">): AgentEventBody | undefined {
  const { kind, id, title, content = "", toolName = "", toolCallId = id } = event;
  switch (kind) {
    case "text":
    case "thinking":
      return { type: kind, content };
    case "tool_call":
      return { type: "tool_use", toolCallId, toolName, ...(title && { title }), detail: content };
    case "tool_result":
      return { type: "tool_result", toolCallId, toolName, detail: content };
    case "final":
      return { type: "done", outcome: "completed" };
    default:
      return undefined;
  }
}

function brokenOff({ status, errorMessage }: PanoramaTask): AgentEventBody[] {
  if (status !== "failed") return [{ type: "done", outcome: "stopped" }];
  return [
    { type: "error", error: errorMessage ? { rawError: errorMessage } : {} },
    { type: "done", outcome: "failed" },
  ];
}

export function groupChatOf({ members }: Pick<TeamRun, "members">): GroupChatMessage[] {
  return members
    .flatMap(({ profile: speaker, deliberationMessages }) =>
      deliberationMessages.flatMap(({ id, messageId = id, content, timestamp, to }) => {
        const message: ChatMessage = { id: messageId, type: "assistant", content, timestamp };
        return content.trim() ? { speaker, to, message } : [];
      }),
    )
    .sort((one, other) => one.message.timestamp - other.message.timestamp);
}

/** The members whose work can be opened: those who have written something, or are working now. */
export function visibleMembers({ members, tasks }: Pick<TeamRun, "members" | "tasks">): TeamRunMember[] {
  return members.filter((member) => member.status === "working" || worksOf(member, tasks).length > 0);
}
