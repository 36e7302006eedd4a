/** The settings centre, from wherever a setting is needed. */
export { openSettings } from "./open-settings.ts";
