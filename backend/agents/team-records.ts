import type { TeamRecord } from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";
import { PRESET_TEAMS } from "./preset-teams.ts";
import { storedAgents } from "./stored-agents.ts";

/** Those that come with the program first. An expert that was deleted has left its teams, and the next one leads. */
export function teamRecords(backend: Backend): TeamRecord[] {
  const former = new Set(storedAgents(backend, "former").map(({ id }) => id));
  const own = storedAgents(backend, "team").map(({ team }) => ({
    ...team,
    members: team.members.filter(({ expertId }) => !former.has(expertId)),
  }));
  return [...PRESET_TEAMS, ...own];
}
