import { useLayoutEffect } from "react";
import type { Thread } from "../../../shared/conversation/index.ts";
import { Button, EmptyState, Icon, Spinner } from "../../ui-kit/index.ts";
import { navigateTo, PATHS } from "../base/index.ts";
import { catchUp, followThread, isRunning, stopTurn, useThreadState } from "../chat/index.ts";
import { Composer, contextUsageOf } from "../composer/index.ts";
import { InteractionCards, reportAskUserInteraction, useOpenQuestion } from "../interactions/index.ts";
import { MessageList, RewordedQuestion, sendReworded, stopRewording } from "../messages/index.ts";
import { answersSoFar, OutlineQuestion } from "../outline/index.ts";
import { useIsSharing } from "../picked-messages/index.ts";
import { ShareBar } from "../shares/index.ts";
import { DeckSelector, PickedSelection, sendAboutSelection, TranslateMenu } from "../slides/index.ts";
import { VoiceBar } from "../speech/index.ts";
import { TeamWork } from "../teams/index.ts";
import { restoreThread, useThread } from "../threads/index.ts";
import styles from "./screens.module.css";
import { t } from "./texts.ts";
import { ThreadHeader } from "./thread-header.tsx";
import { ThreadRichContent } from "./thread-rich-content.tsx";
import { ThreadWorkspace } from "./thread-workspace.tsx";

interface OfThread {
  readonly threadId: string;
}

interface ThreadScreenProps extends OfThread {
  /** The thread is shown beside the open one, without a panel of its own. */
  readonly isAside: boolean;
  /** Closes the thread's pane. Undefined if it is the only one. */
  readonly onClose: (() => void) | undefined;
}

export function ThreadScreen({ threadId, isAside, onClose }: ThreadScreenProps) {
  useLayoutEffect(() => followThread(threadId), [threadId]);
  const thread = useThread(threadId);
  const isMissing = useThreadState(threadId, ({ historyStatus }) => historyStatus === "missing");
  if (isMissing) {
    const action = <Button onClick={() => navigateTo(PATHS.home)}>{t.newThread()}</Button>;
    return <EmptyState icon="chat" title={t.missing()} action={action} className={styles.instead} />;
  }
  return (
    <ThreadRichContent threadId={threadId}>
      <div className={styles.thread}>
        <ThreadWorkspace threadId={threadId} isAside={isAside}>
          {(tools) => (
            <div className={styles.conversation} data-attachment-host="">
              <ThreadHeader thread={thread} tools={tools} onClose={onClose} />
              <History threadId={threadId} />
              <Bottom threadId={threadId} thread={thread} />
            </div>
          )}
        </ThreadWorkspace>
      </div>
    </ThreadRichContent>
  );
}

function History({ threadId }: OfThread) {
  const status = useThreadState(threadId, ({ historyStatus }) => historyStatus);
  const isEmpty = useThreadState(threadId, ({ messages, outgoing }) => messages.length + outgoing.length === 0);
  if (status === "loading") {
    return (
      <div className={styles.loading}>
        <Spinner size={20} />
      </div>
    );
  }
  if (status === "failed") {
    const action = <Button onClick={() => catchUp(threadId)}>{t.retry()}</Button>;
    return <EmptyState icon="warning" title={t.loadFailed()} action={action} className={styles.instead} />;
  }
  if (!isEmpty) return <MessageList threadId={threadId} TeamWork={TeamWork} />;
  return (
    <EmptyState icon="chat" title={t.emptyThread()} description={t.emptyThreadHint()} className={styles.instead} />
  );
}

interface BottomProps extends OfThread {
  readonly thread: Thread | undefined;
}

/** The place for the person's answer, which they give in a card or in their own words. */
function Bottom({ threadId, thread }: BottomProps) {
  const question = useOpenQuestion(threadId);
  const touch = () => void (question && reportAskUserInteraction(question.requestId));
  return (
    <div
      className={styles.bottom}
      data-input-region=""
      onPointerDownCapture={touch}
      onKeyDownCapture={touch}
      onInputCapture={touch}
    >
      <InteractionCards threadId={threadId} OutlineQuestion={OutlineQuestion} />
      <VoiceBar threadId={threadId} />
      <Writing threadId={threadId} thread={thread} />
    </div>
  );
}

/** The composer, or what takes its place, for instance while messages are being picked. */
function Writing({ threadId, thread }: BottomProps) {
  if (useIsSharing(threadId)) return <ShareBar threadId={threadId} />;
  return thread?.deletedAt === undefined ? <ThreadComposer threadId={threadId} /> : <InTrash thread={thread} />;
}

function ThreadComposer({ threadId }: OfThread) {
  const queue = useThreadState(threadId, (state) => state.queue);
  const running = useThreadState(threadId, isRunning);
  const usage = useThreadState(threadId, ({ messages }) => contextUsageOf(messages));
  const question = useOpenQuestion(threadId);
  return (
    <Composer
      threadId={threadId}
      running={running}
      askerId={question?.agentId}
      queue={queue}
      usage={usage}
      subject={
        <>
          <DeckSelector threadId={threadId} />
          <TranslateMenu threadId={threadId} />
        </>
      }
      about={
        <>
          <RewordedQuestion threadId={threadId} />
          <PickedSelection threadId={threadId} />
        </>
      }
      onSend={(message) =>
        sendReworded(threadId, { ...message, answers: question && answersSoFar(question) }, (said) =>
          sendAboutSelection(threadId, said),
        )
      }
      onStop={() => stopTurn(threadId)}
      onEmptied={() => stopRewording(threadId)}
    />
  );
}

function InTrash({ thread }: { readonly thread: Thread }) {
  return (
    <div className={styles.card}>
      <Icon name="delete" size={20} />
      <div>{t.inTrash()}</div>
      <Button variant="primary" onClick={() => restoreThread(thread.id)}>
        {t.restore()}
      </Button>
    </div>
  );
}
