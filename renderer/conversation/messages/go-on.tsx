/** Buttons for continuing after a reply that broke off or failed. */
import { useTransition } from "react";
import { Button, type IconName } from "../../ui-kit/index.ts";
import { isRunning, useThreadState } from "../chat/index.ts";
import { askAgain, sendBesideDeck } from "../slides/index.ts";
import { useThread } from "../threads/index.ts";
import styles from "./bubble.module.css";
import { t } from "./texts.ts";

interface NextStepProps {
  readonly threadId: string;
  readonly icon: IconName;
  readonly label: string;
  readonly send: () => Promise<unknown>;
  /** Shows the button even when messages wait in the queue. Otherwise the queue's own button is the way to continue. */
  readonly passesQueue?: boolean;
}

function NextStep({ threadId, icon, label, send, passesQueue }: NextStepProps) {
  const [isSending, startSending] = useTransition();
  const isBusy = useThreadState(
    threadId,
    (state) => isRunning(state) || (!passesQueue && state.queue.queue.length > 0),
  );
  const isInTrash = useThread(threadId)?.deletedAt !== undefined;
  if (isBusy || isInTrash) return null;
  return (
    <div className={styles.goOn} data-density="compact">
      <Button icon={icon} loading={isSending} onClick={() => startSending(async () => void (await send()))}>
        {label}
      </Button>
    </div>
  );
}

/** Has the same agent continue a reply that was cut short. */
export function GoOnButton({
  threadId,
  agentId,
}: {
  readonly threadId: string;
  readonly agentId?: string | undefined;
}) {
  const message = { content: t.goOn(), ...(agentId && { targetAgentId: agentId }) };
  return <NextStep threadId={threadId} icon="play" label={t.goOn()} send={() => sendBesideDeck(threadId, message)} />;
}

export function AskAgainButton({ threadId, answerId }: { readonly threadId: string; readonly answerId: string }) {
  const send = () => askAgain(threadId, answerId);
  return <NextStep threadId={threadId} icon="refresh" label={t.retry()} send={send} passesQueue />;
}
