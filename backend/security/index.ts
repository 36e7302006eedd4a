/** The person's permanent decisions about agents, and the automatic clean-up of the trash. */
export { keepCleaning } from "./cleanup.ts";
export { SECURITY_ROUTES } from "./routes.ts";
export { selfEvolution } from "./self-evolution.ts";
