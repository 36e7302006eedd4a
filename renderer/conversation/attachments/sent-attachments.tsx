import { attachmentsOf, type ChatMessage } from "../../../shared/conversation/index.ts";
import { useThreadState } from "../chat/index.ts";
import { FileFace, formatFileKindLabel, useShownTab } from "../files/index.ts";
import styles from "./attachments.module.css";
import { openMessageAttachment } from "./opening.ts";
import { t } from "./texts.ts";

interface SentAttachmentsProps {
  readonly threadId: string;
  readonly message: ChatMessage;
}

/** The pictures and files of a user's message. The one that the panel shows is marked. */
export function SentAttachments({ threadId, message }: SentAttachmentsProps) {
  const attachments = attachmentsOf(message);
  const isOnItsWay = useThreadState(threadId, ({ outgoing }) => outgoing.includes(message));
  const tab = useShownTab(threadId);
  if (attachments.length === 0) return null;
  const shown = tab?.type === "attachment" && tab.messageId === message.id && message.contentBlocks?.[tab.blockIndex];
  return (
    <ul aria-label={t.sent()} className={styles.sent} data-mixed={attachments.some(({ type }) => type === "file")}>
      {attachments.map((block, position) => (
        <li key={block.url}>
          <button
            type="button"
            aria-label={block.type === "image" ? t.previewPicture({ n: position + 1 }) : undefined}
            aria-pressed={block === shown}
            data-attachment-kind={block.type}
            disabled={isOnItsWay}
            onClick={() => openMessageAttachment(threadId, message, block, position)}
          >
            {block.type === "image" ? (
              <img src={block.url} alt="" title={block.fileName} draggable={false} />
            ) : (
              <FileFace name={block.fileName} iconSize={44}>
                {formatFileKindLabel(block.fileName, block.fileSize)}
              </FileFace>
            )}
          </button>
        </li>
      ))}
    </ul>
  );
}
