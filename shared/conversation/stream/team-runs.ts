/** Builds the record of a team's run from its events. Unchanged members keep their identity. */
import type { AgentEvent, AgentEventOf } from "../wire/agent-events.ts";
import type { ChatMessage, MessageExtra } from "../wire/messages.ts";
import type { MemberEvent, PersistedMember, PersistedTeamRun } from "../wire/teams.ts";

type TeamEvent = Extract<AgentEvent, { type: `team_${string}` }>;

export function withTeamEvent({ teamRun }: MessageExtra, event: TeamEvent): MessageExtra {
  if (event.type === "team_ready") return { teamRun: newRun(event), teamProfile: event.teamProfile };
  if (!teamRun) return {};
  const { timestamp } = event;
  switch (event.type) {
    case "team_member":
      return inRun(withMember(teamRun, event.memberName, { status: event.status, lastUpdatedAt: timestamp }));
    case "team_event": {
      const heard = { ...event.event, timestamp };
      return inRun(
        withMember(teamRun, heard.memberName, ({ executionEvents }) => ({
          executionEvents: withMemberEvent(executionEvents, heard),
        })),
      );
    }
    case "team_message": {
      const message = { ...event.message, timestamp };
      return inRun(
        withMember(teamRun, message.memberName, ({ deliberationMessages }) => ({
          deliberationMessages: [...deliberationMessages, message],
        })),
      );
    }
    case "team_panorama":
      return inRun({ ...teamRun, panorama: event.snapshot });
  }
}

export function withTeamEnded(run: PersistedTeamRun, { outcome, timestamp }: AgentEventOf<"done">): PersistedTeamRun {
  const status = outcome === "completed" || outcome === "failed" ? outcome : "interrupted";
  return { ...run, status, completedAt: timestamp };
}

/** Hides a message that a member of the team wrote. */
export function withoutTeamMessage(message: ChatMessage, messageId: string): ChatMessage {
  const teamRun = message.extra?.teamRun;
  if (!teamRun) return message;
  const deletedMessageIds = [...new Set([...(teamRun.deletedMessageIds ?? []), messageId])].sort();
  return { ...message, extra: { ...message.extra, teamRun: { ...teamRun, deletedMessageIds } } };
}

function newRun({ invocationId, timestamp, teamProfile }: AgentEventOf<"team_ready">): PersistedTeamRun {
  return {
    runId: invocationId,
    status: "running",
    startedAt: timestamp,
    teamName: teamProfile.teamName,
    members: teamProfile.members.map(({ memberName }) => ({
      memberName,
      status: "ready",
      lastUpdatedAt: timestamp,
      executionEvents: [],
      deliberationMessages: [],
    })),
  };
}

function inRun(teamRun: PersistedTeamRun): MessageExtra {
  return { teamRun };
}

type MemberChange = Partial<PersistedMember>;

function withMember(
  run: PersistedTeamRun,
  name: string,
  change: MemberChange | ((member: PersistedMember) => MemberChange),
): PersistedTeamRun {
  const members = run.members.map((member) =>
    member.memberName === name ? { ...member, ...(typeof change === "function" ? change(member) : change) } : member,
  );
  return { ...run, members };
}

/** Searches from the end, since a text that goes on is usually the latest event of its kind. */
function withMemberEvent(events: readonly MemberEvent[], event: MemberEvent): MemberEvent[] {
  const at = events.findLastIndex(({ id }) => id === event.id);
  const before = events[at];
  if (!before) return [...events, event];
  const content = (before.content ?? "") + (event.content ?? "");
  return events.with(at, { ...before, ...event, timestamp: before.timestamp, content });
}
