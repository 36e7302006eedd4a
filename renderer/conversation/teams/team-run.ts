/** A team's run as the page shows it. It is read from the team's reply, and what the person has deleted is left out. */
import {
  type ChatMessage,
  type MemberEvent,
  opensExchange,
  type PanoramaTask,
  type PersistedTeamRun,
  type TeamMemberProfile,
  type TeamMemberStatus,
  type TeamMessage,
  type TeamTaskStatus,
} from "../../../shared/conversation/index.ts";

export interface TeamRunMember {
  readonly profile: TeamMemberProfile;
  readonly status: TeamMemberStatus;
  readonly executionEvents: readonly MemberEvent[];
  readonly deliberationMessages: readonly TeamMessage[];
}

export interface TeamRun {
  readonly runId: string;
  /** The id of the team's reply. */
  readonly carrierMessageId: string;
  /** The person's request. Empty if it contains no text, or hasn't been loaded. */
  readonly prompt: string;
  readonly status: PersistedTeamRun["status"];
  readonly startedAt: number;
  readonly members: readonly TeamRunMember[];
  readonly tasks: readonly PanoramaTask[];
}

export type TeamRuns = Readonly<Record<string, TeamRun>>;

const ENDED_STATUSES: readonly TeamTaskStatus[] = ["completed", "failed", "cancelled"];

export function hasEnded({ status }: Pick<PanoramaTask, "status">): boolean {
  return ENDED_STATUSES.includes(status);
}

/** The runs in these messages, by their ids. */
export function teamRunsOf(messages: readonly ChatMessage[]): TeamRuns {
  const runs: Record<string, TeamRun> = {};
  let prompt = "";
  for (const message of messages) {
    if (opensExchange(message)) prompt = message.content.replace(/\s+/g, " ").trim();
    const run = teamRunOf(message, prompt);
    if (run) runs[run.runId] = run;
  }
  return runs;
}

/** The runs, the latest first. One in which the leader has answered alone counts only if there is no other. */
export function roundsOf(runs: TeamRuns): TeamRun[] {
  const all = Object.values(runs).sort((one, other) => other.startedAt - one.startedAt);
  const shared = all.filter(({ tasks }) => tasks.length > 0);
  return shared.length > 0 ? shared : all.slice(0, 1);
}

/**
 * Reads a run from a message. If the run was interrupted, members at work count as stopped, although no event says so.
 */
function teamRunOf({ id, isStreaming, extra }: ChatMessage, prompt: string): TeamRun | undefined {
  const { teamRun, teamProfile } = extra ?? {};
  if (!teamRun || !teamProfile) return undefined;
  const { runId, startedAt, panorama, deletedMessageIds = [] } = teamRun;
  const isRunning = isStreaming === true && teamRun.status === "running";
  function left<Written>(all: readonly Written[], messageIdOf: (written: Written) => string | undefined) {
    if (deletedMessageIds.length === 0) return all;
    return all.filter((written) => !deletedMessageIds.includes(messageIdOf(written) ?? ""));
  }
  return {
    runId,
    carrierMessageId: id,
    prompt: prompt.replace(`@${teamProfile.teamName}`, "").trim(),
    status: teamRun.status === "running" && !isRunning ? "interrupted" : teamRun.status,
    startedAt,
    members: teamProfile.members.flatMap((profile) => {
      const member = teamRun.members.find(({ memberName }) => memberName === profile.memberName);
      if (!member) return [];
      const { status, executionEvents, deliberationMessages } = member;
      return {
        profile,
        status: status === "working" && !isRunning ? "idle" : status,
        executionEvents: left(executionEvents, ({ displayMessageId }) => displayMessageId),
        deliberationMessages: left(deliberationMessages, ({ messageId }) => messageId),
      };
    }),
    tasks: (panorama?.tasks ?? []).map((task) =>
      isRunning || hasEnded(task) ? task : { ...task, status: "cancelled" as const },
    ),
  };
}
