/** Runs scheduled tasks at their times. */
export { SCHEDULE_ROUTES } from "./routes.ts";
export { Scheduler } from "./scheduler.ts";
