import { type AgentRecord, DEFAULT_AGENT_ID } from "../../../../shared/conversation/index.ts";
import { isFoundIn } from "../../../../shared/index.ts";
import { categoryLabel, categoryOf, isTeam } from "../../agents/index.ts";
import { t } from "../texts.ts";

/**
 * Lists the agents that match the query: pinned ones first, then the person's experts, built-in agents and teams.
 * Within each kind, recently used agents come first, followed by the default agent.
 */
export function buildPickerOptions(
  agents: readonly AgentRecord[],
  query: string,
  { pinned = [], recent = [] }: { readonly pinned?: readonly string[]; readonly recent?: readonly string[] } = {},
): AgentRecord[] {
  const lately = [...new Set([...recent, DEFAULT_AGENT_ID, ...agents.map(({ id }) => id)])].flatMap(
    (id) => agents.find((agent) => agent.id === id) ?? [],
  );
  const rankOf = (agent: AgentRecord) => {
    if (pinned.includes(agent.id)) return pinned.indexOf(agent.id) - pinned.length;
    return (isTeam(agent) ? 2 : 0) + (agent.source === "runtime" ? 0 : 1);
  };
  return lately.filter((agent) => isFoundIn(textsOf(agent), query)).sort((one, other) => rankOf(one) - rankOf(other));
}

/** The texts by which an agent can be found. */
function textsOf(agent: AgentRecord): string[] {
  const { displayName, roleDescription, nickname = "", mentionPatterns, source } = agent;
  const kind = isTeam(agent) ? t.team() : source === "runtime" ? categoryLabel(categoryOf(agent)) : "";
  return [displayName, roleDescription, nickname, ...mentionPatterns, kind];
}

/** The handle to insert for an agent: its name if that is a handle, or else the first one that no other agent has. */
export function mentionOf({ displayName, mentionPatterns, id }: AgentRecord): string {
  return mentionPatterns.find((handle) => handle === `@${displayName}`) ?? mentionPatterns[0] ?? `@${id}`;
}
