import { memo } from "react";
import type { ChatMessage } from "../../../shared/conversation/index.ts";
import { Icon } from "../../ui-kit/index.ts";
import { CoWritingFile } from "../files/index.ts";
import { AssistantBubble, type TeamWorkView } from "./assistant-bubble.tsx";
import styles from "./bubble.module.css";
import { GoOnButton } from "./go-on.tsx";
import { UserBubble } from "./user-bubble.tsx";

interface MessageBubbleProps {
  readonly threadId: string;
  readonly message: ChatMessage;
  readonly isLast: boolean;
  readonly TeamWork: TeamWorkView;
}

/** Drawn again only when its own message changes, however fast another streams. */
export const MessageBubble = memo(function MessageBubble(props: MessageBubbleProps) {
  const { threadId, message, isLast } = props;
  if (message.extra?.coWritingRequestId) return <CoWritingFile threadId={threadId} message={message} />;
  if (message.type === "user") return <UserBubble threadId={threadId} message={message} />;
  if (message.type === "assistant") return <AssistantBubble {...props} />;
  const { id, agentId, content, variant = "info" } = message;
  return (
    <>
      <p role="note" data-message-id={id} data-variant={variant} className={styles.system}>
        <Icon name={variant} size={14} />
        {content}
      </p>
      {/* The reply that a restart has cut short stands above such a note. */}
      {isLast && agentId && <GoOnButton threadId={threadId} agentId={agentId} />}
    </>
  );
});
