import { useVirtualizer } from "@tanstack/react-virtual";
import { useCallback, useEffect, useMemo, useRef } from "react";
import type { Thread } from "../../../shared/conversation/index.ts";
import { Button, EmptyState, Icon } from "../../ui-kit/index.ts";
import { useOpenThreadId } from "../base/index.ts";
import { PageLoadingFallback } from "../screen-kit/index.ts";
import { loadThreads, useFinding, useThreadList } from "../threads/index.ts";
import { setGroupCollapsed, useCollapsedGroups, useSidebar } from "./sidebar-state.ts";
import { t } from "./texts.ts";
import type { ThreadGroup } from "./thread-groups.ts";
import styles from "./thread-list.module.css";
import { ThreadRow } from "./thread-row.tsx";

/** The height of threads and of headings. */
const ROW_HEIGHT = 36;
/** The height of a thread that is shown with the text found by a search. */
const FOUND_HEIGHT = 54;

function GroupHeading({ group, isCollapsed, isFixed }: { group: ThreadGroup; isCollapsed: boolean; isFixed: boolean }) {
  if (isFixed) return <div className={styles.heading}>{t[group.key]()}</div>;
  return (
    <button
      type="button"
      aria-expanded={!isCollapsed}
      className={styles.heading}
      onClick={() => setGroupCollapsed(group.key, !isCollapsed)}
    >
      {t[group.key]()}
      {isCollapsed && <span>{group.threads.length}</span>}
      <Icon name={isCollapsed ? "chevronRight" : "chevronDown"} size={12} />
    </button>
  );
}

function NoThreads({ isNarrowed, isSearching }: { readonly isNarrowed: boolean; readonly isSearching: boolean }) {
  const status = useThreadList((list) => list.status);
  if (status === "loading" || isSearching) return <PageLoadingFallback />;
  if (status === "failed") {
    return <EmptyState title={t.loadFailed()} action={<Button onClick={loadThreads}>{t.retry()}</Button>} />;
  }
  if (!isNarrowed) return <EmptyState title={t.none()} description={t.noneText()} className={styles.none} />;
  const showAll = <Button onClick={() => useSidebar.setState({ query: "", filter: "all" })}>{t.showAll()}</Button>;
  return <EmptyState title={t.noMatch()} action={showAll} className={styles.none} />;
}

interface ThreadListProps {
  readonly groups: readonly ThreadGroup[];
  readonly isSearching: boolean;
}

export function ThreadList({ groups, isSearching }: ThreadListProps) {
  const openId = useOpenThreadId();
  const collapsed = useCollapsedGroups();
  const isNarrowed = useSidebar(({ query, filter }) => query.trim() !== "" || filter !== "all");
  // During a search or selection, all groups are open, so that no match and no selected thread is hidden.
  const isFixed = useSidebar(({ selection }) => selection !== undefined) || isNarrowed;
  const isCollapsed = useCallback(({ key }: ThreadGroup) => !isFixed && collapsed.includes(key), [isFixed, collapsed]);
  const found = useFinding((finding) => finding.found);
  const rows = useMemo(
    () => groups.flatMap<ThreadGroup | Thread>((group) => [group, ...(isCollapsed(group) ? [] : group.threads)]),
    [groups, isCollapsed],
  );
  const heights = useMemo(
    () => rows.map((row) => ("id" in row && found.has(row.id) ? FOUND_HEIGHT : ROW_HEIGHT)),
    [rows, found],
  );

  const scroller = useRef<HTMLElement>(null);
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    estimateSize: (index) => heights[index] ?? ROW_HEIGHT,
    // The list measures its rows again when it gets a new function.
    getItemKey: useCallback((index: number) => `${index} ${heights[index]}`, [heights]),
    overscan: 8,
  });

  // The group of the open thread is opened once. After that, the person can close it.
  const revealed = useRef<string>(undefined);
  useEffect(() => {
    if (!openId) revealed.current = undefined;
    const group = groups.find(({ threads }) => threads.some(({ id }) => id === openId));
    if (revealed.current === openId || !group) return;
    if (isCollapsed(group)) return setGroupCollapsed(group.key, false);
    revealed.current = openId;
    list.scrollToIndex(rows.findIndex((row) => "id" in row && row.id === openId));
  });

  return (
    <nav ref={scroller} aria-label={t.threads()} className={styles.scroller}>
      {rows.length === 0 && <NoThreads isNarrowed={isNarrowed} isSearching={isSearching} />}
      <div className={styles.rows} style={{ height: list.getTotalSize() }}>
        {list.getVirtualItems().map(({ index, start, size }) => {
          const row = rows[index];
          if (!row) return null;
          return (
            <div key={"id" in row ? row.id : row.key} style={{ top: start, height: size }}>
              {"id" in row ? (
                <ThreadRow thread={row} isOpen={row.id === openId} />
              ) : (
                <GroupHeading group={row} isCollapsed={isCollapsed(row)} isFixed={isFixed} />
              )}
            </div>
          );
        })}
      </div>
    </nav>
  );
}
