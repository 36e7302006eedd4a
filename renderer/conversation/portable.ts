/** The cards on which an agent waits for the person. They are for pages outside the conversation. */
export { AuthorizationCard, CardFrame, QuestionCard, SubmitActionContext } from "./interactions/portable.ts";
