import type { ChatMessage } from "../../../../shared/conversation/index.ts";
import { useThread } from "../../threads/index.ts";
import { pairAudioCompanions } from "../audio-companions.ts";
import { FileContextMenu } from "../file-menu.tsx";
import { collectGeneratedFiles } from "../generated-files.ts";
import { t } from "../texts.ts";
import styles from "./cards.module.css";
import { FileCard, type FileCardProps } from "./file-card.tsx";
import { PagedDeckCard } from "./paged-deck-card.tsx";

interface TurnFilesProps extends Pick<FileCardProps, "threadId" | "AddSkill"> {
  readonly message: ChatMessage;
}

/** The cards of the files that a reply has delivered. */
export function TurnFiles({ threadId, message, AddSkill }: TurnFilesProps) {
  const entries = collectGeneratedFiles([message], useThread(threadId)?.projectPath);
  if (entries.length === 0) return null;
  const { companions, absorbed } = pairAudioCompanions(entries);
  const status = message.isStreaming ? "streaming" : message.variant === "error" ? "failed" : "done";
  return (
    <ul aria-label={t.generated()} className={styles.cards}>
      {entries
        .filter(({ path }) => !absorbed.has(path))
        .map((entry) => (
          <li key={entry.pptPagesDir ?? entry.path}>
            <FileContextMenu threadId={threadId} path={entry.path}>
              {entry.pptPagesDir ? (
                <PagedDeckCard
                  threadId={threadId}
                  displayName={entry.name}
                  pagesDir={entry.pptPagesDir}
                  status={status}
                />
              ) : (
                <FileCard
                  threadId={threadId}
                  entry={entry}
                  coverPath={companions.get(entry.path)?.coverPath}
                  AddSkill={AddSkill}
                />
              )}
            </FileContextMenu>
          </li>
        ))}
    </ul>
  );
}
