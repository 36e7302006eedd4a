/** The cards on which an agent waits for the person, for a page that shows them outside the conversation. */
export { AuthorizationCard } from "./interactions/authorization-card.tsx";
export { CardFrame } from "./interactions/card-frame.tsx";
export { QuestionCard } from "./interactions/question-card.tsx";
export { AnswerRoad } from "./interactions/use-submission.ts";
