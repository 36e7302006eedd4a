/** The last question can be asked anew in other words. It then goes with its answer, unless its person wants to keep it. */
import { create } from "zustand";
import { attachmentsOf, type ChatMessage, opensExchange } from "../../../shared/conversation/index.ts";
import { restoreAttachments } from "../attachments/index.ts";
import { getThreadState, isRunning, type OutgoingMessage, setPendingChatInsert } from "../chat/index.ts";
import { AboutChip } from "../screen-kit/index.ts";
import { saidIn } from "./still-message.tsx";
import { t } from "./texts.ts";

/** By thread: the id of the question that stands in the composer again. */
const useReworded = create<Readonly<Record<string, string | undefined>>>(() => ({}));

export function editAgain(threadId: string, message: ChatMessage): void {
  setPendingChatInsert({ threadId, text: saidIn(message) });
  restoreAttachments(threadId, attachmentsOf(message));
  const state = getThreadState(threadId);
  const isLast = state?.messages.findLast(opensExchange)?.id === message.id;
  // What came later builds on an earlier answer, and an agent at work on its own.
  if (isLast && !isRunning(state)) useReworded.setState({ [threadId]: message.id });
}

export function keepQuestion(threadId: string): void {
  useReworded.setState({ [threadId]: undefined });
}

export function RewordedQuestion({ threadId }: { readonly threadId: string }) {
  const isReworded = useReworded((all) => all[threadId] !== undefined);
  if (!isReworded) return null;
  return (
    <AboutChip icon="edit" removeLabel={t.keepQuestion()} onRemove={() => keepQuestion(threadId)}>
      {t.rewording()}
    </AboutChip>
  );
}

/** Sends what the composer holds, as the new wording if it is one. */
export async function sendReworded(
  threadId: string,
  message: OutgoingMessage,
  send: (message: OutgoingMessage) => Promise<boolean>,
): Promise<boolean> {
  const rewords = useReworded.getState()[threadId];
  const isSent = await send(rewords ? { ...message, rewords } : message);
  // If not, the words come back into the composer, and are the same question's again.
  useReworded.setState({ [threadId]: isSent ? undefined : rewords });
  return isSent;
}
