import { useEffect } from "react";
import { isSamePath, resolveInProject } from "../../../../shared/index.ts";
import { Tag } from "../../../ui-kit/index.ts";
import { loadOlderMessages, useThreadState } from "../../chat/index.ts";
import { collectGeneratedFiles, fileEntry, mergeGeneratedFiles } from "../generated-files.ts";
import { t } from "../texts.ts";
import { FileRow } from "./file-row.tsx";
import { nameMatches } from "./file-tree.ts";
import { type ListProps, ListStatus } from "./list-status.tsx";

/** All that the thread has delivered, newest first, and the presentation that was saved last. */
export function ArtifactList({ thread: { id, projectPath, pptxLastModified: saved }, query, onOpened }: ListProps) {
  const { messages, hasMore, olderStatus } = useThreadState(id, (state) => state);
  // Only the messages tell of deliveries, so the rest of the history is fetched, a page after the other.
  const oldest = messages[0]?.id;
  useEffect(() => {
    if (oldest && hasMore && olderStatus === "idle") void loadOlderMessages(id);
  }, [id, oldest, hasMore, olderStatus]);

  const savedPath = (saved && resolveInProject(saved.path, projectPath)) ?? "";
  const savedEntry = saved && savedPath ? [fileEntry(savedPath, saved.savedAt)] : [];
  const entries = mergeGeneratedFiles([...collectGeneratedFiles(messages, projectPath), ...savedEntry])
    .filter((entry) => nameMatches(entry, query))
    .sort((one, other) => other.fallbackGeneratedAt - one.fallbackGeneratedAt);
  return (
    <>
      <ul aria-label={t.artifacts()}>
        {entries.map(({ name, path }) => (
          <FileRow
            key={path}
            threadId={id}
            name={name}
            path={path}
            tag={isSamePath(path, savedPath) && <Tag size="sm">{t.latestSaved()}</Tag>}
            onOpened={onOpened}
          />
        ))}
      </ul>
      <ListStatus
        status={olderStatus === "failed" ? "error" : hasMore ? "loading" : "loaded"}
        retry={() => loadOlderMessages(id)}
        isEmpty={entries.length === 0}
        query={query}
        title={t.noArtifacts()}
        description={t.noArtifactsHint()}
      />
    </>
  );
}
