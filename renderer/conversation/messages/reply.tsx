import type { ComponentProps, ReactNode } from "react";
import { type ChatMessage, canGoOn } from "../../../shared/conversation/index.ts";
import { Spinner } from "../../ui-kit/index.ts";
import { AgentAvatar } from "../agents/index.ts";
import { ActivityCard } from "./activity/activity-card.tsx";
import { hasActivity, runStatusOf } from "./activity/summary.ts";
import { type Answer, answerOf } from "./activity/timeline.ts";
import styles from "./bubble.module.css";
import { TextBlock } from "./text-block.tsx";
import { t } from "./texts.ts";
import { WaitingTime } from "./waiting-time.tsx";

interface ReplyProps {
  readonly speaker: ComponentProps<typeof AgentAvatar>["agent"];
  readonly message: ChatMessage;
  /** Is shown beside the speaker's name. */
  readonly subject?: ReactNode;
  /** Is shown between the agent's activity and its answer. */
  readonly work?: ReactNode;
  /** Returns the buttons for the answer with this text. They appear when the reply has ended. */
  readonly tools: (text: string) => ReactNode;
  /** Shows the buttons all the time, and not only when the pointer is near. */
  readonly showsTools?: boolean;
  readonly children?: ReactNode;
}

/** The bubble for everything that agents write: the speaker, their activity and their answer. */
export function Reply({ speaker, message, subject, work, tools, showsTools = false, children }: ReplyProps) {
  const { id, isStreaming = false } = message;
  const name = speaker.displayName;
  const answer: Answer = answerOf(message);
  return (
    <article aria-label={t.replyOf({ name })} aria-busy={isStreaming} data-message-id={id} className={styles.assistant}>
      <AgentAvatar agent={speaker} size={32} />
      <div className={styles.parts}>
        <div className={styles.name}>
          <span>{name}</span>
          {subject}
        </div>
        {hasActivity(message) && <ActivityCard message={message} answerFrom={answer.from} />}
        {work}
        {answer.text && (
          <div className={styles.answer} data-testid="answer">
            <TextBlock messageId={id} content={answer.text} isStreaming={isStreaming} />
          </div>
        )}
        <Progress message={message} />
        {children}
        <div className={styles.toolbar} data-shown={showsTools}>
          {!isStreaming && tools(answer.text)}
        </div>
      </div>
    </article>
  );
}

export function isEmptyReply(message: ChatMessage): boolean {
  return !message.content && !hasActivity(message) && runStatusOf(message) === "done";
}

/** Whether a reply broke off after it had begun, so that its agent can continue it. */
export function isCutShort(message: ChatMessage): boolean {
  const { content, toolEvents = [], extra } = message;
  return canGoOn(message) || (extra?.errorFallback !== undefined && (content !== "" || toolEvents.length > 0));
}

/** Shows the state of a reply that has no activity card to show it. */
function Progress({ message }: { readonly message: ChatMessage }) {
  if (hasActivity(message)) return null;
  const run = runStatusOf(message);
  if (run === "interrupted") {
    return (
      <p className={styles.progress}>
        <span className={styles.dot} />
        {t.conversationStopped()}
      </p>
    );
  }
  if (message.content || run === "failed") return null;
  const pending = message.metadata?.wasBusy ? t.modelBusy() : t.recognizing();
  return (
    <p role="status" className={styles.progress} data-testid="intent-recognition-placeholder">
      {run === "streaming" && <Spinner decorative size={14} />}
      {run === "streaming" ? pending : t.noAnswer()}
      {run === "streaming" && <WaitingTime since={message.timestamp} />}
    </p>
  );
}
