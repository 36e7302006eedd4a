/** Sends what is in the composer as a message. If that fails, text and attachments return. */
import { closeHistory } from "prosemirror-history";
import type { EditorView } from "prosemirror-view";
import type { RefObject } from "react";
import { compact } from "../../../shared/index.ts";
import { restoreAttachments, takeAttachments } from "../attachments/index.ts";
import { openThreadId } from "../base/index.ts";
import { NEW_THREAD, type OutgoingMessage, setPendingChatInsert } from "../chat/index.ts";
import type { Said } from "../follow-ups/index.ts";
import { addFirstModel, hasNoModel } from "../models/index.ts";
import { stopDictation } from "../speech/index.ts";
import { withSkillTokens } from "./chip-vocabulary.ts";
import { composerTextOf, contentOf } from "./editor/document.ts";
import { replaceRange } from "./editor/edits.ts";
import { rememberInput } from "./input-history.ts";
import { chooseForCreation, takeCreationChoice, withCreationChoice } from "./quick-actions/creation-choice.ts";
import { chooseForSlides, type SlidesChoice } from "./quick-actions/slides-choice.ts";
import type { useAddressee } from "./use-addressee.ts";

export type ComposerMessage = Pick<
  OutgoingMessage,
  "content" | "attachments" | "targetAgentId" | "model" | "accountRef" | "slides"
>;

interface Sending {
  readonly draftId: string;
  readonly viewRef: RefObject<EditorView | null>;
  readonly addressee: ReturnType<typeof useAddressee>;
  readonly account: Pick<ComposerMessage, "model" | "accountRef">;
  readonly slides: SlidesChoice | undefined;
  /** True while the text is being reworded, which prevents sending. */
  readonly isBlocked: boolean;
  readonly hasSomething: boolean;
  readonly onSend: (message: ComposerMessage) => Promise<boolean>;
}

export function useSending({ draftId, viewRef, addressee, account, slides, isBlocked, hasSomething, onSend }: Sending) {
  function putBack({ content, attachments }: Said) {
    setPendingChatInsert({ threadId: draftId, text: content, isReturned: true });
    restoreAttachments(draftId, attachments);
  }

  /** Empties the composer and hands its contents to `deliver`. If that fails, they return. */
  async function handOver(deliver: (said: Said) => Promise<boolean>) {
    const view = viewRef.current;
    const attachments = view && !isBlocked && takeAttachments(draftId);
    if (!view || !attachments) return;
    const content = withSkillTokens(addressee.withHandles(composerTextOf(view.state.doc.content).trim()));
    if (!content && attachments.length === 0) return;
    stopDictation(draftId);
    view.dispatch(closeHistory(replaceRange(view.state, 0, view.state.doc.content.size, contentOf(""))));
    if (!(await deliver({ content, attachments }).catch(() => false))) return putBack({ content, attachments });
    // The home screen has created and opened the thread meanwhile.
    const threadId = draftId === NEW_THREAD ? openThreadId() : draftId;
    if (threadId) rememberInput(content, threadId);
  }

  async function send() {
    // The draft stays in the composer while the person adds a model, and is sent after that.
    if (hasSomething && !isBlocked && hasNoModel() && !(await addFirstModel())) return;
    await handOver(async (said) => {
      const targetAgentId = addressee.targetFor(said.content);
      const creation = takeCreationChoice(draftId);
      const content = withCreationChoice(said.content, creation);
      const isSent = await onSend(compact({ ...said, content, ...account, targetAgentId, slides }));
      if (isSent) addressee.forgetChoice();
      else {
        // These choices were sent with the text, and so return with it.
        chooseForCreation(draftId, creation);
        if (slides) chooseForSlides(draftId, slides);
      }
      return isSent;
    });
  }

  return { send, handOver, putBack };
}
