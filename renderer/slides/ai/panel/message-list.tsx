import { memo, useLayoutEffect, useRef } from "react";
import { InertMarkdown } from "../../../rich-content/portable.ts";
import { Button, EmptyState, Icon, Spinner } from "../../../ui-kit/index.ts";
import { reportFailure } from "../../editor/index.ts";
import { takeBack } from "../run/checkpoints.ts";
import { runRequests } from "../run/runner.ts";
import { openSettings } from "../settings/settings-dialog.tsx";
import { type ShownMessage, useAi } from "../store.ts";
import { FileChip } from "./file-chip.tsx";
import styles from "./panel.module.css";
import { t } from "./texts.ts";

/** How close to its end the list has to be to follow new messages. Whoever has scrolled further up is reading. */
const FOLLOW_WITHIN_PX = 48;

export function MessageList() {
  const messages = useAi((state) => state.messages);
  const busy = useAi((state) => state.busy);
  const list = useRef<HTMLDivElement>(null);
  const seen = useRef({ count: 0, atEnd: true });
  useLayoutEffect(() => {
    if (seen.current.atEnd || messages.length > seen.current.count)
      list.current?.scrollTo(0, list.current.scrollHeight);
    seen.current.count = messages.length;
  }, [messages]);
  const isEmpty = messages.length === 0;
  // When the composer or the queue grows, the list shrinks, and its last lines would be out of sight.
  useLayoutEffect(() => {
    const element = list.current;
    if (isEmpty || !element) return;
    const observer = new ResizeObserver(() => seen.current.atEnd && element.scrollTo(0, element.scrollHeight));
    observer.observe(element);
    return () => observer.disconnect();
  }, [isEmpty]);
  if (isEmpty) return <Welcome />;
  return (
    <div
      ref={list}
      role="log"
      aria-label={t.chat()}
      aria-busy={busy}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also by keyboard
      tabIndex={0}
      className={styles.messages}
      onScroll={({ currentTarget: { scrollHeight, scrollTop, clientHeight } }) => {
        seen.current.atEnd = scrollHeight - scrollTop - clientHeight < FOLLOW_WITHIN_PX;
      }}
    >
      {messages.map((message, index) =>
        message.role === "user" ? (
          <Asked key={message.messageId} message={message} />
        ) : (
          <Answer key={message.messageId} message={message} busy={busy} isLast={index === messages.length - 1} />
        ),
      )}
    </div>
  );
}

/** Puts an idea into the draft. Ideas are about the whole slide or deck, so they aren't limited to the selection. */
function draftIdea(draft: string): void {
  useAi.setState({ draft, limit: undefined });
}

/** The assistant's picture. The address is relative, since the page is loaded from a file. */
const ASSISTANT_FACE = "./avatars/ombrelvarn.png";

function Welcome() {
  const ideas = [t.ideaPolish(), t.ideaLayout(), t.ideaSummary()].map((idea) => (
    <button key={idea} type="button" className={styles.idea} onClick={() => draftIdea(idea)}>
      {idea}
    </button>
  ));
  return (
    <div className={styles.welcome}>
      <EmptyState
        image={ASSISTANT_FACE}
        imageClassName={styles.face}
        title={t.welcome()}
        description={t.welcomeNote()}
        className={styles.greeting}
      />
      {ideas}
    </div>
  );
}

const Asked = memo(({ message: { text, attachments = [] } }: { readonly message: ShownMessage }) => (
  <div className={styles.asked}>
    <div className={styles.bubble}>{text}</div>
    {attachments.map(({ name }, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: names repeat, and the list never changes
      <FileChip key={index} name={name} />
    ))}
  </div>
));

interface AnswerProps {
  readonly message: ShownMessage;
  readonly busy: boolean;
  readonly isLast: boolean;
}

const Answer = memo(({ message, busy, isLast }: AnswerProps) => {
  const { text, tools = [], streaming, activity, isWaiting, notice, error } = message;
  const { needsSettings, retry, checkpoint, takenBack } = message;
  return (
    <div className={styles.answer}>
      {tools.length > 0 && (
        <ul className={styles.tools}>
          {tools.map(({ summary, isError }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: lines are only ever appended
            <li key={index} className={styles.line} data-failed={isError}>
              <Icon name={isError ? "warning" : "check"} size={14} />
              {isError ? `${summary} · ${t.toolFailed()}` : summary}
            </li>
          ))}
        </ul>
      )}
      {text && <InertMarkdown text={text} isStreaming={streaming} />}
      {streaming && (
        <div className={styles.line}>
          <Spinner size={14} decorative />
          {activity ?? (isWaiting ? t.modelBusy() : t.thinking())}
        </div>
      )}
      {notice && <div className={styles.line}>{notice}</div>}
      {error && (
        <div role="alert" className={styles.failure}>
          {error}
        </div>
      )}
      <div className={styles.actions}>
        {isLast && needsSettings && <Button onClick={openSettings}>{t.openSettings()}</Button>}
        {isLast && retry && (
          <Button icon="refresh" onClick={() => runRequests([retry])}>
            {error ? t.retry() : t.retryUnlimited()}
          </Button>
        )}
        {checkpoint && (
          <Button icon="undo" disabled={busy} onClick={() => takeBack(message).catch(reportFailure)}>
            {t.takeBack()}
          </Button>
        )}
        {takenBack && <span className={styles.line}>{t.takenBack()}</span>}
      </div>
    </div>
  );
});
