import { useEffect, useState } from "react";
import type { Steering } from "../../../shared/conversation/index.ts";
import styles from "./follow-ups.module.css";
import { queryFollowUpReceipt } from "./sending.ts";
import { t } from "./texts.ts";

const REQUERY_MS = 5000;

interface Query {
  readonly phase: "asking" | "waiting" | "given-up";
  /** The last follow-up has failed. */
  readonly failed: boolean;
}

/**
 * Keeps a follow-up's status up to date. The socket reports each change, but asking as well reveals when the backend no
 * longer answers.
 */
function useFollowUpStatusTracker(threadId: string, { status, invocationId, clientMessageId }: Steering) {
  const isFinal = status !== "accepted";
  const [{ phase, failed }, setQuery] = useState<Query>({ phase: "asking", failed: false });
  useEffect(() => {
    if (isFinal || phase === "given-up") return;
    if (phase === "waiting") {
      const timer = setTimeout(setQuery, REQUERY_MS, { phase: "asking", failed: false });
      return () => clearTimeout(timer);
    }
    queryFollowUpReceipt(threadId, invocationId, clientMessageId).then(
      () => setQuery({ phase: "waiting", failed: false }),
      () => setQuery({ phase: "given-up", failed: true }),
    );
    return undefined;
  }, [isFinal, phase, threadId, invocationId, clientMessageId]);
  return {
    status: failed && !isFinal ? ("unknown" as const) : status,
    busy: phase === "asking",
    query: () => setQuery({ phase: "asking", failed }),
  };
}

export function FollowUpStatusLine({ threadId, steering }: { readonly threadId: string; readonly steering: Steering }) {
  const { status, busy, query } = useFollowUpStatusTracker(threadId, steering);
  const reason = steering.reason && t[steering.reason]();
  const text = status === "not_applied" && reason ? t.because({ status: t[status](), reason }) : t[status]();
  return (
    <span role="status" title={reason} className={styles.line} data-status={status}>
      {t.status({ status: text })}
      {status === "unknown" && (
        <button type="button" data-link disabled={busy} onClick={query}>
          {t.query()}
        </button>
      )}
    </span>
  );
}
