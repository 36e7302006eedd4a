/** New versions of the program, in editions whose cloud offers them. */
export { checkVersion, useVersionNews } from "./news.ts";
export { VersionUpdatePanel } from "./version-panel.tsx";
export { VersionUpdate } from "./version-update.tsx";
