/** Votes on replies, and how far agents are told of them. */
export { FEEDBACK_ROUTES } from "./routes.ts";
export { votesPrompt } from "./votes.ts";
