import type { ChatMessage } from "../../../shared/conversation/index.ts";
import { plainMessageText } from "../../rich-content/index.ts";
import { Spinner } from "../../ui-kit/index.ts";
import { useAgent } from "../agents/index.ts";
import { TurnFiles } from "../files/index.ts";
import { ModelBadge } from "../models/index.ts";
import { AlertBar, CopyButton } from "../notices/index.ts";
import { TimeStamp } from "../time-stamp.tsx";
import { ActivityCard } from "./activity/activity-card.tsx";
import { hasActivity, runStatusOf } from "./activity/summary.ts";
import { answerOf } from "./activity/timeline.ts";
import { AgentAvatar } from "./agent-avatar.tsx";
import styles from "./bubble.module.css";
import { DeleteButton } from "./delete-button.tsx";
import { FailureCard } from "./failure-card.tsx";
import { TextBlock } from "./text-block.tsx";
import { t } from "./texts.ts";

interface AssistantBubbleProps {
  readonly threadId: string;
  readonly message: ChatMessage;
  readonly isLast: boolean;
}

export function AssistantBubble({ threadId, message, isLast }: AssistantBubbleProps) {
  const { id, agentId, isStreaming = false, extra } = message;
  const name = useAgent(agentId)?.displayName ?? agentId ?? t.agent();
  const answer = answerOf(message);
  return (
    <article aria-label={t.replyOf({ name })} aria-busy={isStreaming} data-message-id={id} className={styles.assistant}>
      <AgentAvatar agentId={agentId} size={32} />
      <div className={styles.parts}>
        <div className={styles.name}>{name}</div>
        {hasActivity(message) && <ActivityCard message={message} answerFrom={answer.from} />}
        {answer.text && (
          <div className={styles.answer} data-testid="answer">
            <TextBlock messageId={id} content={answer.text} isStreaming={isStreaming} />
          </div>
        )}
        <TurnFiles threadId={threadId} message={message} />
        <Progress message={message} />
        {extra?.notices?.map(({ variant, content }) => (
          <AlertBar key={content} mode={variant}>
            {content}
          </AlertBar>
        ))}
        {extra?.errorFallback && <FailureCard threadId={threadId} error={extra.errorFallback} canRetry={isLast} />}
        <div className={styles.toolbar} data-shown={isLast}>
          {!isStreaming && <ReplyTools threadId={threadId} message={message} text={answer.text} />}
        </div>
      </div>
    </article>
  );
}

/** Says where a reply stands, when no card of activity does. */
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
  return (
    <p role="status" className={styles.progress} data-testid="intent-recognition-placeholder">
      {run === "streaming" && <Spinner decorative size={14} />}
      {run === "streaming" ? t.recognizing() : t.noAnswer()}
    </p>
  );
}

function ReplyTools({ threadId, message, text }: Omit<AssistantBubbleProps, "isLast"> & { readonly text: string }) {
  const model = message.metadata?.model;
  return (
    <>
      {text.trim() && <CopyButton text={() => plainMessageText(text)} />}
      {message.extra?.stream && <DeleteButton threadId={threadId} messageId={message.id} />}
      {model && <ModelBadge modelId={model} />}
      <TimeStamp time={message.timestamp} />
    </>
  );
}
