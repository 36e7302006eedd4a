/** The parts of the composer that open on demand. The first screen is shown before they are loaded. */
export { ConnectorList } from "./connectors/connector-list.tsx";
export { ConnectorPrompt } from "./connectors/connector-prompt.tsx";
export { SkillList } from "./menus/skill-list.tsx";
export { OptionsRow } from "./quick-actions/options-row.tsx";
export { AgentList } from "./toolbar/agent-list.tsx";
export { WorkspaceOptions } from "./workspace/workspace-options.tsx";
