import { createElement, Fragment, memo, type ReactNode } from "react";
import { Link } from "react-router";
import type { Thread } from "../../../shared/conversation/index.ts";
import { escapeRegExp } from "../../../shared/index.ts";
import { Checkbox, ContextMenu, Icon, IconButton, Menu, type MenuEntry, Spinner } from "../../ui-kit/index.ts";
import { ThreadTeam } from "../agents/index.ts";
import { threadPath } from "../base/index.ts";
import { usePendingKind } from "../interactions/index.ts";
import { threadMenu, threadTitle, useFinding } from "../threads/index.ts";
import { select, stopFloating, toggleSelected, useSidebar } from "./sidebar-state.ts";
import { t } from "./texts.ts";
import styles from "./thread-list.module.css";

const MAX_UNREAD_SHOWN = 99;

function StateMark({ thread: { id, runStatus, unreadCount }, isOpen }: ThreadRowProps) {
  const awaited = usePendingKind(id);
  if (awaited) {
    return <span className={styles.awaited}>{awaited === "authorization" ? t.awaitsLeave() : t.awaitsAnswer()}</span>;
  }
  if (runStatus === "running") return <Spinner size={12} label={t.running()} />;
  if (runStatus === "error") {
    return (
      <span role="img" aria-label={t.failed()} title={t.failed()} className={styles.failed}>
        <Icon name="error" size={14} />
      </span>
    );
  }
  if (unreadCount === 0 || isOpen) return null;
  return (
    <span role="img" aria-label={t.unreadCount({ n: unreadCount })} className={styles.unread}>
      {unreadCount > MAX_UNREAD_SHOWN ? `${MAX_UNREAD_SHOWN}+` : unreadCount}
    </span>
  );
}

function highlightMatches(text: string, query: string): ReactNode {
  if (!query) return text;
  const pieces = text.split(new RegExp(`(${escapeRegExp(query)})`, "i"));
  return createElement(
    Fragment,
    null,
    ...pieces.map((piece, index) => (index % 2 ? createElement("mark", null, piece) : piece)),
  );
}

interface ThreadRowProps {
  readonly thread: Thread;
  readonly isOpen: boolean;
}

export const ThreadRow = memo(function ThreadRow({ thread, isOpen }: ThreadRowProps) {
  const isSelected = useSidebar(({ selection }) => selection?.has(thread.id));
  const query = useSidebar((sidebar) => sidebar.query.trim());
  const passage = useFinding(({ found }) => found.get(thread.id));
  const title = threadTitle(thread);
  if (isSelected !== undefined) {
    return (
      <Checkbox
        label={title}
        checked={isSelected}
        onChange={() => toggleSelected(thread.id)}
        className={styles.choice}
      />
    );
  }
  function items(): MenuEntry<unknown>[] {
    const batch = { id: "thread.batch", label: t.batch, icon: "task", run: () => select([thread.id]) } as const;
    const entries = threadMenu(thread);
    return entries.toSpliced(entries.indexOf("separator"), 0, batch);
  }
  return (
    <ContextMenu items={items} className={styles.row}>
      <Link
        to={threadPath(thread.id)}
        aria-current={isOpen ? "page" : undefined}
        draggable={false}
        onClick={stopFloating}
      >
        <span className={styles.texts}>
          <span className={styles.title} title={title}>
            {highlightMatches(title, query)}
          </span>
          {passage && <span className={styles.passage}>{highlightMatches(passage, query)}</span>}
        </span>
        <span className={styles.marks}>
          {thread.favorited && (
            <span role="img" aria-label={t.favorites()} className={styles.favorite}>
              <Icon name="star" size={12} />
            </span>
          )}
          <ThreadTeam thread={thread} size={18} />
          <StateMark thread={thread} isOpen={isOpen} />
        </span>
      </Link>
      <Menu items={items} trigger={<IconButton icon="more" size="sm" label={t.more()} className={styles.more} />} />
    </ContextMenu>
  );
});
