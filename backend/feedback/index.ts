/** People's ratings of replies, and how agents learn of them. */
export { FEEDBACK_ROUTES } from "./routes.ts";
export { votesPrompt } from "./votes.ts";
