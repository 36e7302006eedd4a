/** The cards on which an agent waits for the person. They are for pages outside the conversation. */
export { AnswerRoad, AuthorizationCard, CardFrame, QuestionCard } from "./interactions/portable.ts";
