import { useAgent } from "../agents/index.ts";
import { AuthorizationCard } from "./authorization-card.tsx";
import { QuestionCard } from "./question-card.tsx";
import { oldestOf, useInteractions } from "./store.ts";
import { t } from "./texts.ts";

/** One request at a time, the oldest first. It never takes the focus: a key meant for the composer must not answer it. */
export function InteractionCards({ threadId }: { readonly threadId: string }) {
  const request = useInteractions((state) => oldestOf(state, threadId));
  const name = useAgent(request?.agentId)?.displayName ?? t.agent();
  if (!request) return null;
  return request.kind === "authorization" ? (
    <AuthorizationCard key={request.requestId} request={request} name={name} />
  ) : (
    <QuestionCard key={request.requestId} request={request} name={name} />
  );
}
