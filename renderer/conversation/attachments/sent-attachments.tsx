import type { ReactNode } from "react";
import {
  type AttachmentBlock,
  attachmentsOf,
  type ChatMessage,
  isOpenableDocument,
} from "../../../shared/conversation/index.ts";
import { fileNameOf } from "../../../shared/index.ts";
import { useThreadState } from "../chat/index.ts";
import { FileFace, formatFileKindLabel } from "../file-face/index.ts";
import { FileContextMenu, useShownTab } from "../files/index.ts";
import styles from "./attachments.module.css";
import { isLocalReference } from "./local-references.ts";
import { openMessageAttachment } from "./opening.ts";
import { isRetiredLink, parseWorkspaceFileLink } from "./retired-links.ts";
import { t } from "./texts.ts";

/** An attachment that no longer exists. Its name is shown, but it can't be opened. */
function RetiredAttachment({ block }: { readonly block: AttachmentBlock }) {
  const path = parseWorkspaceFileLink(block.url);
  return (
    <div data-attachment-kind={block.type} data-retired title={path}>
      {block.type === "image" ? (
        t.retiredPicture({ path: path ?? "" })
      ) : (
        <FileFace name={block.fileName} iconSize={44}>
          {t.retiredFile()}
        </FileFace>
      )}
    </div>
  );
}

/** A file of the person's that was only mentioned, and not uploaded. */
function LocalReference({ block }: { readonly block: AttachmentBlock }) {
  const name = block.fileName ?? fileNameOf(block.url);
  const kind = formatFileKindLabel(name, block.type === "file" ? block.fileSize : undefined);
  return (
    <div data-attachment-kind="file" data-local title={block.url}>
      <FileFace name={name} iconSize={44}>
        {t.localReference({ kind })}
      </FileFace>
    </div>
  );
}

interface AttachmentMenuProps {
  readonly threadId: string;
  readonly url: string;
  readonly children: ReactNode;
}

/**
 * A context menu for opening an attachment in the system's program, which works for documents and pictures only. Other
 * attachments have no menu.
 */
function AttachmentMenu({ threadId, url, children }: AttachmentMenuProps) {
  if (!isOpenableDocument(url)) return children;
  return (
    <FileContextMenu threadId={threadId} path={url}>
      {children}
    </FileContextMenu>
  );
}

interface SentAttachmentsProps {
  readonly threadId: string;
  readonly message: ChatMessage;
}

/** The pictures and files of the person's message. The one that is open in the panel is marked. */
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
          {isRetiredLink(block.url) ? (
            <RetiredAttachment block={block} />
          ) : isLocalReference(block.url) ? (
            <LocalReference block={block} />
          ) : (
            <AttachmentMenu threadId={threadId} url={block.url}>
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
            </AttachmentMenu>
          )}
        </li>
      ))}
    </ul>
  );
}
