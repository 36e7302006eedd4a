/** Rewording a request by the model that would answer it. */
export { POLISH_ROUTES } from "./routes.ts";
