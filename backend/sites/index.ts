/** Web pages that the person keeps. */
export { releaseSite } from "./releasing.ts";
export { SITE_ROUTES } from "./routes.ts";
export { allSites } from "./sites.ts";
