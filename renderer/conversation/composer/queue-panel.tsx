import type { QueueEntry, QueueState } from "../../../shared/conversation/index.ts";
import { InlineText } from "../../rich-content/index.ts";
import { Button, confirm, Icon, IconButton } from "../../ui-kit/index.ts";
import { restoreAttachments } from "../attachments/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { setPendingChatInsert } from "../chat/index.ts";
import { QueuedFollowUpButton } from "../follow-ups/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import styles from "./composer.module.css";
import { t } from "./texts.ts";

/**
 * The messages that wait in a thread's queue. Answers to its requests aren't read, because the socket reports every
 * change of the queue.
 */
export function QueuePanel({ threadId: id, state }: { readonly threadId: string; readonly state: QueueState }) {
  const waiting = state.queue.filter(({ status }) => status === "queued");
  if (waiting.length === 0) return null;
  const ask = (route: "continueQueue" | "clearQueue") => callBackend(route, { params: { id } }).catch(reportErrorToast);
  async function clear() {
    const question = { title: t.clearTitle(), message: t.clearText(), confirmLabel: t.clearQueue(), danger: true };
    if (await confirm(question)) await ask("clearQueue");
  }
  const remove = (entry: QueueEntry) => callBackend("removeQueued", { params: { id, entryId: entry.id } });
  async function takeBack(entry: QueueEntry) {
    await remove(entry);
    setPendingChatInsert({ threadId: id, text: entry.content });
    restoreAttachments(id, entry.attachments);
  }
  return (
    <section aria-label={t.queue()} className={styles.queue} data-density="compact">
      <div className={styles.queueRow}>
        <Icon name={state.paused ? "pause" : "clock"} size={14} />
        <span role="status">
          {t[state.paused ? (state.pauseReason ?? "canceled") : "queued"]({ n: waiting.length })}
        </span>
        {state.paused && (
          <Button variant="link" onClick={() => ask("continueQueue")}>
            {t.continueQueue()}
          </Button>
        )}
        <Button variant="ghost" onClick={clear}>
          {t.clearQueue()}
        </Button>
      </div>
      <ol>
        {waiting.map((entry) => (
          <li key={entry.id} className={styles.queueRow}>
            <span>
              <InlineText
                text={
                  entry.content.slice(0, 300) || (entry.attachments ?? []).map(({ fileName }) => fileName).join("、")
                }
              />
            </span>
            <QueuedFollowUpButton threadId={id} entry={entry} />
            <IconButton
              icon="edit"
              size="sm"
              // Only the caption of such a message would return to the composer.
              disabled={entry.hasAgentContent}
              label={t.editQueued()}
              onClick={() => takeBack(entry).catch(reportErrorToast)}
            />
            <IconButton
              icon="close"
              size="sm"
              label={t.removeQueued()}
              onClick={() => remove(entry).catch(reportErrorToast)}
            />
          </li>
        ))}
      </ol>
    </section>
  );
}
