/**
 * Finds out which teams are the person's: those that they have created, and those from the market that they have used.
 */
import { z } from "zod";
import type { TeamRecord } from "../../../../shared/conversation/index.ts";
import { storedState } from "../../base/index.ts";

/** The ids of teams from the market that the person has used. */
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

/** Splits the teams into the person's, the latest first, and all others. */
export function useSortedTeams(teams: readonly TeamRecord[]): SortedTeams {
  const added = useAdded();
  const market = teams.filter(({ creationSource }) => creationSource === "preset");
  const own = teams.filter((team) => !market.includes(team));
  const isMine = ({ teamId }: TeamRecord) => added.includes(teamId);
  return { mine: [...own.reverse(), ...market.filter(isMine)], market: market.filter((team) => !isMine(team)) };
}
