import type { QueueEntry } from "../../../shared/conversation/index.ts";
import { Button, keepFocus, Tooltip, toast } from "../../ui-kit/index.ts";
import { type FollowUpDraft, followUpBlockReason, queuedFollowUpBlockReason } from "./block-reason.ts";
import styles from "./follow-ups.module.css";
import { sendFollowUp } from "./sending.ts";
import { useFollowUpSituation } from "./situation.ts";
import { t } from "./texts.ts";

interface AddButtonProps {
  /** Returns the reason why nothing can be added now. It is called again on the click. */
  readonly whyNot: () => string;
  readonly onAdd: () => void;
}

/** A button that stays clickable when it is unavailable, and then says why. */
function AddButton({ whyNot, onAdd }: AddButtonProps) {
  const reason = whyNot();
  function onClick() {
    const reasonNow = whyNot();
    if (reasonNow) toast(reasonNow, { tone: "warning" });
    else onAdd();
  }
  return (
    <Tooltip content={reason || t.addHint()} side="top">
      <Button
        variant="link"
        aria-disabled={reason !== ""}
        className={styles.add}
        onMouseDown={keepFocus}
        // After a click the next row moves under the pointer, and the second half of a double click would send that
        // message, too.
        onClick={({ detail }) => detail < 2 && onClick()}
      >
        {t.add()}
      </Button>
    </Tooltip>
  );
}

interface FollowUpButtonProps {
  readonly threadId: string;
  readonly draft: () => FollowUpDraft;
  readonly onAdd: () => void;
}

export function FollowUpButton({ threadId, draft, onAdd }: FollowUpButtonProps) {
  const situation = useFollowUpSituation(threadId);
  return <AddButton whyNot={() => followUpBlockReason(situation, draft())} onAdd={onAdd} />;
}

export function QueuedFollowUpButton({ threadId, entry }: { readonly threadId: string; readonly entry: QueueEntry }) {
  const situation = useFollowUpSituation(threadId);
  if (!situation.active) return null;
  return (
    <AddButton
      whyNot={() => queuedFollowUpBlockReason(situation, entry)}
      onAdd={() => sendFollowUp(threadId, { content: entry.content, attachments: [] }, entry.id)}
    />
  );
}
