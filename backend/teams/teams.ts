/** Lists teams and their members. */
import { randomUUID } from "node:crypto";
import {
  type AgentRecord,
  TEAM_BREED_ID,
  type TeamDraft,
  type TeamMemberProfile,
  type TeamProfile,
  type TeamRecord,
} from "../../shared/conversation/index.ts";
import { allAgents, assertNameIsFree, saveAgent, teamRecords } from "../agents/index.ts";
import { type Backend, refuse } from "../base/index.ts";

export interface TeamMember {
  readonly profile: TeamMemberProfile;
  readonly agent: AgentRecord;
  /** The member's role in this team, if it is defined. */
  readonly duty?: string | undefined;
}

export interface Team {
  readonly profile: TeamProfile;
  readonly leader: TeamMember;
  /** The members without the leader. */
  readonly members: readonly TeamMember[];
}

/** Finds a team. Undefined if the id is no team's. */
export function findTeam(backend: Backend, teamId: string): Team | undefined {
  const record = teamRecords(backend).find((team) => team.teamId === teamId);
  if (!record) return undefined;
  const agents = new Map(allAgents(backend).map((agent) => [agent.id, agent]));
  const [leader, ...members] = record.members
    .flatMap(({ expertId, duty }) => {
      const agent = agents.get(expertId);
      return agent ? { agent, duty } : [];
    })
    .map((member, at) => ({ ...member, profile: profileOf(member.agent, at === 0) }));
  if (!leader) return undefined;
  const { teamName } = record;
  const profile = { teamId, teamName, members: [leader, ...members].map((member) => member.profile) };
  return { leader, members, profile };
}

function profileOf({ id, displayName, avatar, personality }: AgentRecord, isLeader: boolean): TeamMemberProfile {
  return { memberName: displayName, expertId: id, displayName, avatar, personality, isLeader };
}

export function createTeam(backend: Backend, { members, ...draft }: TeamDraft): TeamRecord {
  const teamId = randomUUID();
  assertNameIsFree(backend, teamId, draft.displayName);
  const experts = allAgents(backend).filter(({ breedId }) => breedId !== TEAM_BREED_ID);
  if (!members.every((id) => experts.some((expert) => expert.id === id))) refuse("AGENT_NOT_FOUND");
  const team: TeamRecord = {
    ...draft,
    teamId,
    teamName: draft.displayName,
    creationSource: "user",
    members: members.map((expertId) => ({ expertId })),
  };
  saveAgent(backend, { kind: "team", id: teamId, team });
  return team;
}
