import { Link } from "react-router";
import { threadPath } from "../base/index.ts";
import { awaitMessage } from "../messages/index.ts";
import styles from "./schedule.module.css";
import { t } from "./texts.ts";

interface RunLinkProps {
  readonly runId: string;
  readonly threadId: string;
}

/** Links to the message that a run has written, since its thread may have continued after it. */
export function RunLink({ runId, threadId }: RunLinkProps) {
  return (
    <Link className={styles.link} to={threadPath(threadId)} onClick={() => awaitMessage(threadId, runId)}>
      {t.viewResult()}
    </Link>
  );
}
