import { memo } from "react";
import type { ChatMessage } from "../../../shared/conversation/index.ts";
import { ErrorBoundary, Icon } from "../../ui-kit/index.ts";
import { CoWritingFile } from "../files/index.ts";
import { AssistantBubble, type TeamWorkView } from "./assistant-bubble.tsx";
import styles from "./bubble.module.css";
import { GoOnButton } from "./go-on.tsx";
import { t } from "./texts.ts";
import { UserBubble } from "./user-bubble.tsx";

interface MessageBubbleProps {
  readonly threadId: string;
  readonly message: ChatMessage;
  readonly isLast: boolean;
  readonly TeamWork: TeamWorkView;
}

/**
 * Draws a message again only when it has changed, however fast another one streams. If drawing it fails, the other
 * messages stay.
 */
export const MessageBubble = memo(function MessageBubble(props: MessageBubbleProps) {
  const { message } = props;
  const written = (
    <>
      <SystemNote id={message.id} variant="warning" text={t.notDrawn()} />
      <p className={styles.written}>{message.content}</p>
    </>
  );
  return (
    <ErrorBoundary logAs="[Message]" resetKey={message} fallback={written}>
      <Bubble {...props} />
    </ErrorBoundary>
  );
});

interface SystemNoteProps {
  readonly id: string;
  readonly variant: NonNullable<ChatMessage["variant"]>;
  readonly text: string;
}

function SystemNote({ id, variant, text }: SystemNoteProps) {
  return (
    <p role="note" data-message-id={id} data-variant={variant} className={styles.system}>
      <Icon name={variant} size={14} />
      {text}
    </p>
  );
}

function Bubble(props: MessageBubbleProps) {
  const { threadId, message, isLast } = props;
  if (message.extra?.coWritingRequestId) return <CoWritingFile threadId={threadId} message={message} />;
  if (message.type === "user") return <UserBubble threadId={threadId} message={message} />;
  if (message.type === "assistant") return <AssistantBubble {...props} />;
  const { id, agentId, content, variant = "info" } = message;
  return (
    <>
      <SystemNote id={id} variant={variant} text={content} />
      {/* The note stands below a reply that a restart has cut short. */}
      {isLast && agentId && <GoOnButton threadId={threadId} agentId={agentId} />}
    </>
  );
}
