/** Collects data about a problem in a single file. */
export { DIAGNOSTICS_ROUTES } from "./routes.ts";
