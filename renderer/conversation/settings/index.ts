/** The settings centre, from wherever a setting is needed. */
export { followGovernance } from "./account/memory/governance.ts";
export { loadGenerativeUi, useGenerativeUi } from "./generative-ui.ts";
export { openSettings } from "./open-settings.ts";
