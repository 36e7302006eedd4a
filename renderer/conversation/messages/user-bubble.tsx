import { type CSSProperties, type ReactNode, useLayoutEffect, useRef, useState } from "react";
import {
  type ChatMessage,
  getConnectorDefinition,
  isWhispered,
  opensExchange,
} from "../../../shared/conversation/index.ts";
import { ImagePreviewDialog, InlineText } from "../../rich-content/index.ts";
import { Button, Icon, IconButton } from "../../ui-kit/index.ts";
import { SentAttachments } from "../attachments/index.ts";
import { messageKey } from "../chat/index.ts";
import { FollowUpStatusLine } from "../follow-ups/index.ts";
import { CopyButton } from "../notices/index.ts";
import { startSharing } from "../picked-messages/index.ts";
import { TimeStamp } from "../screen-kit/index.ts";
import { useSoughtHere } from "../threads/index.ts";
import styles from "./bubble.module.css";
import { DeleteButton } from "./delete-button.tsx";
import { describeMessageOrigin } from "./direction.ts";
import { DirectionPill, ReplyChip } from "./direction-pill.tsx";
import { useDisclosure } from "./disclosure.ts";
import { canReword, editAgain } from "./rewording.tsx";
import { parseSelectionRewrite, QuotedRewrite } from "./selection-rewrite.tsx";
import { shownTextOf } from "./still-message.tsx";
import { t } from "./texts.ts";

/** Texts that are only slightly higher than a folded bubble are shown whole. */
const OVERFLOW_HEIGHT = 312;

export function UserBubble({ threadId, message }: { readonly threadId: string; readonly message: ChatMessage }) {
  const { id, timestamp, extra } = message;
  const rewrite = parseSelectionRewrite(message.contentBlocks);
  const said = shownTextOf(message);
  const sought = useSoughtHere();
  const theme = getConnectorDefinition(message.source?.connector ?? "")?.theme;
  return (
    <article
      aria-label={t.myMessage()}
      data-message-id={id}
      className={styles.user}
      style={theme?.bubble && ({ "--bubble": theme.bubble.background } as CSSProperties)}
    >
      <Origin message={message} ink={theme?.label?.color} />
      <SentAttachments threadId={threadId} message={message} />
      <ShownRegion message={message} />
      {said && (
        <Folded foldKey={messageKey(message)}>
          {rewrite ? <QuotedRewrite rewrite={rewrite} /> : <InlineText text={said} highlight={sought} />}
        </Folded>
      )}
      <div className={styles.footer}>
        <div className={styles.toolbar}>
          <TimeStamp time={timestamp} />
          {canReword(message) && (
            <IconButton icon="edit" size="sm" label={t.edit()} onClick={() => editAgain(threadId, message)} />
          )}
          {said && <CopyButton text={said} />}
          {!isWhispered(message) && (
            <IconButton icon="share" size="sm" label={t.share()} onClick={() => startSharing(threadId, [id])} />
          )}
          {opensExchange(message) && <DeleteButton threadId={threadId} messageId={id} />}
        </div>
        {extra?.steering && <FollowUpStatusLine threadId={threadId} steering={extra.steering} />}
        {extra?.scheduledTask && <ScheduledNote name={extra.scheduledTask} />}
        <ReplyChip message={message} />
        <DirectionPill message={message} />
      </div>
    </article>
  );
}

function Origin({ message, ink }: { readonly message: ChatMessage; readonly ink: string | undefined }) {
  const origin = describeMessageOrigin(message);
  return (
    origin && (
      <p className={styles.origin} style={{ color: ink && `color-mix(in srgb, ${ink} 60%, var(--ui-text))` }}>
        {origin}
      </p>
    )
  );
}

/** A picture of the part of a slide that the message is about. */
function ShownRegion({ message: { contentBlocks = [] } }: { readonly message: ChatMessage }) {
  const [isOpen, setOpen] = useState(false);
  const region = contentBlocks.find((block) => block.type === "image" && block.displayOnly);
  if (region?.type !== "image") return null;
  return (
    <>
      <button
        type="button"
        data-testid="ppt-region-selection-preview-card"
        className={styles.region}
        onClick={() => setOpen(true)}
      >
        <img src={region.url} alt={t.region()} draggable={false} />
      </button>
      {isOpen && <ImagePreviewDialog url={region.url} alt={t.region()} onClose={() => setOpen(false)} />}
    </>
  );
}

function Folded({ foldKey, children }: { readonly foldKey: string; readonly children: ReactNode }) {
  const [expanded, toggle] = useDisclosure(foldKey, false);
  const [overflows, setOverflows] = useState(false);
  const content = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = content.current;
    if (!element) return;
    const measure = () => setOverflows(element.offsetHeight > OVERFLOW_HEIGHT);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);

  function onToggle() {
    toggle();
    // After folding, the rest of the bubble would be far above the visible part of the list.
    if (expanded) content.current?.firstElementChild?.scrollIntoView({ block: "nearest" });
  }
  return (
    <div className={styles.said}>
      <div className={styles.clip} data-collapsed={overflows && !expanded}>
        <div ref={content}>
          <div className={styles.start} />
          {children}
        </div>
      </div>
      {overflows && (
        <Button variant="link" aria-expanded={expanded} className={styles.more} onClick={onToggle}>
          {expanded ? t.showLess() : t.showAll()}
        </Button>
      )}
    </div>
  );
}

function ScheduledNote({ name }: { readonly name: string }) {
  return (
    <span className={styles.scheduled}>
      <Icon name="calendar" size={12} />
      {t.bySchedule({ name })}
    </span>
  );
}
