import { useEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { MaskIcon } from "../../ui-kit/index.ts";
import styles from "./attachments.module.css";
import { attachTransferred, LIMITS } from "./intake.ts";
import { t } from "./texts.ts";

/** Files may be dropped anywhere on the nearest element around it that is marked `data-attachment-host`. */
export function DropZone({ draftId }: { readonly draftId: string }) {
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
      // Before the editor, which would take a file's address for text.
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

  const overlay = (
    <div className={styles.overlay}>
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
