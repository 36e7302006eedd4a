import { closeHistory } from "prosemirror-history";
import type { ReactNode } from "react";
import type { QueueState } from "../../../shared/conversation/index.ts";
import { compact } from "../../../shared/index.ts";
import {
  AttachButton,
  attachPasted,
  DraftAttachments,
  restoreAttachments,
  takeAttachments,
  useHasAttachments,
  useUploadedAttachments,
} from "../attachments/index.ts";
import type { OutgoingMessage } from "../chat/index.ts";
import { FollowUpButton, FollowUpRecovery, type Said, sendFollowUp } from "../follow-ups/index.ts";
import { chooseModel, useActiveModel } from "../models/index.ts";
import { useThread } from "../threads/index.ts";
import styles from "./composer.module.css";
import { composerTextOf, contentOf } from "./editor/document.ts";
import { Editor } from "./editor/editor.tsx";
import { replaceRange, replaceSelection } from "./editor/edits.ts";
import { rememberInput, useSuggestionAfter } from "./input-history.ts";
import { useSuggestions } from "./menus/suggestions.tsx";
import { NEW_THREAD, setPendingChatInsert } from "./pending-insert.ts";
import { QueuePanel } from "./queue-panel.tsx";
import { t } from "./texts.ts";
import { AgentPicker } from "./toolbar/agent-picker.tsx";
import { ContextGauge, type Usage } from "./toolbar/context-usage.tsx";
import { ModelSwitcher } from "./toolbar/model-switcher.tsx";
import { SendButtons } from "./toolbar/send-buttons.tsx";
import { useAddressee } from "./use-addressee.ts";
import { useDraft } from "./use-draft.ts";

export type ComposerMessage = Pick<
  OutgoingMessage,
  "content" | "attachments" | "targetAgentId" | "model" | "accountRef"
>;

interface ComposerProps {
  /** Absent on the home screen. */
  readonly threadId?: string;
  readonly running?: boolean;
  readonly queue?: QueueState;
  readonly usage?: Usage;
  /** What else the message may be about. */
  readonly subject?: ReactNode;
  /** Whether it was sent. If not, text and attachments come back, and the caller has said why. */
  readonly onSend: (message: ComposerMessage) => Promise<boolean>;
  readonly onStop?: () => void;
}

function ThreadComposer({ threadId, running = false, queue, usage, subject, onSend, onStop }: ComposerProps) {
  const draftId = threadId ?? NEW_THREAD;
  const { viewRef, state, onChange } = useDraft(draftId);
  const suggestions = useSuggestions(viewRef, state, useThread(threadId)?.projectPath);
  const model = useActiveModel(threadId);

  const text = composerTextOf(state.doc.content);
  const addressee = useAddressee(threadId, text);
  const canSend = useHasAttachments(draftId) || text.trim() !== "";
  const uploaded = useUploadedAttachments(draftId);
  const isEmpty = state.doc.childCount === 0;
  const hint = running ? t.runningHint() : threadId ? t.threadHint() : t.homeHint();
  const isAtEnd = state.selection.from === state.doc.content.size && state.doc.lastChild?.isText;
  const ghost = useSuggestionAfter(isAtEnd && !suggestions.list ? text : "");
  const focusEditor = () => viewRef.current?.focus();

  function sendAway() {
    addressee.forgetChoice();
    focusEditor();
  }

  function putBack({ content, attachments }: Said) {
    setPendingChatInsert({ threadId: draftId, text: content });
    restoreAttachments(draftId, attachments);
  }

  async function handOver(deliver: (said: Said) => Promise<boolean>) {
    const view = viewRef.current;
    const attachments = view && takeAttachments(draftId);
    if (!view || !attachments) return;
    const content = addressee.withHandles(composerTextOf(view.state.doc.content).trim());
    if (!content && attachments.length === 0) return;
    view.dispatch(closeHistory(replaceRange(view.state, 0, view.state.doc.content.size, contentOf(""))));
    if (await deliver({ content, attachments }).catch(() => false)) rememberInput(content);
    else putBack({ content, attachments });
  }

  function send() {
    const account = { model: model?.name, accountRef: model?.accountRef };
    return handOver(async (said) => {
      const isSent = await onSend(compact({ ...said, ...account, targetAgentId: addressee.targetFor(said.content) }));
      if (isSent) addressee.forgetChoice();
      return isSent;
    });
  }

  function onKeyDown(event: KeyboardEvent): boolean {
    if (event.ctrlKey || event.metaKey || event.altKey || event.shiftKey) return false;
    if (suggestions.onKeyDown(event)) return true;
    const view = viewRef.current;
    if (event.key === "Enter") void send();
    else if (event.key === "Tab" && ghost) view?.dispatch(replaceSelection(view.state, ghost));
    else return false;
    return true;
  }

  return (
    <div className={styles.composer} data-home={threadId ? undefined : ""}>
      {threadId && <FollowUpRecovery threadId={threadId} onRestore={putBack} />}
      {threadId && queue && <QueuePanel threadId={threadId} state={queue} />}
      <div className={styles.card} onPasteCapture={(event) => attachPasted(draftId, event)}>
        {suggestions.list}
        <DraftAttachments draftId={draftId} />
        <Editor
          viewRef={viewRef}
          initialState={state}
          onChange={onChange}
          onKeyDown={onKeyDown}
          mentionPattern={addressee.mentionPattern}
          ghost={isEmpty ? hint : ghost}
          attributes={{
            "aria-label": t.message(),
            "aria-placeholder": hint,
            ...(isEmpty && { "data-empty": "" }),
            ...suggestions.attributes,
          }}
        />
        <div className={styles.toolbar}>
          <AttachButton draftId={draftId} />
          {addressee.agent && (
            <AgentPicker
              chosen={addressee.agent}
              onRemove={addressee.canSendAway ? sendAway : undefined}
              onChoose={(id) => {
                addressee.choose(id);
                focusEditor();
              }}
            />
          )}
          <ModelSwitcher
            agent={addressee.agent}
            chosen={model}
            onChoose={(chosen) => {
              chooseModel(threadId, chosen);
              focusEditor();
            }}
          />
          {subject}
          <span className={styles.gap} />
          <ContextGauge usage={usage} />
          {threadId && running && canSend && (
            <FollowUpButton
              threadId={threadId}
              draft={() => ({ text, attachments: uploaded, composing: viewRef.current?.composing })}
              onAdd={() => handOver((said) => sendFollowUp(threadId, said))}
            />
          )}
          <SendButtons running={running} canSend={canSend} onSend={send} onStop={onStop} />
        </div>
      </div>
    </div>
  );
}

/** Where a message is written. Each thread has a draft and an undo history of its own. */
export function Composer(props: ComposerProps) {
  return <ThreadComposer key={props.threadId} {...props} />;
}
