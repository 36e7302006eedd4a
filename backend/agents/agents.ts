/**
 * Lists the agents who can answer: the built-in ones, as the person has changed them, and the experts that the person
 * has made.
 */
import { randomUUID } from "node:crypto";
import {
  type AgentFace,
  type AgentRecord,
  type ExpertDraft,
  type ModelConfig,
  type NewExpert,
  pickInitialsColours,
  seedAgentRecords,
  TEAM_BREED_ID,
  type TeamRecord,
} from "../../shared/conversation/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import { type StoredExpert, saveAgent, storedAgents } from "./stored-agents.ts";
import { teamRecords } from "./team-records.ts";

type ModelOfAccount = Pick<ModelConfig, "name" | "accountRef">;

const NEW_EXPERT: Omit<ExpertDraft, "displayName"> = {
  roleDescription: "",
  avatar: "",
  breedId: "office",
  personality: "",
  defaultModel: "",
  accountRef: "",
  imageModel: "",
  imageAccountRef: "",
  contextBudget: null,
  skills: [],
  requiredConnectors: [],
};

function expertRecord({ kind: _, accountRef, contextBudget, ...expert }: StoredExpert): AgentRecord {
  const { text, background } = pickInitialsColours(expert.displayName);
  return {
    ...expert,
    ...(accountRef && { accountRef }),
    ...(contextBudget && { contextBudget }),
    color: { primary: text, secondary: background },
    mentionPatterns: [`@${expert.displayName}`],
    provider: "openai",
    source: "runtime",
    expert: expert.marketId !== undefined,
  };
}

/** The agent that represents a team. Its model and its style are those of the team's leader. */
function teamAgent(team: TeamRecord): AgentRecord {
  const { teamId, displayName, avatar = "", description = "", creationSource, members, requiredConnectors } = team;
  const { text, background } = pickInitialsColours(displayName);
  return {
    id: teamId,
    displayName,
    avatar,
    color: { primary: text, secondary: background },
    mentionPatterns: [`@${displayName}`],
    breedId: TEAM_BREED_ID,
    memberIds: members.map(({ expertId }) => expertId),
    ...(requiredConnectors && { requiredConnectors }),
    roleDescription: description,
    personality: "",
    source: creationSource === "preset" ? "seed" : "runtime",
    expert: false,
    provider: "",
    defaultModel: "",
  };
}

/** Lists all agents: built-in ones, experts and teams. */
export function allAgents(backend: Backend): AgentRecord[] {
  const changes = new Map(storedAgents(backend, "basics").map(({ kind: _, ...basics }) => [basics.id, basics]));
  const builtIn = seedAgentRecords().map((seed) => {
    const agent = { ...seed, ...changes.get(seed.id) };
    return { ...agent, mentionPatterns: [...new Set([...seed.mentionPatterns, `@${agent.displayName}`])] };
  });
  return [...builtIn, ...storedAgents(backend, "expert").map(expertRecord), ...teamRecords(backend).map(teamAgent)];
}

export function formerAgents(backend: Backend): AgentFace[] {
  return storedAgents(backend, "former");
}

export function findAgent(backend: Backend, id: string): AgentRecord | undefined {
  return allAgents(backend).find((agent) => agent.id === id);
}

export function agentById(backend: Backend, id: string): AgentRecord {
  return findAgent(backend, id) ?? refuse("AGENT_NOT_FOUND");
}

/** An agent's name, even if it is a deleted expert. */
export function agentName(backend: Backend, id: string): string {
  return [...allAgents(backend), ...formerAgents(backend)].find((agent) => agent.id === id)?.displayName ?? id;
}

export function createExpert(backend: Backend, draft: NewExpert): AgentRecord {
  const id = randomUUID();
  assertNameIsFree(backend, id, draft.displayName);
  saveAgent(backend, { ...NEW_EXPERT, ...draft, kind: "expert", id });
  return agentById(backend, id);
}

export function changeAgent(backend: Backend, id: string, change: Partial<ExpertDraft>): AgentRecord {
  if (change.displayName !== undefined) assertNameIsFree(backend, id, change.displayName);
  const expert = storedAgents(backend, "expert").find((stored) => stored.id === id);
  if (expert) saveAgent(backend, { ...expert, ...change });
  else {
    const { displayName, roleDescription, avatar, breedId } = { ...agentById(backend, id), ...change };
    if (breedId === TEAM_BREED_ID) refuse("AGENT_NOT_FOUND");
    saveAgent(backend, { kind: "basics", id, displayName, roleDescription, avatar });
  }
  return agentById(backend, id);
}

/** Deletes an expert or a team. Teams that have no other member are deleted with the expert. */
export function deleteAgent(backend: Backend, id: string): void {
  const agent = agentById(backend, id);
  if (agent.source === "seed") refuse("AGENT_BUILT_IN");
  const emptied = allAgents(backend).filter(({ memberIds }) => memberIds?.length === 1 && memberIds[0] === id);
  backend.store.transaction(() => {
    for (const { id: goneId, displayName, avatar, color, memberIds } of [agent, ...emptied])
      saveAgent(backend, { kind: "former", id: goneId, displayName, avatar, color, memberIds });
  });
}

/** Updates the name of a connector where agents require it. */
export function renameRequiredConnector(backend: Backend, before: string, after: string): void {
  for (const expert of storedAgents(backend, "expert")) {
    const { requiredConnectors = [] } = expert;
    if (!requiredConnectors.includes(before)) continue;
    const renamed = requiredConnectors.map((name) => (name === before ? after : name));
    saveAgent(backend, { ...expert, requiredConnectors: renamed });
  }
}

/** Throws if another agent has the name, since a mention must be unambiguous. */
export function assertNameIsFree(backend: Backend, id: string, name: string): void {
  const handle = `@${name}`.toLowerCase();
  const others = allAgents(backend).filter((agent) => agent.id !== id);
  if (others.some(({ mentionPatterns }) => mentionPatterns.some((other) => other.toLowerCase() === handle)))
    refuse("AGENT_NAME_TAKEN");
}

export function moveExpertsToModel(backend: Backend, before: ModelOfAccount, after: ModelOfAccount): void {
  for (const expert of storedAgents(backend, "expert")) {
    const answers = expert.defaultModel === before.name && expert.accountRef === before.accountRef;
    const looks = expert.imageModel === before.name && expert.imageAccountRef === before.accountRef;
    if (!answers && !looks) continue;
    saveAgent(backend, {
      ...expert,
      ...(answers && { defaultModel: after.name, accountRef: after.accountRef }),
      ...(looks && { imageModel: after.name, imageAccountRef: after.accountRef }),
    });
  }
}
