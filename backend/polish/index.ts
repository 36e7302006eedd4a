/** Improves the wording of a request with the model that would answer it. */
export { POLISH_ROUTES } from "./routes.ts";
