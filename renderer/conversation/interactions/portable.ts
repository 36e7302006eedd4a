/** The cards without the renderer for agents' texts. */
export { AuthorizationCard } from "./authorization-card.tsx";
export { CardFrame } from "./card-frame.tsx";
export { QuestionCard } from "./question-card.tsx";
export { SubmitActionContext } from "./use-submission.ts";
