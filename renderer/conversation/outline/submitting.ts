import type { Outline, QuestionAnswer } from "../../../shared/conversation/index.ts";
import { getThreadState } from "../chat/index.ts";
import { type PendingQuestions, pickedAnswers, useSubmission } from "../interactions/index.ts";
import { sendBesideDeck } from "../slides/index.ts";
import { changeOutlineDraft, outlineDraftOf } from "./drafts.ts";
import { leaveOutline } from "./opening.ts";
import { outlineIn } from "./outline-in.ts";
import { t } from "./texts.ts";

export interface OfOutline {
  readonly threadId: string;
  /** The id of the reply that proposes the outline. */
  readonly messageId: string;
  readonly outline: Outline;
}

function outlineAnswers({ questions }: PendingQuestions, messageId: string, outline: Outline): QuestionAnswer[] {
  const { text, wish } = outlineDraftOf(messageId, outline);
  return questions.map(({ question }) => ({
    question,
    selected_options: [],
    ...(text !== outline.text && { outline: text }),
    ...(wish.trim() && { custom_input: wish.trim() }),
  }));
}

/**
 * The options that the person has picked in the card, or the changes that they have made to the outline. These are sent
 * even when the person answers in the composer instead.
 */
export function answersSoFar(request: PendingQuestions): QuestionAnswer[] {
  const { threadId, outlineOf: messageId } = request;
  const state = getThreadState(threadId);
  const outline = state && outlineIn(messageId)(state);
  return messageId && outline ? outlineAnswers(request, messageId, outline) : pickedAnswers(request);
}

/**
 * Submits the outline in its present state. It is the answer to the agent's question, or a new message if the proposing
 * turn has ended.
 */
export function useOutlineSubmission(
  { threadId, messageId, outline }: OfOutline,
  request: PendingQuestions | undefined,
) {
  const { underWay, failure, submit } = useSubmission<"submit">();
  function answer(asked: PendingQuestions): Promise<boolean> {
    const answers = outlineAnswers(asked, messageId, outline);
    return submit("submit", { type: "ask-user-question", requestId: asked.requestId, answers });
  }
  async function send(): Promise<boolean> {
    const { text, wish } = outlineDraftOf(messageId, outline);
    const content = [t.makeThis(), wish.trim()].filter(Boolean).join("\n");
    const isSent = await sendBesideDeck(threadId, { content, agentContent: `${content}\n\n${text}` });
    if (isSent) changeOutlineDraft(messageId, outline, { isSent });
    return isSent;
  }
  const submitOutline = () => leaveOutline(threadId, messageId, () => (request ? answer(request) : send()));
  return { isUnderWay: underWay !== undefined, failure, submitOutline };
}
