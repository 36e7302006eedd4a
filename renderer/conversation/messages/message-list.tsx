/**
 * The messages of a thread. Only visible ones are rendered, and older ones are loaded when the person scrolls near the
 * top.
 */
import { useVirtualizer } from "@tanstack/react-virtual";
import { useCallback, useEffect, useLayoutEffect, useMemo, useRef } from "react";
import type { ChatMessage } from "../../../shared/conversation/index.ts";
import { Button, IconButton, Spinner } from "../../ui-kit/index.ts";
import { loadOlderMessages, messageKey, useThreadState } from "../chat/index.ts";
import { useIsSharing } from "../picked-messages/index.ts";
import { showNextMatch, useSoughtHere } from "../threads/index.ts";
import type { TeamWorkView } from "./assistant-bubble.tsx";
import { useCopyMenu } from "./copy-menu.tsx";
import { useThreadFeedback } from "./feedback/thread-feedback.ts";
import { useFollowing } from "./following.ts";
import { MessageBubble } from "./message-bubble.tsx";
import { MessageGroup } from "./message-group.tsx";
import styles from "./message-list.module.css";
import { useRevealing } from "./revealing.ts";
import { splitAtSteeringBoundaries } from "./steering-split.ts";
import { t } from "./texts.ts";

const OVERSCAN_ROWS = 2;
/** Older messages are loaded when a row this close to the first one is rendered. */
const PAGE_BACK_ROWS = 6;
/** Leaves room for the line about earlier messages, and for a toast above the first message. */
const TOP_PADDING = 72;
const BOTTOM_PADDING = 16;
const FAR_FROM_END = 120;

interface MessageListProps {
  readonly threadId: string;
  readonly TeamWork: TeamWorkView;
}

export function MessageList({ threadId, TeamWork }: MessageListProps) {
  const { messages, outgoing, hasMore, olderStatus } = useThreadState(threadId, (state) => state);
  const rows = useMemo(() => [...splitAtSteeringBoundaries(messages), ...outgoing], [messages, outgoing]);
  // A follow-up that came too late for its reply is shown after it. The reply still counts as the last message, and
  // keeps its buttons.
  const last = rows.findLastIndex(({ extra }) => !extra?.steering);
  const scroller = useRef<HTMLElement>(null);
  const [following, setFollowing] = useFollowing(scroller);
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    getItemKey: useCallback((index: number) => (rows[index] ? messageKey(rows[index]) : index), [rows]),
    estimateSize: (index) => estimateHeight(rows[index]),
    initialOffset: (self) => self.getTotalSize(),
    overscan: OVERSCAN_ROWS,
    paddingStart: TOP_PADDING,
    paddingEnd: BOTTOM_PADDING,
    anchorTo: "end",
    followOnAppend: true,
    scrollEndThreshold: following ? FAR_FROM_END : -1,
    directDomUpdates: true,
    directDomUpdatesMode: "position",
  });
  const shown = list.getVirtualItems();
  useRevealing(threadId, rows, list);
  useThreadFeedback(threadId);
  const [offerCopy, copyMenu] = useCopyMenu(rows);
  const isSharing = useIsSharing(threadId);
  const sought = useSoughtHere();

  // The list gets smaller when the composer grows, and must then scroll to stay at its end.
  useLayoutEffect(() => {
    if (!following || !scroller.current) return;
    const observer = new ResizeObserver(() => list.scrollToEnd());
    observer.observe(scroller.current);
    return () => observer.disconnect();
  }, [following, list]);

  const justSent = outgoing.at(-1);
  useEffect(() => {
    if (justSent) setFollowing(true);
  }, [justSent, setFollowing]);

  const wantsOlder = hasMore && olderStatus === "idle" && (shown[0]?.index ?? rows.length) < PAGE_BACK_ROWS;
  useEffect(() => {
    if (wantsOlder) void loadOlderMessages(threadId);
  }, [wantsOlder, threadId]);

  return (
    <div className={styles.frame}>
      <section
        ref={scroller}
        aria-label={t.messages()}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also by keyboard
        tabIndex={0}
        className={styles.scroller}
        onContextMenu={offerCopy}
      >
        <div ref={list.containerRef} className={styles.rows} data-layout-rail="" data-sharing={isSharing}>
          {hasMore && <OlderMessages threadId={threadId} failed={olderStatus === "failed"} />}
          {shown.map(({ key, index }) => (
            <div key={key} ref={list.measureElement} data-index={index} className={styles.row}>
              {rows[index] && (
                <MessageGroup threadId={threadId} message={rows[index]}>
                  <MessageBubble
                    threadId={threadId}
                    message={rows[index]}
                    isLast={index === last}
                    TeamWork={TeamWork}
                  />
                </MessageGroup>
              )}
            </div>
          ))}
        </div>
      </section>
      {copyMenu}
      {sought && (
        <IconButton
          icon="arrowUp"
          label={t.earlierPlace({ words: sought })}
          className={styles.toEarlier}
          onClick={showNextMatch}
        />
      )}
      {!following && !list.isAtEnd(FAR_FROM_END) && (
        <IconButton icon="arrowDown" label={t.toBottom()} className={styles.toEnd} onClick={() => setFollowing(true)} />
      )}
    </div>
  );
}

function OlderMessages({ threadId, failed }: { readonly threadId: string; readonly failed: boolean }) {
  return (
    <div className={styles.older} style={{ height: TOP_PADDING }} data-density="compact">
      {failed ? (
        <Button variant="link" onClick={() => loadOlderMessages(threadId)}>
          {t.olderFailed()}
        </Button>
      ) : (
        <Spinner label={t.loadingOlder()} />
      )}
    </div>
  );
}

/** Estimates a row's height from its text, at about 40 characters per line, and the parts around that. */
function estimateHeight(message: ChatMessage | undefined): number {
  const text = Math.ceil((message?.content.length ?? 0) / 40) * 26;
  return message?.type === "assistant" ? 84 + text : 48 + Math.min(text, 260);
}
