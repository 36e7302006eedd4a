/** Ready-made requests with examples of their results. */
export { INSPIRATION_ROUTES } from "./routes.ts";
