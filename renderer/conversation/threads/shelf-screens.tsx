/** The screens for the archive and the trash. */
import type { ReactNode } from "react";
import { Link } from "react-router";
import type { Thread } from "../../../shared/conversation/index.ts";
import { Button, type Column, EmptyState, Table } from "../../ui-kit/index.ts";
import { threadPath } from "../base/index.ts";
import { formatMoment, ListScreen, PageLoadingFallback, RowActions } from "../screen-kit/index.ts";
import { archiveThreads, deleteThreads, purgeThreads, restoreThread } from "./actions.tsx";
import styles from "./shelf-screens.module.css";
import { t } from "./texts.ts";
import { useThreadList, useThreadsLoaded } from "./thread-list.ts";
import { threadTitle } from "./title.ts";

/** The time at which a thread was archived or deleted, by which it is sorted. Undefined if it wasn't. */
type TimeOnShelf = (thread: Thread) => number | undefined;

const lastActive: TimeOnShelf = ({ archived, deletedAt, lastActiveAt }) =>
  archived && deletedAt === undefined ? lastActiveAt : undefined;
const deleted: TimeOnShelf = ({ deletedAt }) => deletedAt;

interface Row {
  readonly thread: Thread;
  readonly time: number;
}

function useShelf(timeOf: TimeOnShelf): Row[] {
  return [...useThreadList().threads.values()]
    .flatMap((thread) => {
      const time = timeOf(thread);
      return time === undefined ? [] : { thread, time };
    })
    .sort((a, b) => b.time - a.time);
}

interface ShelfProps {
  readonly label: string;
  readonly rows: readonly Row[];
  readonly timeHeader: string;
  readonly actions: (id: string) => ReactNode;
  readonly empty: ReactNode;
}

function Shelf({ label, rows, timeHeader, actions, empty }: ShelfProps) {
  if (!useThreadsLoaded()) return <PageLoadingFallback />;
  const columns: Column<Row>[] = [
    {
      id: "title",
      header: t.name(),
      cell: ({ thread }) => (
        <Link to={threadPath(thread.id)} data-link="quiet" className={styles.title}>
          {threadTitle(thread)}
        </Link>
      ),
    },
    { id: "time", header: timeHeader, width: 168, cell: ({ time }) => formatMoment(time) },
    {
      id: "actions",
      header: t.actions(),
      width: 136,
      align: "end",
      cell: ({ thread }) => <RowActions>{actions(thread.id)}</RowActions>,
    },
  ];
  return <Table label={label} columns={columns} rows={rows} rowKey={({ thread }) => thread.id} empty={empty} />;
}

export function ArchiveScreen() {
  return (
    <ListScreen title={t.archiveTitle()} description={t.archiveText()} isWide>
      <Shelf
        label={t.archiveTitle()}
        rows={useShelf(lastActive)}
        timeHeader={t.lastActive()}
        empty={<EmptyState icon="archive" title={t.archiveEmpty()} description={t.archiveEmptyText()} />}
        actions={(id) => (
          <>
            <Button variant="link" onClick={() => archiveThreads([id], false)}>
              {t.unarchive()}
            </Button>
            <Button variant="link" onClick={() => deleteThreads([id])}>
              {t.delete()}
            </Button>
          </>
        )}
      />
    </ListScreen>
  );
}

export function TrashScreen() {
  const rows = useShelf(deleted);
  const emptyAll = <Button onClick={() => purgeThreads(rows.map(({ thread }) => thread.id))}>{t.emptyTrash()}</Button>;
  return (
    <ListScreen title={t.trashTitle()} description={t.trashText()} actions={rows.length > 0 && emptyAll} isWide>
      <Shelf
        label={t.trashTitle()}
        rows={rows}
        timeHeader={t.deletedAt()}
        empty={<EmptyState icon="delete" title={t.trashEmpty()} description={t.trashEmptyText()} />}
        actions={(id) => (
          <>
            <Button variant="link" onClick={() => restoreThread(id)}>
              {t.restore()}
            </Button>
            <Button variant="link" onClick={() => purgeThreads([id])}>
              {t.purge()}
            </Button>
          </>
        )}
      />
    </ListScreen>
  );
}
