/**
 * Lets the person edit a question and ask it again. The new question replaces the last one and its answer, unless the
 * person wants to keep these.
 */
import { create } from "zustand";
import { attachmentsOf, type ChatMessage, displayBlocksOf, opensExchange } from "../../../shared/conversation/index.ts";
import { compact } from "../../../shared/index.ts";
import { restoreAttachments, takeAttachments } from "../attachments/index.ts";
import {
  getThreadState,
  isRunning,
  type OutgoingMessage,
  setPendingChatInsert,
  unstoredPartsOf,
} from "../chat/index.ts";
import { chooseForSlides, restoreDraft, stashDraft } from "../composer/index.ts";
import { AboutChip } from "../screen-kit/index.ts";
import { shownTextOf } from "./still-message.tsx";
import { t } from "./texts.ts";

interface Reworded {
  readonly question: ChatMessage;
  /** Whether the old question is replaced. An earlier question stays, because later messages build on its answer. */
  readonly isReplaced: boolean;
  /** The person has read that the old question stays. */
  readonly isUnderstood?: boolean;
  /** The new wording is being sent. The composer is empty for that reason, and not because the person has given up. */
  readonly isLeaving?: boolean;
}

/** The questions that are being reworded, by thread. */
const useReworded = create<Readonly<Record<string, Reworded | undefined>>>(() => ({}));

/**
 * Whether a question can be reworded: the agent must have been sent the text that the person sees, if only as a part of
 * more. Forms and fact checks show only a caption, and editing that would ask for nothing.
 */
export function canReword(message: ChatMessage): boolean {
  const { agentContent } = message.extra ?? {};
  if (unstoredPartsOf(message)?.pptxTranslation) return false;
  return agentContent === undefined || (shownTextOf(message) !== "" && agentContent.includes(shownTextOf(message)));
}

export function editAgain(threadId: string, question: ChatMessage): void {
  // Attachments from the composer are in the thread already, if they came from the question that was edited before.
  const attachments = takeAttachments(threadId);
  if (!attachments) return;
  if (!useReworded.getState()[threadId]) stashDraft(threadId, attachments);
  setPendingChatInsert({ threadId, text: shownTextOf(question), replaceAll: true });
  restoreAttachments(threadId, attachmentsOf(question));
  const slides = unstoredPartsOf(question)?.slides;
  if (slides) chooseForSlides(threadId, slides);
  const state = getThreadState(threadId);
  const isLast = state?.messages.findLast(opensExchange)?.id === question.id;
  useReworded.setState({ [threadId]: { question, isReplaced: isLast && !isRunning(state) } });
}

/** Ends the rewording without sending, and restores the earlier draft. */
export function stopRewording(threadId: string): void {
  const reworded = useReworded.getState()[threadId];
  if (!reworded || reworded.isLeaving) return;
  useReworded.setState({ [threadId]: undefined });
  restoreDraft(threadId);
}

export function RewordedQuestion({ threadId }: { readonly threadId: string }) {
  const reworded = useReworded((all) => all[threadId]);
  if (!reworded || reworded.isUnderstood) return null;
  const { isReplaced } = reworded;
  return (
    <AboutChip
      icon="edit"
      removeLabel={isReplaced ? t.keepQuestion() : t.understood()}
      onRemove={() =>
        useReworded.setState({ [threadId]: { ...reworded, isReplaced: false, isUnderstood: !isReplaced } })
      }
    >
      {isReplaced ? t.rewording() : t.askingBesides()}
    </AboutChip>
  );
}

/**
 * Puts the new words in the place of the old ones, so that what the program had added for the agent is kept, such as
 * the shapes that the question is about.
 */
function withNewWords(message: OutgoingMessage, question: ChatMessage): OutgoingMessage {
  const { agentContent } = question.extra ?? {};
  if (agentContent === undefined) return message;
  const { pptxSurface, toolVisibilityProfile } = unstoredPartsOf(question) ?? {};
  const told = agentContent.replace(shownTextOf(question), () => message.content);
  // Of the blocks that were shown with the question, only pictures of its subject still fit the new words.
  const displayContentBlocks = displayBlocksOf(question).filter(({ type }) => type === "image");
  return compact({ ...message, pptxSurface, toolVisibilityProfile, displayContentBlocks, agentContent: told });
}

/** Sends the composer's message. If a question is being reworded, the message is its new wording. */
export async function sendReworded(
  threadId: string,
  message: OutgoingMessage,
  send: (message: OutgoingMessage) => Promise<boolean>,
): Promise<boolean> {
  const reworded = useReworded.getState()[threadId];
  if (!reworded) return send(message);
  useReworded.setState({ [threadId]: { ...reworded, isLeaving: true } });
  const said = withNewWords(message, reworded.question);
  const isSent = await send(reworded.isReplaced ? { ...said, rewords: reworded.question.id } : said);
  // If sending has failed, the text returns to the composer, and still belongs to the same question.
  useReworded.setState({ [threadId]: isSent ? undefined : reworded });
  if (isSent) restoreDraft(threadId);
  return isSent;
}
