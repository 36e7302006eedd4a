/** The teams with all that their cards say. Who answers and how a team looks stands among the agents too. */
import { type AgentRecord, TEAM_BREED_ID } from "../../../shared/conversation/index.ts";
import { callBackend, createCatalogue } from "../backend-access/index.ts";

export const teamCatalogue = createCatalogue(() => callBackend("teams"), { teams: [] });

export function isTeam({ breedId }: Pick<AgentRecord, "breedId">): boolean {
  return breedId === TEAM_BREED_ID;
}
