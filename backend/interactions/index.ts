/** Asks the person for permissions, answers and secrets during a turn. */
export { authorize, NotAllowed, withdrawSettled } from "./authorizations.ts";
export { allowsWebHost, DEEDS, type Deed, isWide, keepGrant } from "./grants.ts";
export { answerByMessage, askQuestions } from "./questions.ts";
export { INTERACTION_ROUTES } from "./routes.ts";
export { TurnSecrets } from "./secrets.ts";
export { actsUnasked, forbiddenDeeds, isWorkspaceFree, standingAnswer } from "./standing-answer.ts";
export type { Asker } from "./waiting.ts";
