import type { TeamRecord } from "../../../../shared/conversation/index.ts";
import { useAgentCatalogue } from "../../agents/index.ts";
import { t } from "./texts.ts";

type NameOf = (expertId: string) => string | undefined;

/** A team's description, or else the names of its members. `nameOf` is absent until the members have been loaded. */
export function describeTeam({ description, members }: Pick<TeamRecord, "description" | "members">, nameOf?: NameOf) {
  const own = description?.trim();
  if (own) return own;
  const names = members.map(({ expertId }) => nameOf?.(expertId));
  if (!nameOf || names.includes(undefined)) return t.memberCount({ n: members.length });
  return names.some(Boolean) ? t.memberNames({ names: names.filter(Boolean).join("、") }) : t.noDescription();
}

export function useTeamDescription(team: TeamRecord): string {
  const { agents, status } = useAgentCatalogue();
  const nameOf: NameOf = (expertId) => agents.find(({ id }) => id === expertId)?.displayName;
  return describeTeam(team, status === "ready" ? nameOf : undefined);
}
