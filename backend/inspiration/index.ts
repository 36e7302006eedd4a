/** Ready-made requests, and what comes of them. */
export { INSPIRATION_ROUTES } from "./routes.ts";
