import type { Transaction } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import { type ReactNode, useEffect, useState } from "react";
import { type QueueState, quickActionIn, quickActionToken } from "../../../shared/conversation/index.ts";
import { compact } from "../../../shared/index.ts";
import { attachPasted, DraftAttachments, useHasAttachments, useUploadedAttachments } from "../attachments/index.ts";
import { NEW_THREAD } from "../chat/index.ts";
import { skillCatalogue } from "../extensions/index.ts";
import { FollowUpButton, FollowUpRecovery, sendFollowUp } from "../follow-ups/index.ts";
import { addFirstModel, chooseModel, useActiveModel } from "../models/index.ts";
import { DictationButton } from "../speech/index.ts";
import { useThread } from "../threads/index.ts";
import styles from "./composer.module.css";
import { ConnectorMenu } from "./connectors/connector-menu.tsx";
import { useMissingConnectors } from "./connectors/missing.ts";
import { composerTextOf } from "./editor/document.ts";
import { Editor } from "./editor/editor.tsx";
import { replaceSelection } from "./editor/edits.ts";
import { selectFirstBlank } from "./editor/node-views.ts";
import { useSuggestionAfter } from "./input-history.ts";
import { useSuggestions } from "./menus/suggestions.tsx";
import { endPolishing } from "./polish/draft.ts";
import { PolishButton } from "./polish/polish-button.tsx";
import { usePolish } from "./polish/use-polish.ts";
import { QueuePanel } from "./queue-panel.tsx";
import { ActionChips } from "./quick-actions/action-chips.tsx";
import { chooseForCreation } from "./quick-actions/creation-choice.ts";
import { chooseForSlides, useSlidesChoice } from "./quick-actions/slides-choice.ts";
import { chooseQuickAction, insertPrompt } from "./quick-actions/token.ts";
import { t } from "./texts.ts";
import { AddMenu } from "./toolbar/add-menu.tsx";
import { AgentPicker } from "./toolbar/agent-picker.tsx";
import { useToolbarCompaction } from "./toolbar/compaction.ts";
import { ContextGauge, type Usage } from "./toolbar/context-usage.tsx";
import { ModelSwitcher } from "./toolbar/model-switcher.tsx";
import { SendButtons } from "./toolbar/send-buttons.tsx";
import { useAddressee } from "./use-addressee.ts";
import { useDraft } from "./use-draft.ts";
import { useLoadedLater, useOpenedLater } from "./use-opened-later.ts";
import { type ComposerMessage, useSending } from "./use-sending.ts";
import { OwnFolder } from "./workspace/own-folder.tsx";
import { WorkspaceMenu } from "./workspace/workspace-menu.tsx";

interface ComposerProps {
  /** Absent on the home screen, where the thread doesn't exist yet. */
  readonly threadId?: string;
  readonly running?: boolean;
  /** The agent that waits for an answer, if any. A message to this agent is taken as the answer. */
  readonly askerId?: string;
  readonly queue?: QueueState;
  readonly usage?: Usage;
  /** A control in the toolbar that shows what else the message may be about. */
  readonly subject?: ReactNode;
  /** A removable note above the text that says what the message is about. */
  readonly about?: ReactNode;
  /** Returns whether the message was sent. If not, `onSend` has said why, and the text and the attachments return. */
  readonly onSend: (message: ComposerMessage) => Promise<boolean>;
  readonly onStop?: () => void;
  /** Is called when the composer has become empty, because the message was sent or the person has deleted it. */
  readonly onEmptied?: () => void;
}

function ThreadComposer(props: ComposerProps) {
  const { threadId, running = false, askerId, queue, usage, subject, about, onSend, onStop, onEmptied } = props;
  const draftId = threadId ?? NEW_THREAD;
  const { viewRef, state, onChange } = useDraft(draftId);
  const thread = useThread(threadId);
  const suggestions = useSuggestions(viewRef, state, thread?.projectPath);
  const model = useActiveModel(threadId);

  const text = composerTextOf(state.doc.content);
  const addressee = useAddressee(threadId, text);
  const isAnswer = askerId !== undefined && addressee.agent?.id === askerId;
  const isQueueing = running && !isAnswer;
  const hasSomething = useHasAttachments(draftId) || text.trim() !== "";
  const uploaded = useUploadedAttachments(draftId);
  const isEmpty = state.doc.childCount === 0;
  const hint = isAnswer ? t.answerHint() : running ? t.runningHint() : threadId ? t.threadHint() : t.homeHint();
  const isAtEnd = state.selection.from === state.doc.content.size && state.doc.lastChild?.isText;
  const ghost = useSuggestionAfter(isAtEnd && !suggestions.list ? text : "");
  const focusEditor = () => viewRef.current?.focus();
  const account = { model: model?.name, accountRef: model?.accountRef };
  const polish = usePolish(
    viewRef,
    text,
    addressee.mentionTexts,
    compact({ agentId: addressee.agent?.id, ...account }),
  );
  const canSend = hasSomething && !polish.isRunning;
  const action = quickActionIn(text);
  const slides = useSlidesChoice(draftId, text, thread?.slideStyle);
  const hasOptions = action !== undefined || slides !== undefined;
  const isActionAlone = action !== undefined && text.trim() === quickActionToken(action);
  const names = [addressee.agent?.displayName, model?.name, thread?.projectPath].join("\n");
  const { toolbarRef, state: toolbarState } = useToolbarCompaction(names);
  const later = useOpenedLater();
  const missing = useMissingConnectors(addressee.agent);
  const [doesWithout, setDoesWithout] = useState<string>();
  const asksForConnectors = missing.length > 0 && addressee.agent?.id !== doesWithout;
  useLoadedLater();
  useEffect(skillCatalogue.follow, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when it happens
  useEffect(() => void (hasSomething || onEmptied?.()), [hasSomething]);

  function edit(change: (view: EditorView) => Transaction) {
    const view = viewRef.current;
    if (view) {
      endPolishing(view);
      view.dispatch(change(view));
    }
    focusEditor();
  }

  function sendAway() {
    addressee.forgetChoice();
    focusEditor();
  }

  const { send, handOver, putBack } = useSending({
    draftId,
    viewRef,
    addressee,
    account,
    slides,
    isBlocked: polish.isRunning,
    hasSomething,
    onSend,
  });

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
    <div className={styles.composer} data-home={threadId ? undefined : ""} data-options={hasOptions ? "" : undefined}>
      {threadId && <FollowUpRecovery threadId={threadId} onRestore={putBack} />}
      {threadId && queue && <QueuePanel threadId={threadId} state={queue} />}
      <div className={styles.card} onPasteCapture={(event) => attachPasted(draftId, event)}>
        {suggestions.list}
        <DraftAttachments draftId={draftId} />
        {about}
        <Editor
          viewRef={viewRef}
          initialState={state}
          onChange={onChange}
          onKeyDown={onKeyDown}
          isReadOnly={polish.isRunning}
          mentionPattern={addressee.mentionPattern}
          ghost={isEmpty ? hint : polish.isRunning ? ` ${t.polishing()}` : isActionAlone ? t.actionHint() : ghost}
          attributes={{
            "aria-label": t.message(),
            "aria-placeholder": hint,
            ...(isEmpty && { "data-empty": "" }),
            ...suggestions.attributes,
          }}
        />
        {later && hasOptions && (
          <later.OptionsRow
            draftId={draftId}
            action={action}
            slides={slides}
            onSlidesChange={(change) => {
              chooseForSlides(draftId, { ...slides, ...change });
              focusEditor();
            }}
            onCreationChange={(change) => {
              chooseForCreation(draftId, change);
              focusEditor();
            }}
            onPrompt={({ prompt }) => {
              edit((view) => insertPrompt(view.state, prompt));
              selectFirstBlank(viewRef.current?.dom);
            }}
          />
        )}
        <div ref={toolbarRef} className={styles.toolbar} data-state={toolbarState}>
          <AddMenu draftId={draftId} viewRef={viewRef} choosesFolder={!threadId} />
          <ConnectorMenu />
          {!threadId && <WorkspaceMenu />}
          {thread?.isOwnFolder && <OwnFolder thread={thread} />}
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
            onAdd={() => {
              // When the form closes, it returns the focus to where it was. That must be the editor, since the button
              // is gone by then.
              focusEditor();
              void addFirstModel();
            }}
          />
          {subject}
          <span className={styles.gap} />
          <DictationButton draftId={draftId} onText={(heard) => edit((view) => replaceSelection(view.state, heard))} />
          {(text.trim() || polish.isRunning) && <PolishButton polish={polish} />}
          <ContextGauge usage={usage} />
          {threadId && isQueueing && canSend && (
            <FollowUpButton
              threadId={threadId}
              draft={() => ({ text, attachments: uploaded, composing: viewRef.current?.composing })}
              onAdd={() => handOver((said) => sendFollowUp(threadId, said))}
            />
          )}
          <SendButtons running={running} isQueueing={isQueueing} canSend={canSend} onSend={send} onStop={onStop} />
        </div>
      </div>
      {later && addressee.agent && asksForConnectors && (
        <later.ConnectorPrompt
          agent={addressee.agent}
          missing={missing}
          onDismiss={() => {
            setDoesWithout(addressee.agent?.id);
            focusEditor();
          }}
        />
      )}
      {!threadId && !asksForConnectors && (
        <ActionChips chosen={action} onChoose={(one) => edit((view) => chooseQuickAction(view.state, one))} />
      )}
    </div>
  );
}

/** The box in which people write messages. Each thread has its own draft and undo history. */
export function Composer(props: ComposerProps) {
  return <ThreadComposer key={props.threadId} {...props} />;
}
