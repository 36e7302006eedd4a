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
  /** Of the reply that proposes it. */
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

/** What the person has picked in the card or changed in the outline. It goes with an answer that they write instead. */
export function answersSoFar(request: PendingQuestions): QuestionAnswer[] {
  const { threadId, outlineOf: messageId } = request;
  const state = getThreadState(threadId);
  const outline = state && outlineIn(messageId)(state);
  return messageId && outline ? outlineAnswers(request, messageId, outline) : pickedAnswers(request);
}

/** Sends the outline as it stands: as the answer, or as a message where the turn that asked has ended. */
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
