/** What every folder is written with: the shared record, the settings, handlers of routes and their refusals, the log. */
export { isDiskFull } from "./disk-full.ts";
export { type Handlers, Refusal, refuse } from "./handlers.ts";
export { logFailure } from "./log.ts";
export { type EditorServerSettings, privateFolder, readSettings, type Settings } from "./settings.ts";
export type { Backend } from "./state.ts";
