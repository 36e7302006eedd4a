import { useEffect, useReducer, useState } from "react";
import type { ProjectEntry } from "../../../../shared/conversation/index.ts";
import { Icon } from "../../../ui-kit/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { type ThreadState, useThreadState } from "../../chat/index.ts";
import { t } from "../texts.ts";
import { FileRow, indentOf } from "./file-row.tsx";
import { filterFileTree, treeRows } from "./file-tree.ts";
import styles from "./list.module.css";
import { type ListProps, ListStatus } from "./list-status.tsx";

const TIMEOUT_MS = 15_000;

/** A value that changes whenever a message or tool may have added a file. */
function workRevision({ messages }: ThreadState): string {
  const reply = messages.findLast(({ type }) => type === "assistant");
  return [messages.at(-1)?.id, reply?.toolEvents?.length, reply?.isStreaming].join();
}

/**
 * The folders that every new project has, with their translated names. In a folder of the person's own, real names are
 * shown.
 */
const FOLDERS: Readonly<Record<string, () => string>> = { input: t.input, output: t.output };

export function WorkspaceTree({
  thread: { id, projectPath, pptxLastModified, isOwnFolder },
  query,
  onOpened,
}: ListProps) {
  const revision = `${useThreadState(id, workRevision)},${pptxLastModified?.receiptId}`;
  const { entries, status, reload } = useProjectFileList(projectPath, revision);
  // Folders that the person has opened or closed. A search opens all folders, but doesn't change this.
  const [chosen, setChosen] = useState<Readonly<Record<string, boolean>>>({});
  const keyOf = (path: string) => `${query.trim()}\n${path}`;
  const rows = treeRows(
    filterFileTree(entries, query, projectPath),
    projectPath,
    ({ path }, depth) => chosen[keyOf(path)] ?? (depth === 0 || query.trim() !== ""),
  );
  return (
    <>
      <ul aria-label={t.workspace()}>
        {rows.map(({ name, path, depth, isDirectory, isExpanded }) =>
          isDirectory ? (
            <li key={path} className={styles.row}>
              <button
                type="button"
                aria-expanded={isExpanded}
                title={isExpanded ? t.collapse() : t.expand()}
                className={styles.name}
                style={indentOf(depth)}
                onClick={() => setChosen({ ...chosen, [keyOf(path)]: !isExpanded })}
              >
                <Icon name={isExpanded ? "chevronDown" : "chevronRight"} size={14} />
                <span>{(depth === 0 && !isOwnFolder && FOLDERS[name]?.()) || name}</span>
              </button>
            </li>
          ) : (
            <FileRow key={path} threadId={id} name={name} path={path} depth={depth} onOpened={onOpened} />
          ),
        )}
      </ul>
      <ListStatus
        status={status}
        retry={reload}
        isEmpty={rows.length === 0}
        query={query}
        title={t.noFiles()}
        description={t.noFilesHint()}
      />
    </>
  );
}

interface Listing {
  readonly entries: readonly ProjectEntry[];
  readonly status: "loading" | "loaded" | "error";
}

/**
 * Loads a project's files, and again for each new `revision`. Until that is done, or if it fails, the earlier list
 * stays.
 */
function useProjectFileList(path: string, revision: string): Listing & { readonly reload: () => void } {
  const [listing, setListing] = useState<Listing>({ entries: [], status: "loading" });
  const [reloads, reload] = useReducer((count) => count + 1, 0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the last two are reasons to read again
  useEffect(() => {
    const life = new AbortController();
    callBackend("listFiles", { query: { path, maxDepth: 8 } }, { signal: life.signal, timeoutMs: TIMEOUT_MS }).then(
      ({ entries }) => life.signal.aborted || setListing({ entries, status: "loaded" }),
      () => life.signal.aborted || setListing(({ entries }) => ({ entries, status: "error" })),
    );
    return () => life.abort();
  }, [path, revision, reloads]);
  return { ...listing, reload };
}
