/** The agents: their catalogue, which every screen reads, and their pictures. */
export { AgentAvatar } from "./agent-avatar.tsx";
export {
  findAgent,
  findTeamsOf,
  followAgents,
  refreshAgents,
  useAgent,
  useAgentCatalogue,
  useAgentFaces,
  useAgents,
  useAgentsNamed,
} from "./agent-catalogue.ts";
export { AvatarGroup } from "./avatar-group.tsx";
export { categoryLabel, categoryOf } from "./categories.ts";
export { type ExpertRecord, expertCatalogue } from "./expert-catalogue.ts";
export { isTeam, teamCatalogue } from "./team-catalogue.ts";
export { ThreadTeam } from "./thread-team.tsx";
