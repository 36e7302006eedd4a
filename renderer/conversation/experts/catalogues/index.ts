/** The models that experts and teams can use, and unsaved changes to teams. */
export {
  loadCodeAgentModels,
  refreshCodeAgentModels,
  useCodeAgentModels,
} from "./code-agent-models.ts";
export { NEW_TEAM, persistedTeamDrafts, type TeamDraft } from "./team-drafts.ts";
