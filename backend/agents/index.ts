/** The agents who can answer: built-in ones, the person's experts, and teams. */
export { addressee } from "./addressee.ts";
export {
  agentById,
  agentName,
  allAgents,
  assertNameIsFree,
  findAgent,
  moveExpertsToModel,
  renameRequiredConnector,
} from "./agents.ts";
export { hasGenerativeUi } from "./generative-ui.ts";
export { AGENT_ROUTES } from "./routes.ts";
export { saveAgent } from "./stored-agents.ts";
export { teamRecords } from "./team-records.ts";
