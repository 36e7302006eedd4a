import { useCallback, useContext, useEffect, useRef, useState } from "react";
import { type ChatMessage, isWhispered, redactSharedWords } from "../../../shared/conversation/index.ts";
import { RichContentProvider } from "../../rich-content/index.ts";
import { Button, Checkbox, CommandProvider, IconButton, Spinner, toast } from "../../ui-kit/index.ts";
import { useOffers } from "../backend-access/index.ts";
import { getThreadState, loadOlderMessages, useThreadState } from "../chat/index.ts";
import { ExportMenu } from "../exports/index.ts";
import { deliveredPaths } from "../messages/index.ts";
import { ShareLinkButton } from "../online-shares/index.ts";
import { pickGroups, stopSharing, useShareSelection } from "../picked-messages/index.ts";
import { findThread, threadTitle } from "../threads/index.ts";
import { exportConversation } from "./document/export-conversation.ts";
import { requestShare } from "./document/payload.ts";
import styles from "./shares.module.css";
import { t } from "./texts.ts";

const idsOf = (messages: readonly ChatMessage[]) =>
  messages.filter((one) => !one.isStreaming && !isWhispered(one)).map(({ id }) => id);

const COMMANDS = [{ id: "share.leave", label: t.leave, keys: ["Escape"], run: stopSharing }];

/** The title of the shared document. Secrets are masked, because a thread's title is taken from its first message. */
const titleOf = (threadId: string) => redactSharedWords(threadTitle(findThread(threadId)));

/** Takes the place of the composer while messages are being picked. */
export function ShareBar({ threadId }: { readonly threadId: string }) {
  const bar = useRef<HTMLElement>(null);
  const host = useContext(RichContentProvider);
  const { messages, isWhole, isLoading, pickAll } = usePicked(threadId);
  const isEmpty = messages.length === 0;
  const isOffered = useOffers("onlineShares");
  const life = useRef<AbortController>(undefined);
  useEffect(() => {
    const own = new AbortController();
    life.current = own;
    return () => {
      own.abort();
      // The picking ends when the person leaves the thread, unless they have started to pick in another one.
      if (useShareSelection.getState().threadId === threadId) stopSharing();
    };
  }, [threadId]);

  async function build(format: "html" | "docx" | "pdf" | "md") {
    const signal = life.current?.signal;
    const list = bar.current?.closest<HTMLElement>("[data-attachment-host]");
    const { messages: all = [] } = getThreadState(threadId) ?? {};
    const { selectedGroupIds } = useShareSelection.getState();
    const payload = requestShare(all, selectedGroupIds, list ?? document.body, host.basePath);
    const name = titleOf(threadId);
    const content = await exportConversation(format, name, payload, host, signal);
    return signal?.aborted ? undefined : { name, content };
  }
  return (
    <CommandProvider source={useShareSelection} commands={COMMANDS}>
      <section ref={bar} aria-label={t.picking()} className={styles.bar}>
        <Checkbox
          label={t.all()}
          checked={isWhole}
          indeterminate={!isWhole && !isEmpty}
          disabled={isLoading}
          onChange={pickAll}
        />
        <span role="status" className={styles.count}>
          {isLoading && <Spinner decorative size={14} />}
          {isLoading ? t.loadingAll() : isEmpty ? t.none() : t.count({ n: messages.length })}
        </span>
        <ExportMenu
          formats={["html", "docx", "pdf", "md"]}
          build={build}
          trigger={(running) => (
            <Button
              variant={isOffered ? "default" : "primary"}
              icon={running ? undefined : "export"}
              loading={running !== undefined}
              disabled={isEmpty || isLoading}
            >
              {running ?? t.export()}
            </Button>
          )}
        />
        {isOffered && (
          <ShareLinkButton
            disabled={isEmpty || isLoading}
            picked={() => ({
              threadId,
              title: titleOf(threadId),
              messageIds: messages.map(({ id }) => id),
              paths: [...new Set(messages.flatMap(deliveredPaths))],
            })}
          />
        )}
        <IconButton icon="close" label={t.leave()} onClick={stopSharing} />
      </section>
    </CommandProvider>
  );
}

interface Picked {
  readonly messages: readonly ChatMessage[];
  readonly isWhole: boolean;
  /** Earlier messages are being loaded. */
  readonly isLoading: boolean;
  readonly pickAll: (checked: boolean) => void;
}

/** The picked messages, and how many there are in all. */
function usePicked(threadId: string): Picked {
  const { messages, hasMore, historyStatus } = useThreadState(threadId, (state) => state);
  const { selectedGroupIds, isWholeWanted } = useShareSelection();
  const [isLoading, setLoading] = useState(false);

  const pickAll = useCallback(
    async (checked: boolean) => {
      setLoading(checked);
      if (checked && !(await loadWholeThread(threadId))) toast(t.allFailed(), { tone: "error" });
      setLoading(false);
      // The person may have left the thread while it was loading.
      if (useShareSelection.getState().threadId === threadId)
        pickGroups(idsOf(getThreadState(threadId)?.messages ?? []), checked);
    },
    [threadId],
  );
  const isDue = isWholeWanted && historyStatus === "ready";
  useEffect(() => {
    if (isDue) void pickAll(true);
  }, [isDue, pickAll]);

  const picked = messages.filter(({ id }) => selectedGroupIds.has(id));
  const isWhole = !hasMore && picked.length > 0 && picked.length === idsOf(messages).length;
  return { messages: picked, isWhole, isLoading, pickAll };
}

/** Loads all messages of a thread. Returns false if some of them can't be loaded. */
async function loadWholeThread(threadId: string): Promise<boolean> {
  for (;;) {
    const state = getThreadState(threadId);
    if (!state?.hasMore) return state !== undefined;
    const before = state.messages.length;
    await loadOlderMessages(threadId);
    const after = getThreadState(threadId);
    if (after?.olderStatus === "failed") return false;
    // Nothing was added, perhaps because the same page was being loaded already. That load gets some time.
    if (after?.messages.length === before) await new Promise((next) => setTimeout(next, 50));
  }
}
