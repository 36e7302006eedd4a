/**
 * The teams with everything that their cards show. For answering in threads, teams are also listed among the agents.
 */
import { type AgentRecord, TEAM_BREED_ID } from "../../../shared/conversation/index.ts";
import { callBackend, createCatalogue } from "../backend-access/index.ts";

export const teamCatalogue = createCatalogue(() => callBackend("teams"), { teams: [] });

export function isTeam({ breedId }: Pick<AgentRecord, "breedId">): boolean {
  return breedId === TEAM_BREED_ID;
}
