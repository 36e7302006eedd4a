import { useEffect } from "react";
import { Button, Icon, IconButton } from "../../ui-kit/index.ts";
import { useSocketStatus } from "../socket/index.ts";
import styles from "./follow-ups.module.css";
import { type Said, setPendingFollowUp, usePendingFollowUps } from "./pending.ts";
import { settlePendingFollowUp } from "./sending.ts";
import { t } from "./texts.ts";

interface FollowUpRecoveryProps {
  readonly threadId: string;
  readonly onRestore: (said: Said) => void;
}

/**
 * Tells the person when it is unknown whether a follow-up has arrived. If it hasn't, they can put its text back into
 * the composer.
 */
export function FollowUpRecovery({ threadId, onRestore }: FollowUpRecoveryProps) {
  const pending = usePendingFollowUps((all) => all[threadId]);
  const isInDoubt = pending?.status === "unknown" || pending?.status === "querying";
  const isConnected = useSocketStatus((status) => status === "connected");
  useEffect(() => {
    if (isInDoubt && isConnected) void settlePendingFollowUp(threadId);
  }, [threadId, isInDoubt, isConnected]);
  if (!pending || pending.status === "sending") return null;

  const isQuerying = pending.status === "querying";
  const forget = () => setPendingFollowUp(threadId, undefined);
  function restore(said: Said) {
    forget();
    onRestore(said);
  }
  return (
    <div role="status" className={styles.recovery} data-density="compact">
      <Icon name="warning" size={14} />
      {isInDoubt ? t.status({ status: t.unknown() }) : t.notSent()}
      <span title={pending.content}>{pending.content}</span>
      {isInDoubt && (
        <Button variant="link" disabled={isQuerying} onClick={() => settlePendingFollowUp(threadId)}>
          {t.query()}
        </Button>
      )}
      {/* A follow-up from the queue is still in the queue, so its text isn't lost. */}
      {!isInDoubt && !pending.queueEntryId && (
        <Button variant="link" onClick={() => restore(pending)}>
          {t.restore()}
        </Button>
      )}
      <IconButton icon="close" size="sm" label={t.dismiss()} disabled={isQuerying} onClick={forget} />
    </div>
  );
}
