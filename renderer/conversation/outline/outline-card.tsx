import { type ChatMessage, outlineIntroduction, outlinePages } from "../../../shared/conversation/index.ts";
import { Icon } from "../../ui-kit/index.ts";
import { useOutlineDraft } from "./drafts.ts";
import { openOutline, useOutlineInSight } from "./opening.ts";
import styles from "./outline.module.css";
import type { OfOutline } from "./submitting.ts";
import { t } from "./texts.ts";

/** A card in the thread that opens the outline of a reply, when no question about it is open any more. */
export function OutlineCard({ threadId, message }: { readonly threadId: string; readonly message: ChatMessage }) {
  const { id, isStreaming, extra } = message;
  if (!extra?.outline || (isStreaming && !extra.outline.isAgreed)) return null;
  return (
    <div className={styles.cards}>
      <Card threadId={threadId} messageId={id} outline={extra.outline} />
    </div>
  );
}

function Card({ threadId, messageId, outline }: OfOutline) {
  const { text, isSent } = useOutlineDraft(messageId, outline);
  const isInSight = useOutlineInSight((shown) => shown.messageId === messageId);
  const { name } = outlineIntroduction(text);
  return (
    <button
      type="button"
      aria-current={isInSight}
      className={styles.card}
      onClick={() => openOutline(threadId, messageId, { userInitiated: true })}
    >
      <Icon name="outline" size={20} />
      <span>
        <span>{name ? t.outlineOf({ name }) : t.outline()}</span>
        <small>
          {t.pages({ n: outlinePages(text).length })} · {outline.isAgreed || isSent ? t.agreed() : t.open()}
        </small>
      </span>
    </button>
  );
}
