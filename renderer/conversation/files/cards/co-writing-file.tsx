import type { ChatMessage } from "../../../../shared/conversation/index.ts";
import { useThread } from "../../threads/index.ts";
import { coWritingFileEntry } from "../generated-files.ts";
import { t } from "../texts.ts";
import styles from "./cards.module.css";
import { FileCard } from "./file-card.tsx";

/** The presentation for which a thread was created. It is shown as a file that the person has sent. */
export function CoWritingFile({ threadId, message }: { readonly threadId: string; readonly message: ChatMessage }) {
  const copy = coWritingFileEntry(message, useThread(threadId));
  if (!copy) return null;
  return (
    <div className={styles.coWriting} data-testid="co-writing-file-message" data-message-id={message.id}>
      <FileCard threadId={threadId} entry={copy.entry} />
      {copy.binding.source.kind === "artifact" && <p data-testid="co-writing-init-hint">{t.coWritingHint()}</p>}
    </div>
  );
}
