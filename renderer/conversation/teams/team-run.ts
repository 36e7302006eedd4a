/** A team's run as the page shows it: that of the reply that carries it, without what the person has deleted. */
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
  /** The team's reply. */
  readonly carrierMessageId: string;
  /** What the person had asked for. Empty when that was no text, or lies further back than the page has read. */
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

/** By their ids. */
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

/** The latest first. An answer that the leader gave alone counts only while there is no other. */
export function roundsOf(runs: TeamRuns): TeamRun[] {
  const all = Object.values(runs).sort((one, other) => other.startedAt - one.startedAt);
  const shared = all.filter(({ tasks }) => tasks.length > 0);
  return shared.length > 0 ? shared : all.slice(0, 1);
}

/** Whoever was at work when a run broke off has stopped, even where nothing was left to say so. */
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
