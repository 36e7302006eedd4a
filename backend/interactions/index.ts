/** Asks the person for permissions, answers and secrets during a turn. */
export { authorize, NotAllowed, withdrawSettled } from "./authorizations.ts";
export { allowsWebHost, isWide, keepGrant, PERMISSIONS, type Permission } from "./grants.ts";
export { answerByMessage, askQuestions } from "./questions.ts";
export { INTERACTION_ROUTES } from "./routes.ts";
export { TurnSecrets } from "./secrets.ts";
export { actsWithoutAsking, isWorkspaceFree, prohibitions, standingAnswer } from "./standing-answer.ts";
export type { Asker } from "./waiting.ts";
