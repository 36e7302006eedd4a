/** The draft's attachments, which are shown above its text. */
import { useEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { ImagePreviewDialog } from "../../rich-content/index.ts";
import { IconButton, keepFocus, MaskIcon, ProgressBar } from "../../ui-kit/index.ts";
import { FileFace, formatFileKindLabel } from "../file-face/index.ts";
import styles from "./attachments.module.css";
import {
  type DraftAttachment,
  removeAttachment,
  showAttachmentError,
  uploadAgain,
  useAttachmentDraft,
} from "./draft.ts";
import { attachTransferred, LIMITS } from "./intake.ts";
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

/** Accepts files that are dropped anywhere on the nearest parent with the attribute `data-attachment-host`. */
function DropZone({ draftId }: { readonly draftId: string }) {
  const anchor = useRef<HTMLSpanElement>(null);
  const [covered, setCovered] = useState<HTMLElement>();
  useEffect(() => {
    const host = anchor.current?.closest<HTMLElement>("[data-attachment-host]");
    if (!host) return;
    const life = new AbortController();
    const onFiles = (type: `drag${"enter" | "over" | "leave"}` | "drop", act: (event: DragEvent) => void) => {
      function listener(event: DragEvent) {
        if (!event.dataTransfer?.types.includes("Files")) return;
        event.preventDefault();
        act(event);
      }
      // Listens before the editor does, which would insert the file's address as text.
      host.addEventListener(type, listener, { capture: true, signal: life.signal });
    };
    onFiles("dragenter", () => setCovered(host));
    onFiles("dragover", () => setCovered(host));
    onFiles("dragleave", ({ relatedTarget }) => {
      if (!(relatedTarget instanceof Node && host.contains(relatedTarget))) setCovered(undefined);
    });
    onFiles("drop", ({ dataTransfer }) => {
      setCovered(undefined);
      if (dataTransfer) attachTransferred(draftId, dataTransfer);
    });
    return () => life.abort();
  }, [draftId]);

  // When the host has been scrolled, the overlay moves to its visible part.
  const overlay = (
    <div className={styles.overlay} style={{ translate: `0 ${covered?.scrollTop ?? 0}px` }}>
      <MaskIcon src="/icons/icon-drag-file.svg" size={32} />
      <strong>{t.dropTitle()}</strong>
      {t.dropHint(LIMITS)}
    </div>
  );
  return (
    <span ref={anchor} hidden>
      {covered && createPortal(overlay, covered)}
    </span>
  );
}
