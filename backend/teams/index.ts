/** Teams of experts that work together. */
export { finishedResults } from "./finished-work.ts";
export { TEAM_ROUTES } from "./routes.ts";
export { TeamAtWork } from "./team-at-work.ts";
export { findTeam } from "./teams.ts";
