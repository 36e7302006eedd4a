/** Requests by which an agent waits for the person: for permission to do something, or for answers to questions. */
export { reportAskUserInteraction, submitInteractionAction } from "./answering.ts";
export { CardFrame, Countdown } from "./card-frame.tsx";
export { pickedAnswers } from "./choices.ts";
export { followInteractions } from "./follow.ts";
export { GrantList } from "./grant-list.tsx";
export { InteractionCards } from "./interaction-cards.tsx";
export {
  hasPending,
  type Interaction,
  type PendingQuestions,
  useInteractions,
  useOpenQuestion,
  usePendingKind,
} from "./store.ts";
export { useSubmission } from "./use-submission.ts";
