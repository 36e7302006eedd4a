/** Web pages that agents have made for the person. */
export { releaseSite } from "./releasing.ts";
export { SITE_ROUTES } from "./routes.ts";
export { allSites } from "./sites.ts";
