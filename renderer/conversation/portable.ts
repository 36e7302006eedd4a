/** The cards on which an agent waits for the person, for a page that shows them outside the conversation. */
export { AnswerRoad, AuthorizationCard, CardFrame, QuestionCard } from "./interactions/portable.ts";
