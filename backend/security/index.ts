/** What the person has decided about agents once and for all; the trash that empties itself. */
export { keepCleaning } from "./cleanup.ts";
export { SECURITY_ROUTES } from "./routes.ts";
export { selfEvolution } from "./self-evolution.ts";
