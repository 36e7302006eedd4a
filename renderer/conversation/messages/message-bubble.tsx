import { memo } from "react";
import type { ChatMessage } from "../../../shared/conversation/index.ts";
import { Icon } from "../../ui-kit/index.ts";
import { CoWritingFile } from "../files/index.ts";
import { AssistantBubble } from "./assistant-bubble.tsx";
import styles from "./bubble.module.css";
import { UserBubble } from "./user-bubble.tsx";

interface MessageBubbleProps {
  readonly threadId: string;
  readonly message: ChatMessage;
  readonly isLast: boolean;
}

/** Drawn again only when its own message changes, however fast another streams. */
export const MessageBubble = memo(function MessageBubble({ threadId, message, isLast }: MessageBubbleProps) {
  if (message.extra?.coWritingRequestId) return <CoWritingFile threadId={threadId} message={message} />;
  if (message.type === "user") return <UserBubble threadId={threadId} message={message} />;
  if (message.type === "assistant") return <AssistantBubble threadId={threadId} message={message} isLast={isLast} />;
  const { id, content, variant = "info" } = message;
  return (
    <p role="note" data-message-id={id} data-variant={variant} className={styles.system}>
      <Icon name={variant} size={14} />
      {content}
    </p>
  );
});
