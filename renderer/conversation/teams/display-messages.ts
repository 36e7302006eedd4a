/** What the members of a team wrote, as messages for the bubbles that every agent's words are shown in. */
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

/** All that a member wrote during one task. */
export interface MemberWork {
  /** By which the person can delete it, if there is anything. */
  readonly messageId: string;
  readonly events: readonly MemberEvent[];
  readonly task: PanoramaTask | undefined;
}

interface GroupChatMessage {
  readonly speaker: TeamMemberProfile;
  /** A member's name; nobody's when all are meant. */
  readonly to: string | undefined;
  readonly message: ChatMessage;
}

/** A task that has failed before a word was said has its place, too. */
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

/** Folded as an agent's own reply is, so that it looks like one. */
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
    // Each piece of text begins a paragraph of its own.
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

/** Whom one can look into: those who have something to show, or are about to. */
export function visibleMembers({ members, tasks }: Pick<TeamRun, "members" | "tasks">): TeamRunMember[] {
  return members.filter((member) => member.status === "working" || worksOf(member, tasks).length > 0);
}
