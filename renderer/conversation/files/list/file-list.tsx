import { type ReactNode, useState } from "react";
import { SegmentedControl, TextInput } from "../../../ui-kit/index.ts";
import { changePanel, usePanel } from "../../panel/index.ts";
import { useThread } from "../../threads/index.ts";
import { t } from "../texts.ts";
import { ArtifactList } from "./artifact-list.tsx";
import styles from "./list.module.css";
import { WorkspaceTree } from "./workspace-tree.tsx";

const SCOPES = ["artifacts", "workspace"] as const;

interface FileListProps {
  readonly threadId: string;
  /** Beside the choice of the scope. */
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
