import { type CSSProperties, useLayoutEffect, useRef, useState } from "react";
import { type ChatMessage, DEFAULT_AGENT_ID, opensExchange } from "../../../shared/conversation/index.ts";
import { InlineText } from "../../rich-content/index.ts";
import { Button, Icon, IconButton } from "../../ui-kit/index.ts";
import { useAgentFaces } from "../agents/index.ts";
import { SentAttachments } from "../attachments/index.ts";
import { messageKey } from "../chat/index.ts";
import { FollowUpStatusLine } from "../follow-ups/index.ts";
import { CopyButton } from "../notices/index.ts";
import { TimeStamp } from "../screen-kit/index.ts";
import { useSoughtHere } from "../threads/index.ts";
import styles from "./bubble.module.css";
import { DeleteButton } from "./delete-button.tsx";
import { useDisclosure } from "./disclosure.ts";
import { editAgain } from "./rewording.tsx";
import { parseSelectionRewrite } from "./selection-rewrite.ts";
import { saidIn } from "./still-message.tsx";
import { t } from "./texts.ts";

/** A text that is only a little higher than the folded bubble is shown whole. */
const OVERFLOW_HEIGHT = 312;
const UNKNOWN_AGENT_COLOR = "#9B7EBD";

export function UserBubble({ threadId, message }: { readonly threadId: string; readonly message: ChatMessage }) {
  const { id, timestamp, extra } = message;
  const rewrite = parseSelectionRewrite(message.contentBlocks);
  const said = saidIn(message);
  return (
    <article aria-label={t.myMessage()} data-message-id={id} className={styles.user}>
      <SentAttachments threadId={threadId} message={message} />
      {rewrite ? (
        <div className={styles.said}>
          <blockquote className={styles.quoted}>{rewrite.selectedText}</blockquote>
          {rewrite.instruction}
        </div>
      ) : (
        said && <FoldedText foldKey={messageKey(message)} text={said} />
      )}
      <div className={styles.footer}>
        <div className={styles.toolbar}>
          <TimeStamp time={timestamp} />
          <IconButton icon="edit" size="sm" label={t.edit()} onClick={() => editAgain(threadId, message)} />
          {said && <CopyButton text={said} />}
          {opensExchange(message) && <DeleteButton threadId={threadId} messageId={id} />}
        </div>
        {extra?.steering && <FollowUpStatusLine threadId={threadId} steering={extra.steering} />}
        {extra?.scheduledTask && <ScheduledNote name={extra.scheduledTask} />}
        <DirectionPill targets={extra?.targetAgents ?? []} />
      </div>
    </article>
  );
}

function FoldedText({ foldKey, text }: { readonly foldKey: string; readonly text: string }) {
  const [expanded, toggle] = useDisclosure(foldKey, false);
  const sought = useSoughtHere();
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
    // What is left of the bubble would otherwise lie far above.
    if (expanded) content.current?.firstElementChild?.scrollIntoView({ block: "nearest" });
  }
  return (
    <div className={styles.said}>
      <div className={styles.clip} data-collapsed={overflows && !expanded}>
        <div ref={content}>
          <div className={styles.start} />
          <InlineText text={text} highlight={sought} />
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

/** Whom a message went to, unless that goes without saying. */
function DirectionPill({ targets }: { readonly targets: readonly string[] }) {
  const agents = useAgentFaces();
  if (targets.every((id) => id === DEFAULT_AGENT_ID)) return null;
  const agent = (id: string | undefined) => agents.find((one) => one.id === id);
  const style: CSSProperties = { color: agent(targets[0])?.color.primary ?? UNKNOWN_AGENT_COLOR };
  return (
    <span className={styles.pill} style={style}>
      <span>→ {targets.map((id) => `@${agent(id)?.displayName ?? id}`).join(" + ")}</span>
    </span>
  );
}
