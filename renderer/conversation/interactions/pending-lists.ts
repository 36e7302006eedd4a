import type { AuthorizationRequest, QuestionRequest } from "../../../shared/conversation/index.ts";
import { syncAuthorizations, syncQuestions, useInteractions } from "./store.ts";

export interface PendingLists {
  authorizations(): Promise<{ readonly pending: readonly AuthorizationRequest[] }>;
  questions(): Promise<{ readonly pending: readonly QuestionRequest[] }>;
}

let latestRead = 0;

/**
 * Loads the open requests, since some may have come or gone while the page wasn't connected. If news arrives meanwhile,
 * they are loaded again, as often as necessary: the turn of a missed request would wait forever.
 */
export async function fetchPendingInteractions(lists: PendingLists, isAlive: () => boolean): Promise<void> {
  const read = ++latestRead;
  for (;;) {
    const { revision } = useInteractions.getState();
    const [authorizations, questions] = await Promise.allSettled([lists.authorizations(), lists.questions()]);
    if (!isAlive() || read !== latestRead) return;
    if (useInteractions.getState().revision !== revision) continue;
    if (authorizations.status === "fulfilled") syncAuthorizations(authorizations.value.pending);
    if (questions.status === "fulfilled") syncQuestions(questions.value.pending);
    return;
  }
}
