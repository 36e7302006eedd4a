import { type ReactNode, useEffect, useState } from "react";
import { isSamePath, resolveInProject } from "../../../../shared/index.ts";
import { SegmentedControl, Tag, TextInput } from "../../../ui-kit/index.ts";
import { loadOlderMessages, useThreadState } from "../../chat/index.ts";
import { changePanel, usePanel } from "../../panel/index.ts";
import { useThread } from "../../threads/index.ts";
import { collectGeneratedFiles, fileEntry, mergeGeneratedFiles } from "../generated-files.ts";
import { t } from "../texts.ts";
import { FileRow } from "./file-row.tsx";
import { nameMatches } from "./file-tree.ts";
import styles from "./list.module.css";
import { type ListProps, ListStatus } from "./list-status.tsx";
import { WorkspaceTree } from "./workspace-tree.tsx";

const SCOPES = ["artifacts", "workspace"] as const;

interface FileListProps {
  readonly threadId: string;
  /** A button beside the switch between the lists. */
  readonly action?: ReactNode;
  readonly onOpened?: () => void;
}

export function FileList({ threadId, action, onOpened }: FileListProps) {
  const thread = useThread(threadId);
  const scope = usePanel(threadId, (panel) => panel.fileListScope);
  const [query, setQuery] = useState("");
  const List = scope === "artifacts" ? ArtifactList : WorkspaceTree;
  return (
    <div className={styles.list}>
      <div className={styles.scope}>
        <SegmentedControl
          label={t.scope()}
          items={SCOPES.map((value) => ({ value, label: t[value]() }))}
          value={scope}
          onChange={(fileListScope) => changePanel(threadId, { fileListScope })}
        />
        {action}
      </div>
      <TextInput icon="search" label={t.search()} placeholder={t.search()} value={query} onValueChange={setQuery} />
      <div className={styles.rows}>
        {thread && <List key={threadId} thread={thread} query={query} onOpened={onOpened} />}
      </div>
    </div>
  );
}

/** All files that the thread has delivered, the newest first, and the presentation that was saved last. */
function ArtifactList({ thread: { id, projectPath, pptxLastModified: saved }, query, onOpened }: ListProps) {
  const { messages, hasMore, olderStatus } = useThreadState(id, (state) => state);
  // Deliveries are known only from messages, so the whole history is loaded page by page.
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
