import type { ReactNode } from "react";
import type { Thread } from "../../../shared/conversation/index.ts";
import { IconButton, Menu, Tag } from "../../ui-kit/index.ts";
import { ThreadTeam } from "../agents/index.ts";
import { threadMenu, threadTitle } from "../threads/index.ts";
import styles from "./screens.module.css";
import { t } from "./texts.ts";

interface ThreadHeaderProps {
  readonly thread: Thread | undefined;
  readonly tools: ReactNode;
  readonly onClose: (() => void) | undefined;
}

export function ThreadHeader({ thread, tools, onClose }: ThreadHeaderProps) {
  return (
    <header className={styles.header}>
      {thread && <ThreadTeam thread={thread} size={24} />}
      {thread && <h1 title={threadTitle(thread)}>{threadTitle(thread)}</h1>}
      {thread?.archived && <Tag>{t.archived()}</Tag>}
      {thread && thread.deletedAt === undefined && (
        <Menu items={threadMenu(thread)} trigger={<IconButton icon="more" label={t.threadMenu()} />} />
      )}
      <div className={styles.tools}>
        {tools}
        {onClose && (
          <IconButton
            icon="close"
            label={t.closePane()}
            onClick={onClose}
            onPointerDown={(event) => event.stopPropagation()}
          />
        )}
      </div>
    </header>
  );
}
