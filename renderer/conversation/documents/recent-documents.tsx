/**
 * Lists the documents that the person had open last. Those of a thread open beside it. Once the thread was deleted for
 * good, they open like the person's own, since nothing else leads to them any more.
 */
import { useEffect, useState } from "react";
import type { DesktopData } from "../../../shared/desktop/index.ts";
import { stemOf } from "../../../shared/index.ts";
import { fileIconForName } from "../../rich-content/index.ts";
import { EmptyState } from "../../ui-kit/index.ts";
import { invokeDesktopChannel } from "../desktop/index.ts";
import { openFileWithThread } from "../previews/index.ts";
import { formatMoment } from "../screen-kit/index.ts";
import { findThread, threadTitle, useThreadList } from "../threads/index.ts";
import { DocumentCover } from "./cover.tsx";
import styles from "./documents.module.css";
import { openRecent, useOpenDocuments } from "./own-documents.ts";
import { t } from "./texts.ts";

type RecentDocument = DesktopData<"documents.listRecent">[number];

/**
 * The recent documents, absent until the desktop has answered. `open` holds the paths of all open documents, and is
 * only there to read the list again when it changes.
 */
function useRecentDocuments(open: string): readonly RecentDocument[] | undefined {
  const [documents, setDocuments] = useState<readonly RecentDocument[]>();
  const { threads, status } = useThreadList();
  // biome-ignore lint/correctness/useExhaustiveDependencies: they are read anew when others are open
  useEffect(() => void invokeDesktopChannel("documents.listRecent").then(setDocuments, () => setDocuments([])), [open]);
  return documents?.filter((document) => {
    if ("folder" in document) return true;
    const thread = threads.get(document.threadId);
    // The documents of a thread in the trash return with it.
    return thread ? thread.deletedAt === undefined : status === "ready";
  });
}

function goOnWith(document: RecentDocument): void {
  if ("threadId" in document && findThread(document.threadId)) openFileWithThread(document.threadId, document.path);
  else void openRecent({ id: document.id });
}

export function RecentDocuments() {
  const open = useOpenDocuments().documents.map(({ surface }) => surface.path);
  const documents = useRecentDocuments(open.join("\n"));
  const threads = useThreadList((list) => list.threads);
  if (!documents) return null;
  if (documents.length === 0) {
    const [title, description] = open.length > 0 ? [t.noneSaved(), t.noneSavedHint()] : [t.none(), t.noneHint()];
    return <EmptyState icon="history" title={title} description={description} />;
  }
  const placeOf = (document: RecentDocument) => {
    if ("folder" in document) return document.folder;
    const thread = threads.get(document.threadId);
    return thread ? threadTitle(thread) : t.threadGone();
  };
  return (
    <section aria-label={t.recent()} className={styles.recent}>
      <h2>{t.recent()}</h2>
      <ul>
        {documents.map((document) => (
          <li key={document.id}>
            <button type="button" title={document.name} onClick={() => goOnWith(document)}>
              <DocumentCover of={{ id: document.id }} name={document.name} changedAt={document.modifiedAt} />
              <span className={styles.name}>
                <img src={fileIconForName(document.name)} alt="" width={18} height={18} />
                <b>{stemOf(document.name)}</b>
              </span>
              <span className={styles.place}>
                <time>{formatMoment(document.modifiedAt)}</time>
                <span>{placeOf(document)}</span>
              </span>
            </button>
          </li>
        ))}
      </ul>
    </section>
  );
}
