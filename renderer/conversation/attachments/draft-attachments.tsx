/** What will go with the message, above its text. */
import { useState } from "react";
import { ImagePreviewDialog } from "../../rich-content/index.ts";
import { IconButton, keepFocus, ProgressBar } from "../../ui-kit/index.ts";
import { FileFace, formatFileKindLabel } from "../file-face/index.ts";
import styles from "./attachments.module.css";
import {
  type DraftAttachment,
  removeAttachment,
  showAttachmentError,
  uploadAgain,
  useAttachmentDraft,
} from "./draft.ts";
import { DropZone } from "./drop-zone.tsx";
import { t } from "./texts.ts";

export function DraftAttachments({ draftId }: { readonly draftId: string }) {
  const { items, error } = useAttachmentDraft(draftId);
  return (
    <>
      <DropZone draftId={draftId} />
      {error && (
        <AttachmentErrorTip
          key={error.key}
          message={error.message}
          onDismiss={() => showAttachmentError(draftId, undefined)}
        />
      )}
      {items.length > 0 && (
        <ul aria-label={t.draft()} className={styles.draft}>
          {items.map((item) => (
            <li key={item.id} data-status={item.status}>
              <Item item={item} />
              {item.status === "failed" && (
                <IconButton
                  icon="refresh"
                  size="sm"
                  label={t.uploadAgain(item)}
                  onClick={() => uploadAgain(draftId, item.id, item.file)}
                />
              )}
              <IconButton
                icon="close"
                size="xs"
                label={t.remove(item)}
                className={styles.remove}
                onMouseDown={keepFocus}
                onClick={() => removeAttachment(draftId, item.id)}
              />
            </li>
          ))}
        </ul>
      )}
    </>
  );
}

function Item({ item }: { readonly item: DraftAttachment }) {
  const { name } = item;
  if (item.status === "uploaded" && item.record.type === "image")
    return <Thumbnail url={item.record.url} name={name} />;
  return (
    <div className={styles.chip}>
      <FileFace name={name} iconSize={32}>
        {item.status === "uploading" && <ProgressBar value={item.share} label={t.uploading(item)} />}
        {item.status === "failed" && <span title={item.reason}>{t.uploadFailed()}</span>}
        {item.status === "uploaded" && item.record.type === "file" && formatFileKindLabel(name, item.record.fileSize)}
      </FileFace>
    </div>
  );
}

function Thumbnail({ url, name }: { readonly url: string; readonly name: string }) {
  const [isEnlarged, setEnlarged] = useState(false);
  return (
    <>
      <button type="button" title={name} className={styles.thumbnail} onClick={() => setEnlarged(true)}>
        <img src={url} alt={name} draggable={false} />
      </button>
      {isEnlarged && <ImagePreviewDialog url={url} alt={name} onClose={() => setEnlarged(false)} />}
    </>
  );
}

function AttachmentErrorTip({ message, onDismiss }: { readonly message: string; readonly onDismiss: () => void }) {
  return (
    <div role="alert" className={styles.tip}>
      <button type="button" onMouseDown={keepFocus} onClick={onDismiss}>
        <img src="/icons/message-attachment-error.svg" alt="" width={16} height={16} />
        {message}
      </button>
    </div>
  );
}
