import type { Thread } from "../../../../shared/conversation/index.ts";
import { Button, EmptyState, Spinner } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import styles from "./list.module.css";

export interface ListProps {
  readonly thread: Thread;
  readonly query: string;
  readonly onOpened?: () => void;
}

interface ListStatusProps {
  readonly status: "loading" | "loaded" | "error";
  readonly retry: () => void;
  readonly isEmpty: boolean;
  readonly query: string;
  /** The message when there are no files at all. */
  readonly title: string;
  readonly description: string;
}

/** The state of a list, shown below its rows or in their place. */
export function ListStatus({ status, retry, isEmpty, query, ...none }: ListStatusProps) {
  if (status === "loading") return <Spinner className={styles.status} />;
  if (status === "error") {
    return (
      <Button variant="link" className={styles.status} onClick={retry}>
        {t.listFailed()}
      </Button>
    );
  }
  if (!isEmpty) return null;
  return query.trim() ? <EmptyState icon="search" title={t.noMatch()} /> : <EmptyState icon="folder" {...none} />;
}
