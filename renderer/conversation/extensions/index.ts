/** Everything that extends what agents can do: skills and connectors, and the screen to manage them. */

export { ConnectorCallbackScreen } from "./connectors/catalogue/callback-screen.tsx";
export { serviceCatalogue, serviceNamed } from "./connectors/catalogue/catalogue-store.ts";
export { connectService } from "./connectors/catalogue/connecting.ts";
export {
  connect,
  connectorNeedsReauthorization,
  disconnect,
  setEnabled,
} from "./connectors/connector-actions.ts";
export { ConnectorIcon } from "./connectors/connector-icon.tsx";
export { followConnectors, useConnectors } from "./connectors/connector-store.ts";
export { askAiToDiagnoseConnector } from "./connectors/diagnosis.ts";
export { shortFailure } from "./connectors/failure-hints.ts";
export { ExtensionScreen } from "./extension-screen.tsx";
export { followSkillEvolution } from "./skills/evolution/index.ts";
export { SkillCardGrid } from "./skills/skill-card-grid.tsx";
export { SkillIcon } from "./skills/skill-icon.tsx";
export { skillCatalogue, skillLabel } from "./skills/skill-store.ts";
export { AddWrittenSkill } from "./skills/upload/add-written-skill.tsx";
export { installFromTeam, resourceCatalogue } from "./team/team-store.ts";
