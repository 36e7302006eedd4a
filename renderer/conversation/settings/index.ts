/** The settings centre, from wherever a setting is needed. */
export { followGovernance } from "./account/memory/governance.ts";
export { generativeUi } from "./generative-ui.ts";
export { openSettings } from "./open-settings.ts";
