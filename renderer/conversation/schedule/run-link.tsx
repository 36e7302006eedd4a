import { Link } from "react-router";
import { threadPath } from "../base/index.ts";
import { awaitMessage } from "../messages/index.ts";
import styles from "./schedule.module.css";
import { t } from "./texts.ts";

interface RunLinkProps {
  readonly runId: string;
  readonly threadId: string;
}

/** Leads to what a run has written: its thread may have gone on since. */
export function RunLink({ runId, threadId }: RunLinkProps) {
  return (
    <Link className={styles.link} to={threadPath(threadId)} onClick={() => awaitMessage(threadId, runId)}>
      {t.viewResult()}
    </Link>
  );
}
