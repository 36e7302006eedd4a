/** Which teams are the person's: those that they made, and those of the market that they have summoned. */
import { z } from "zod";
import type { TeamRecord } from "../../../../shared/conversation/index.ts";
import { storedState } from "../../base/index.ts";

/** The ids of those of the market. */
const useAdded = storedState("quorvel-added-teams", z.array(z.string()), []);

export function addTeam({ teamId }: TeamRecord): void {
  useAdded.setState((added) => [...new Set([...added, teamId])], true);
}

export function takeTeamAway({ teamId }: TeamRecord): void {
  useAdded.setState((added) => added.filter((id) => id !== teamId), true);
}

export function useIsAdded({ teamId }: TeamRecord): boolean {
  return useAdded((added) => added.includes(teamId));
}

interface SortedTeams {
  readonly mine: readonly TeamRecord[];
  readonly market: readonly TeamRecord[];
}

/** The person's latest first. */
export function useSortedTeams(teams: readonly TeamRecord[]): SortedTeams {
  const added = useAdded();
  const market = teams.filter(({ creationSource }) => creationSource === "preset");
  const own = teams.filter((team) => !market.includes(team));
  const isMine = ({ teamId }: TeamRecord) => added.includes(teamId);
  return { mine: [...own.reverse(), ...market.filter(isMine)], market: market.filter((team) => !isMine(team)) };
}
