import type { ComponentType } from "react";
import { MarkdownContent } from "../../rich-content/index.ts";
import { useAgent } from "../agents/index.ts";
import { AuthorizationCard } from "./authorization-card.tsx";
import { QuestionCard } from "./question-card.tsx";
import { oldestOf, type PendingQuestions, useInteractions } from "./store.ts";
import { t } from "./texts.ts";

interface InteractionCardsProps {
  readonly threadId: string;
  /** Renders the question about the outline that a reply proposes. It is more than a question with options. */
  readonly OutlineQuestion: ComponentType<{
    readonly request: PendingQuestions;
    readonly name: string;
    readonly messageId: string;
  }>;
}

/**
 * Shows one request at a time, the oldest first. It never takes the focus, so that a key press meant for the composer
 * can't answer it.
 */
export function InteractionCards({ threadId, OutlineQuestion }: InteractionCardsProps) {
  const request = useInteractions((state) => oldestOf(state, threadId));
  const name = useAgent(request?.agentId)?.displayName ?? t.agent();
  if (!request) return null;
  const { requestId } = request;
  if (request.kind === "authorization") return <AuthorizationCard key={requestId} request={request} name={name} />;
  if (!request.outlineOf)
    return <QuestionCard key={requestId} request={request} name={name} Preview={MarkdownContent} />;
  return <OutlineQuestion key={requestId} request={request} name={name} messageId={request.outlineOf} />;
}
