/** Where a turn waits for the person: for leave to do something, or for the answer to questions. */
export { followInteractions } from "./follow.ts";
export { InteractionCards } from "./interaction-cards.tsx";
export { hasPending, usePendingKind } from "./store.ts";
